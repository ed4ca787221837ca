/** Something that another plugin of the project made, and game code can use. */
export interface ProjectAsset {
  id: string;
  /** The file name of a copy. */
  name: string;
  kind: 'image' | 'spritesheet' | 'audio' | 'model' | 'sound_code';
  /** The plugin's name, or the folder that it lies in. */
  origin: string;
  createdAt?: string;
  localPath?: string;
  url?: string;
  code?: string;
  thumbnailUrl?: string;
}
