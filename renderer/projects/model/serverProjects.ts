import { z } from 'zod';
import { fieldOr, optionalField } from '../../core/api/optionalField';
import { PositiveInt } from './recordValues';

/** The projects of the signed-in account as the server answers them. */

/** The reply to the creation of a project. */
export const CreatedServerProject = z.object({
  id: PositiveInt,
  name: z.string(),
  description: optionalField(z.string()),
  createdAt: z.string(),
  updatedAt: z.string(),
});

const text = fieldOr(z.string(), '');

const ServerWorkChannel = z
  .object({ id: z.int(), name: text, plugin: optionalField(z.object({ pluginKey: text })) })
  .transform(({ id, name, plugin }) => ({ id, name, pluginKey: plugin?.pluginKey ?? '' }));
export type ServerWorkChannel = z.infer<typeof ServerWorkChannel>;

export interface ServerProjectNode {
  id: number;
  name: string;
  description: string;
  workChannels: ServerWorkChannel[];
  /** Nested to any depth. */
  projects: ServerProjectNode[];
}

const ServerProjectNode: z.ZodType<ServerProjectNode> = z.lazy(() =>
  z.object({
    id: z.int(),
    name: text,
    description: text,
    workChannels: listOf(ServerWorkChannel),
    projects: listOf(ServerProjectNode),
  }),
);

function listOf<T>(item: z.ZodType<T>) {
  return fieldOr(z.array(item), []);
}

export const ServerProjectTree = z.object({ projects: listOf(ServerProjectNode) });
export type ServerProjectTree = z.infer<typeof ServerProjectTree>;

/** The work channels of the project and of all the projects below it. */
export function countServerChannels({ workChannels, projects }: ServerProjectNode): number {
  return projects.reduce((count, project) => count + countServerChannels(project), workChannels.length);
}
