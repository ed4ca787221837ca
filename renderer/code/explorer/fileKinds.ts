export type FileKind = 'code' | 'data' | 'text' | 'image' | 'audio' | 'video' | 'archive' | 'config' | 'file';

const CONFIG_NAME = /^(?:\.env(?:\..+)?|\.gitignore|\.gitattributes|\.editorconfig|dockerfile|makefile)$/;

const EXTENSIONS: readonly (readonly [FileKind, string])[] = [
  ['code', 'cs gd lua luau ts tsx js jsx py rs go java cpp c h html css scss shader glsl wgsl'],
  ['data', 'json jsonc yaml yml xml toml csv'],
  ['text', 'md mdx txt log pdf rst'],
  ['image', 'png jpg jpeg gif apng webp svg bmp ico tga'],
  ['audio', 'wav mp3 ogg flac m4a aac'],
  ['video', 'mp4 mov webm avi mkv'],
  ['archive', 'zip rar 7z tar gz unitypackage'],
  ['config', 'ini cfg config properties lock'],
];
const KIND_BY_EXTENSION: ReadonlyMap<string, FileKind> = new Map(
  EXTENSIONS.flatMap(([kind, names]) => names.split(' ').map((name) => [name, kind] as const)),
);

/** What a file probably holds, by its name. */
export function classifyFileKind(fileName: string): FileKind {
  const name = fileName.toLowerCase();
  if (CONFIG_NAME.test(name)) return 'config';
  const dot = name.lastIndexOf('.');
  return (dot >= 0 && KIND_BY_EXTENSION.get(name.slice(dot + 1))) || 'file';
}
