import { compareNames } from '../../../text';
import type { Project } from '../../model/project';

export const PROJECT_SORT_KEYS = ['updated', 'created', 'name', 'channels'] as const;
export type ProjectSortKey = (typeof PROJECT_SORT_KEYS)[number];

/** One row of a project list. */
export interface LocalProjectEntry {
  project: Project;
  channelCount: number;
}

/** What lists sort by and cards show. Dates are ISO texts. */
export interface ProjectSummary {
  key: string;
  remoteProjectId: number | null;
  name: string;
  description: string;
  updatedAt: string;
  createdAt?: string;
  channelCount?: number;
}

export function toProjectSummary({ project, channelCount }: LocalProjectEntry): ProjectSummary {
  const { id, remoteProjectId = null, name, description, audit } = project;
  const { updatedAt, createdAt } = audit;
  return { key: id, remoteProjectId, name, description, updatedAt, createdAt, channelCount };
}

/** Newest or most first, then by name. */
export function sortProjects<T>(
  items: readonly T[],
  summaryOf: (item: T) => ProjectSummary,
  sort: ProjectSortKey,
  language: string,
): T[] {
  const rows = items.map((item) => {
    const summary = summaryOf(item);
    return { item, name: summary.name, rank: rankOf(summary, sort) };
  });
  return rows.sort((a, b) => b.rank - a.rank || compareNames(a.name, b.name, language)).map(({ item }) => item);
}

function rankOf({ channelCount = 0, createdAt, updatedAt }: ProjectSummary, sort: ProjectSortKey): number {
  if (sort === 'name') return 0;
  if (sort === 'channels') return channelCount;
  // What is no date counts as older than every date.
  return Date.parse(sort === 'created' ? (createdAt ?? updatedAt) : updatedAt) || 0;
}
