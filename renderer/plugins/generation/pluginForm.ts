import type { ApiClient, ApiFormFile, ApiMultipartForm } from '../../core/api/apiClient';
import { PluginRequestAccepted } from './serviceReplies';

type FormValue = string | number | boolean | null | undefined | readonly string[] | readonly ApiFormFile[];

/** What a form is made of, in its order. A list repeats its field; what is missing isn't sent. */
export type PluginFormFields = Readonly<Record<string, FormValue>>;

export function buildPluginForm(given: PluginFormFields): ApiMultipartForm {
  const fields: ApiMultipartForm['fields'] = {};
  const files: ApiFormFile[] = [];
  for (const [field, value] of Object.entries(given)) {
    if (value === undefined || value === null) continue;
    if (typeof value !== 'object') {
      fields[field] = String(value);
      continue;
    }
    const texts = value.filter((part) => typeof part === 'string');
    if (texts.length > 0) fields[field] = texts;
    files.push(...value.filter((part) => typeof part === 'object').map((file) => ({ ...file, field })));
  }
  return { fields, files };
}

export function postPluginForm(api: ApiClient, path: string, form: ApiMultipartForm): Promise<PluginRequestAccepted> {
  return api.postForm(path, form, PluginRequestAccepted);
}
