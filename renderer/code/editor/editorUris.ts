import { toFileUri } from '../model/fileUri';
import type { Monaco, TextModel } from './loadEditor';

/** The editor's URI for a file. UNC paths, the folders of a Windows network, have a form of their own there. */
export function editorUriOf({ Uri }: Monaco, path: string): TextModel['uri'] {
  return /^(?:\\\\|\/\/)/.test(path) ? Uri.file(path.replaceAll('\\', '/')) : Uri.parse(toFileUri(path));
}

/** With "/", and the letters of a drive as they were written. */
export function pathOfEditorUri({ authority, path }: Pick<TextModel['uri'], 'authority' | 'path'>): string {
  return authority ? `//${authority}${path}` : path.replace(/^\/(?=[a-z]:)/i, '');
}
