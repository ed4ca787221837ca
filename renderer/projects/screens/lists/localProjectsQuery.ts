import type { QueryClient } from '@tanstack/react-query';
import type { Project } from '../../model/project';
import type { ProjectRepository } from '../../model/repositories';

type Projects = Pick<ProjectRepository, 'list'>;

/**
 * Whoever needs the list shares this query, and it is read once a revision. It has the projects as they were last seen:
 * looking at the folders of a thousand takes seconds, so that is left to those in sight.
 */
export function localProjectsQuery(projects: Projects, revision: number) {
  return {
    queryKey: ['project-list', 'local', revision],
    queryFn: () => projects.list({ includeUnreachable: true }),
  };
}

/** The same list for use in another query, which has retries of its own. */
export function readLocalProjects(queries: QueryClient, projects: Projects, revision: number): Promise<Project[]> {
  return queries.fetchQuery({ ...localProjectsQuery(projects, revision), retry: false });
}
