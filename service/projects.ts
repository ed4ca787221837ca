// The project tree of each account. A project may hold others, to any depth.
import { Hono } from 'hono';
import { z } from 'zod';
import { positiveId, readBody, refuse, type ServiceEnv, signedIn } from './http';
import { inLanguage, languageOf } from './language';
import type { ProjectNode, WorkChannel } from './records';
import type { ServiceState } from './state';

/**
 * Trimming comes before the length checks, so a name of blanks alone is refused.
 */
const projectName = z.string().trim().min(1).max(200);

/** The project with this id and the list that holds it. */
function findProject(
  siblings: ProjectNode[],
  id: number,
): { project: ProjectNode; siblings: ProjectNode[] } | undefined {
  // Looks through the whole level before going deeper.
  const project = siblings.find((node) => node.id === id);
  if (project) return { project, siblings };
  for (const node of siblings) {
    const found = findProject(node.projects ?? [], id);
    if (found) return found;
  }
  return undefined;
}

/**
 * Searches a project's own channels before those of the projects inside it. The project is
 * returned too, since a move has to take the channel out of it.
 */
export function findWorkChannel(
  projects: ProjectNode[],
  id: number,
): { channel: WorkChannel; project: ProjectNode } | undefined {
  for (const project of projects) {
    const channel = project.workChannels?.find((known) => known.id === id);
    const found = channel ? { channel, project } : findWorkChannel(project.projects ?? [], id);
    if (found) return found;
  }
  return undefined;
}

/**
 * Unlike a project, a channel that isn't found is never taken up again: the answer is a 404.
 */
const workChannelOf = (projects: ProjectNode[], id: number) =>
  findWorkChannel(projects, id) ?? refuse(404, 'There is no such work channel.');

/**
 * May add to the tree: an unknown id from an earlier run becomes a new project, even when the
 * request only reads.
 */
export function projectOf(
  state: ServiceState,
  projects: ProjectNode[],
  id: number,
): { project: ProjectNode; siblings: ProjectNode[] } {
  const found = findProject(projects, id);
  if (found) return found;
  if (!state.isFromEarlierRun(id)) refuse(404, 'There is no such project.');
  // Projects on disk outlive this service's memory: theirs is taken up again, empty.
  const project: ProjectNode = { id, workChannels: [], projects: [] };
  // Goes to the top level, as its former parent isn't known; later requests then find it there.
  projects.push(project);
  return { project, siblings: projects };
}

export function projectsApi(state: ServiceState): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  // Has to stand before the routes, which all rely on the account that it provides.
  api.use('/ai-workspace/*', signedIn(state));

  api.get('/ai-workspace/projects', (c) => c.json({ projects: c.var.account.projects }));

  api.post('/ai-workspace/projects', async (c) => {
    const request = await readBody(c, z.strictObject({ name: projectName, description: z.string().optional() }));
    const project = { id: state.nextId(), ...request };
    c.var.account.projects.push({ ...project, workChannels: [], projects: [] });
    // The times are only in the answer; the stored project has no field for them.
    const now = new Date().toISOString();
    return c.json({ ...project, createdAt: now, updatedAt: now }, 201);
  });

  api.patch('/ai-workspace/projects/:id', async (c) => {
    const { project } = projectOf(state, c.var.account.projects, positiveId(c.req.param('id')));
    // A description that is left out stays as it was, while null replaces it.
    Object.assign(project, await readBody(c, z.strictObject({ name: projectName, description: z.string().nullish() })));
    return c.json({});
  });

  api.delete('/ai-workspace/projects/:id', (c) => {
    const { project, siblings } = projectOf(state, c.var.account.projects, positiveId(c.req.param('id')));
    // This is the very list that holds the project, so everything nested in the project goes with
    // it.
    siblings.splice(siblings.indexOf(project), 1);
    return c.body(null, 204);
  });

  api.get('/ai-workspace/projects/:id/workspaces', (c) => {
    // Called only for its 404; the categories are the same for every project.
    projectOf(state, c.var.account.projects, positiveId(c.req.param('id')));
    const language = languageOf(c);
    return c.json({
      items: state.workspaceCategories.map((category) => ({
        ...category,
        displayName: inLanguage(category.displayName, language),
      })),
    });
  });

  api.put('/ai-workspace/work-channels/:id', async (c) => {
    const { channel } = workChannelOf(c.var.account.projects, positiveId(c.req.param('id')));
    channel.name = (await readBody(c, z.strictObject({ name: projectName }))).name;
    return c.json({});
  });

  api.post('/ai-workspace/work-channels/:id/move', async (c) => {
    const { projects } = c.var.account;
    const { channel, project: from } = workChannelOf(projects, positiveId(c.req.param('id')));
    const { project: to } = projectOf(
      state,
      projects,
      (await readBody(c, z.strictObject({ projectId: z.int() }))).projectId,
    );
    // Removing comes before adding, which matters when both projects are the same: moving a within
    // [a, b] gives [b] and then [b, a]. The other way round, the filter would drop the channel
    // altogether.
    from.workChannels = from.workChannels?.filter((kept) => kept !== channel);
    to.workChannels = [...(to.workChannels ?? []), channel];
    return c.json({});
  });

  return api;
}
