// The projects opened last on this machine, newest first, whoever was signed in.
import { z } from 'zod';

const RECENT_PROJECTS_KEY = 'quorvel.recent-projects.v1';
const KEPT = 100;

const RecentProject = z.object({ projectId: z.string(), openedAt: z.string() });
type RecentProject = z.infer<typeof RecentProject>;

export function readRecentProjects(): RecentProject[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(RECENT_PROJECTS_KEY) ?? '[]');
    if (!Array.isArray(stored)) return [];
    return stored.flatMap((entry) => RecentProject.safeParse(entry).data ?? []);
  } catch {
    return [];
  }
}

export function recordRecentProject(projectId: string): void {
  const others = readRecentProjects().filter((entry) => entry.projectId !== projectId);
  const recent = [{ projectId, openedAt: new Date().toISOString() }, ...others].slice(0, KEPT);
  try {
    localStorage.setItem(RECENT_PROJECTS_KEY, JSON.stringify(recent));
  } catch {
    // A project opens even where its opening can't be remembered.
  }
}

/** The known projects among the recent ones. Entries of deleted projects stay stored and fall off the end in time. */
export function recentProjectsFor<Project extends { id: string }>(
  projects: readonly Project[],
  limit = 24,
): { project: Project; openedAt: string }[] {
  const known = new Map(projects.map((project) => [project.id, project]));
  return readRecentProjects()
    .flatMap(({ projectId, openedAt }) => {
      const project = known.get(projectId);
      return project ? [{ project, openedAt }] : [];
    })
    .slice(0, limit);
}
