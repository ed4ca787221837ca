// The files that generations leave: each has an address of its own that nobody can guess, and is made when it is first
// read.
import { createHash, randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { type MusicRecipe, playMusic } from '../sound/music';
import { speak, type VoiceRecipe } from '../sound/voice';
import type { ServiceState } from '../state';
import { artFile } from './art';
import type { ModelLook, ModelRecipe, PortraitRecipe } from './models';
import { drawIcons, drawPicture, type IconsRecipe, type PictureRecipe } from './pictures';
import { drawViews, type RedrawingRecipe, redraw, type ViewsRecipe } from './redrawings';
import { drawSprite, type SpriteRecipe } from './sprites';

/** A finished piece, as it is. */
interface EffectRecipe {
  kind: 'effect';
  /** Below `service/art`. */
  file: string;
}

export type Recipe =
  | PictureRecipe
  | IconsRecipe
  | RedrawingRecipe
  | ViewsRecipe
  | ModelRecipe
  | PortraitRecipe
  | SpriteRecipe
  | MusicRecipe
  | EffectRecipe
  | VoiceRecipe;

interface ResultFile {
  /** Its name in the address. */
  name: string;
  recipe: Recipe;
}

const TYPES: Record<string, string> = {
  png: 'image/png',
  apng: 'image/apng',
  mp3: 'audio/mpeg',
  ogg: 'audio/ogg',
  wav: 'audio/wav',
  glb: 'model/gltf-binary',
  gltf: 'model/gltf+json',
  obj: 'model/obj',
  stl: 'model/stl',
  usdz: 'model/vnd.usdz+zip',
  '3mf': 'model/3mf',
};

const MOST_BYTES_KEPT = 256 * 1024 * 1024;

export class ResultFiles {
  readonly files = new Map<string, ResultFile>();
  private readonly making = new Map<string, Promise<Buffer>>();
  /** A cache of the files that were made last; older ones are made again. */
  private readonly kept = new Map<string, Buffer>();
  /** Which piece of art a file shows, by the file's SHA-256: people send results on as references. */
  private readonly origins = new Map<string, string>();

  constructor(
    private readonly state: ServiceState,
    private readonly origin: () => string,
  ) {}

  /** Answers the address. */
  add(name: string, recipe: Recipe): string {
    const id = randomUUID();
    this.files.set(id, { name, recipe });
    return `${this.origin()}/files/results/${id}/${encodeURIComponent(name)}`;
  }

  async read(id: string): Promise<{ type: string; bytes: Uint8Array } | undefined> {
    const file = this.files.get(id);
    if (!file) return undefined;
    const extension = file.name.slice(file.name.lastIndexOf('.') + 1);
    return { type: TYPES[extension] ?? 'application/octet-stream', bytes: await this.bytes(id, file) };
  }

  /** Makes the file behind an address, if it is one of these. */
  async prepare(address: unknown): Promise<void> {
    await this.read(idIn(address));
  }

  /** The model behind an address. */
  modelAt(address: string): ModelLook | undefined {
    const recipe = this.files.get(idIn(address))?.recipe;
    return recipe?.kind === 'model' ? recipe.look : undefined;
  }

  /** The piece of art that these bytes show, if they came from here. */
  artIn(bytes: Uint8Array): string | undefined {
    return this.origins.get(sha256(bytes));
  }

  reset(): void {
    this.files.clear();
    this.kept.clear();
    this.origins.clear();
  }

  private async bytes(id: string, { recipe }: ResultFile): Promise<Buffer> {
    const known = this.kept.get(id) ?? this.making.get(id);
    if (known) return known;
    const making = this.make(recipe);
    this.making.set(id, making);
    try {
      this.keep(id, await making);
    } finally {
      this.making.delete(id);
    }
    return making;
  }

  private async make(recipe: Recipe): Promise<Buffer> {
    const upload = (address: string) => this.state.uploads.get(address.slice(address.lastIndexOf('/') + 1))!.bytes;
    switch (recipe.kind) {
      case 'picture':
        return this.remember(recipe.file, await drawPicture(recipe));
      case 'icons':
        return this.remember(recipe.files[0]!, await drawIcons(recipe));
      case 'redrawing':
      case 'views': {
        const picture = upload(recipe.picture);
        const drawn = await (recipe.kind === 'views' ? drawViews(recipe, picture) : redraw(recipe, picture));
        const shown = this.artIn(picture);
        return shown ? this.remember(shown, drawn) : drawn;
      }
      case 'sprite':
        return drawSprite(recipe, upload);
      // The 3D library takes a moment to load.
      case 'model':
        return (await import('./models')).writeModel(recipe);
      case 'portrait':
        return (await import('./models')).drawModel(recipe);
      case 'music':
        return playMusic(recipe);
      case 'effect':
        return readFile(artFile(recipe.file));
      case 'voice':
        return speak(recipe);
    }
  }

  private remember(file: string, picture: Buffer): Buffer {
    this.origins.set(sha256(picture), file);
    return picture;
  }

  private keep(id: string, bytes: Buffer): void {
    this.kept.set(id, bytes);
    let size = [...this.kept.values()].reduce((sum, kept) => sum + kept.length, 0);
    for (const [oldest, { length }] of this.kept) {
      if (size <= MOST_BYTES_KEPT) break;
      this.kept.delete(oldest);
      size -= length;
    }
  }
}

const idIn = (address: unknown) => /\/files\/results\/([^/]+)\//.exec(String(address))?.[1] ?? '';
const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');
