/*
 * Works out which document versions exist as files and hands them to the component as a set of
 * keys. One query runs two searches side by side: saved artifacts whose recorded path still
 * exists, and the project's own folder. Both give keys in the same form, and the set built from
 * them drops what was found twice. Without a result yet, the set is empty.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { readText } from '../../core/readText';
import { type AppServices, useServices } from '../../core/services';
import type { PluginWorkspaceProps } from '../../plugins/workspaces/projectPluginContext';
import { safeFileName } from '../../projects/model/files/fileNames';
import { joinPath } from '../../projects/model/files/paths';
import { localRoot, type Project } from '../../projects/model/project';
import { ProjectDataRevisionStore } from '../../projects/model/revisionStores';
import type { PlanningDocument } from '../planning/planningAgent';
import { readSavedVersions } from './planningDocuments';

type Services = Pick<AppServices, 'artifacts' | 'scopedFs'>;
type ProjectPlugin = Pick<PluginWorkspaceProps['channel'], 'projectId' | 'pluginType'>;

const versionKey = (id: unknown, version: unknown) => `${id}:${version}`;

/** Which versions of the documents have a file on this computer, as "<document id>:<version>". */
export function useSavedVersions(
  { projectId, pluginType }: ProjectPlugin,
  project: Project | null,
  documents: readonly PlanningDocument[],
): ReadonlySet<string> {
  const services = useServices();
  // Part of the query key, so a new revision makes the query look at the files again.
  const revision = ProjectDataRevisionStore((state) => state.revision);
  // The length stands in for the text, to keep whole documents out of the query key.
  const texts = documents.map(({ id, version, updatedAt, markdown }) => [id, version, updatedAt, markdown.length]);
  const { data } = useQuery({
    queryKey: ['planning-local-files', projectId, pluginType, texts, revision],
    enabled: project !== null,
    placeholderData: keepPreviousData,
    // The test for a project narrows its type for the call, as `enabled` tells the compiler
    // nothing.
    queryFn: async () => {
      const found = await Promise.all([
        savedByHand(services, { projectId, pluginType }),
        project ? savedInProject(services, project, documents) : [],
      ]);
      return new Set(found.flat());
    },
  });
  return data ?? new Set();
}

/** Files that were saved from this application, wherever they went. */
async function savedByHand({ artifacts, scopedFs }: Services, { projectId, pluginType }: ProjectPlugin) {
  const files = (await artifacts.listByProjectPlugin(projectId, pluginType)).filter(
    ({ ref, metadata }) => ref.type === 'local_path' && metadata.documentId,
  );
  // A check that fails counts as a missing file, so one bad path can't make the whole query fail.
  const existing = await Promise.all(files.map(({ ref }) => scopedFs.exists(ref.value).catch(() => false)));
  return files.flatMap(({ metadata }, index) =>
    existing[index] ? versionKey(metadata.documentId, metadata.documentVersion) : [],
  );
}

/** Files in the project's folder for documents, also those that somebody put there under the document's own name. */
async function savedInProject({ scopedFs }: Services, project: Project, documents: readonly PlanningDocument[]) {
  const root = localRoot(project);
  if (!root) return [];
  const folder = joinPath(root, 'game-design');
  const findSaved = await readSavedVersions(scopedFs, folder);
  const found = documents.map(async ({ id, name, version, versions = [], markdown }) => {
    // The current version may also stand in the list of versions; the set has it looked up once.
    const known = new Set([version, ...versions.map((each) => each.version)]);
    const saved = [...known].filter((each) => findSaved({ id, version: each }) !== null);
    const ownFile = joinPath(folder, safeFileName(name, 'game-plan.md'));
    const isSame = (await readText(scopedFs, ownFile)) === markdown;
    // With version 3 and the earlier 1 and 2, if just 1 was found and the own file matches,
    // document d gives "d:1" and "d:3".
    return [...saved, ...(isSame ? [version] : [])].map((each) => versionKey(id, each));
  });
  return (await Promise.all(found)).flat();
}
