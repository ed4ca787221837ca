import type { ApiClient, RequestOptions, ResponseSchema } from './apiClient';

/** A backend call as data: builders make it, `sendApiRequest` sends it. */
export interface RequestDescriptor {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';
  path: string;
  body?: unknown;
}

/** A DELETE has no reply: the schema validates null. */
export async function sendApiRequest<T>(
  api: ApiClient,
  { method, path, body }: RequestDescriptor,
  schema: ResponseSchema<T>,
  options?: RequestOptions,
): Promise<T> {
  const given: [RequestOptions?] = options ? [options] : [];
  switch (method) {
    case 'GET':
      return api.get(path, schema, ...given);
    case 'POST':
      return api.post(path, body, schema, ...given);
    case 'PUT':
      return api.put(path, body, schema, ...given);
    case 'PATCH':
      return api.patch(path, body, schema, ...given);
    case 'DELETE':
      await api.delete(path, body, ...given);
      return schema.parse(null);
  }
}
