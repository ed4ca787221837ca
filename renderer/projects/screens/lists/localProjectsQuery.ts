import type { ProjectRepository } from '../../model/repositories';

/** Listing looks at every project's folder: whoever needs the list shares this query, and it is read once a revision. */
export function localProjectsQuery(projects: Pick<ProjectRepository, 'list'>, revision: number) {
  return { queryKey: ['project-list', 'local', revision], queryFn: () => projects.list() };
}
