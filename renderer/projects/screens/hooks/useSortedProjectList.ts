import { keepPreviousData, type QueryKey, useQuery } from '@tanstack/react-query';
import { useMemo, useState } from 'react';
import { type ProjectSortKey, type ProjectSummary, sortProjects } from './projectSort';

interface ProjectListSource<T> {
  queryKey: QueryKey;
  load: () => Promise<T[]>;
  /** Must be the same function each time. */
  summary: (item: T) => ProjectSummary;
  language: string;
}

/** Loads a list of projects and keeps it in the order that the user chose. While it loads again, it stays in sight. */
export function useSortedProjectList<T>({ queryKey, load, summary, language }: ProjectListSource<T>) {
  const query = useQuery({ queryKey, queryFn: load, placeholderData: keepPreviousData });
  const [sort, setSort] = useState<ProjectSortKey>('updated');
  const { data } = query;
  const items = useMemo(() => sortProjects(data ?? [], summary, sort, language), [data, summary, sort, language]);
  return { query, items, sort, setSort };
}
