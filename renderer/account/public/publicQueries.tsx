import { type QueryKey, type UseQueryOptions, type UseQueryResult, useQuery } from '@tanstack/react-query';
import type { ResponseSchema } from '../../core/api/apiClient';
import { LoadFailure } from '../LoadFailure';
import { usePublicContext, usePublicText } from './publicContext';

export const PUBLIC_QUERY_KEYS = {
  noticeList: (params: { category: string; page: number }) => ['notice', params],
  noticeDetail: (id: string) => ['notice', 'detail', id],
  pluginList: (category: string) => ['plugin', category],
};

/** Every language has its own copy of what the service answers. */
export const withLocaleKey = (key: QueryKey, locale: string): QueryKey => [...key, { locale }];

interface PublicQuery<T> extends Pick<UseQueryOptions<T>, 'staleTime' | 'retry'> {
  key: QueryKey;
  path: string;
  schema: ResponseSchema<T>;
}

export function usePublicQuery<T>({ key, path, schema, ...options }: PublicQuery<T>): UseQueryResult<T> {
  const { get, language } = usePublicContext();
  return useQuery({
    ...options,
    queryKey: withLocaleKey(key, language),
    queryFn: async () => schema.parse(await get(path)),
  });
}

export function PublicLoadFailure({ query }: { query: UseQueryResult }) {
  const text = usePublicText();
  return <LoadFailure query={query} message={text('요청에 실패했습니다.')} retryLabel={text('다시 시도')} />;
}
