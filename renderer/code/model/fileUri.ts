// File URIs as the editor, the language servers and the counts of problems share them. Servers write the same file in
// other ways ("c%3A", "(1)"): compare by `diagnosticKey`, never as text, and send the form of `toFileUri`.

export function toFileUri(path: string): string {
  const slashed = path.replaceAll('\\', '/');
  const segments = (slashed.startsWith('/') ? slashed : `/${slashed}`).split('/');
  const encoded = segments.map((segment, index) =>
    index === 1 && /^[a-z]:$/i.test(segment) ? segment : encodeURIComponent(segment),
  );
  return `file://${encoded.join('/')}`;
}

const withoutScheme = (uri: string) => decoded(uri.replace(/^file:\/\//i, ''));

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export const uriToPath = (uri: string): string => withoutScheme(uri).replace(/^\/(?=[a-z]:)/i, '');

export const fileNameFromUri = (uri: string): string => uriToPath(uri).replaceAll('\\', '/').split('/').at(-1) ?? '';

/** The same for two URIs or paths that name one file. */
export function diagnosticKey(uriOrPath: string): string {
  return withoutScheme(uriOrPath)
    .replaceAll('\\', '/')
    .replace(/^\/(?=[a-z]:(?:\/|$))/i, '')
    .toLowerCase();
}
