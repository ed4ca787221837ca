// What people have drawn and not saved, for the next start after a kill or a crash.
import { z } from 'zod';
import { AccountPlaces } from '../../core/accountPlaces';
import type { UnsavedWork } from '../../core/ports/unsavedWork';
import { type UnsavedContents, UnsavedCopy } from '../../core/unsavedCopy';
import type { ProjectRepository } from '../../projects/model/repositories';
import { parseStoredProject } from '../archive/storedProject';
import { landingOf } from '../commands/floatingSelection';
import { type FrameCanvas, paintCanvas } from '../document/canvas';
import { FrameBitmapStore } from '../document/frameBitmapStore';
import { whenPainted } from '../document/latePainting';
import type { LoadedSprite } from '../document/loadedSprite';
import { newSpriteId, type Rect } from '../document/spriteProject';
import { isSameWork, SpriteEditorStore } from '../state/spriteEditorStore';
import { askWorker } from '../workers/pixelWorkers';

/** A piece of a frame's picture: the frames' own pixels, and above them those that were being moved. */
const Part = z.object({ piece: z.string(), x: z.number(), y: z.number() });
type Part = z.infer<typeof Part>;
const Picture = z.object({ width: z.number(), height: z.number(), parts: z.array(Part) });
type Picture = z.infer<typeof Picture>;
/** With a picture for each of the document's frames. */
const Index = z.object({ document: z.string(), pictures: z.array(Picture) });
type Index = z.infer<typeof Index>;

const names = new WeakMap<FrameCanvas, string>();

/** Part of a piece's name: versions count the changes of one canvas only. */
function nameOf(canvas: FrameCanvas): string {
  const name = names.get(canvas) ?? newSpriteId('canvas');
  names.set(canvas, name);
  return name;
}

/** So many parts are cut out at once: more would hold up a stroke. */
const MOST_CUT_AT_ONCE = 8;
/** The most parts of a canvas for one worker. */
const MOST_IN_GROUP = 8;

interface Group {
  areas: Rect[];
  /** Once their canvas is copied. */
  pictures: Promise<Uint8Array[]> | null;
}

async function pictureAt(at: number, pictures: Promise<Uint8Array[]>): Promise<Uint8Array> {
  const picture = (await pictures)[at];
  if (!picture) throw new Error('A part of the drawing was left out.');
  return picture;
}

/** A snapshot of canvases, taken once deferred painting is done. Workers encode its parts in the background. */
function beginCopying(): (canvas: FrameCanvas, area: Rect) => Promise<Uint8Array> {
  const encode = (bitmap: Promise<ImageBitmap>, areas: readonly Rect[]) =>
    askWorker({ kind: 'encode', bitmap: () => bitmap, areas });
  const groups = new Map<FrameCanvas, Group>();
  let asked = 0;
  return async (canvas, area) => {
    let group = groups.get(canvas);
    if (!group || group.pictures || group.areas.length === MOST_IN_GROUP) {
      group = { areas: [], pictures: null };
      groups.set(canvas, group);
    }
    const at = group.areas.push(area) - 1;
    asked += 1;
    await whenPainted();
    if (asked <= MOST_CUT_AT_ONCE) {
      const { x, y, w, h } = area;
      return pictureAt(0, encode(createImageBitmap(canvas, x, y, w, h), [{ x: 0, y: 0, w, h }]));
    }
    // Cheap: the browser copies pixels on write.
    group.pictures ??= encode(createImageBitmap(canvas), group.areas);
    return pictureAt(at, group.pictures);
  };
}

/** null when nothing is unsaved. */
function takeUnsaved(): UnsavedContents | null {
  const { project, dirty, selection } = SpriteEditorStore.getState();
  if (!project || !dirty) return null;
  const copy = beginCopying();
  const pieces = new Map<string, () => Promise<Uint8Array>>();
  const add = (canvas: FrameCanvas, area: Rect, version: number): Part => {
    const piece = `${nameOf(canvas)} ${area.x},${area.y} ${version}`;
    pieces.set(piece, () => copy(canvas, area));
    return { piece, x: area.x, y: area.y };
  };
  const { floating } = selection;
  const pictures = project.frames.map(({ id }): Picture => {
    const canvas = FrameBitmapStore.getUnfinished(id);
    if (!canvas) return { width: project.canvasWidth, height: project.canvasHeight, parts: [] };
    const parts = FrameBitmapStore.blocks(id).map(({ area, version }) => add(canvas, area, version));
    if (floating?.frameId === id) {
      const landing = landingOf(floating);
      parts.push({ ...add(floating.canvas, { ...landing, x: 0, y: 0 }, 0), x: landing.x, y: landing.y });
    }
    return { width: canvas.width, height: canvas.height, parts };
  });
  return { index: { document: JSON.stringify(project), pictures } satisfies Index, pieces };
}

/** The unsaved changes of one project's sprite editor, in the editor and on the disk. */
export class UnsavedSprite {
  private readonly copy: UnsavedCopy;
  /** What was unsaved when the editor closed, until it is opened again; null while it is open. */
  private left: { contents: UnsavedContents | null } | null = null;
  private isDiscarded = false;

  private folder: string | undefined;

  constructor(
    store: UnsavedWork,
    projectId: string,
    /** The project's folder: while it is away, nobody can save. */
    private readonly findFolder: () => Promise<string | undefined> = async () => undefined,
  ) {
    this.copy = new UnsavedCopy(store, { projectId, editor: 'sprite' }, () => {
      const contents = this.left ? this.left.contents : takeUnsaved();
      return contents && { ...contents, folder: this.folder };
    });
  }

  /**
   * What an earlier start of the application has left, without pieces that are damaged. Rejects when it can't be read: the
   * next copy would replace it.
   */
  async read(): Promise<(LoadedSprite & { isWhole: boolean }) | null> {
    const left = await this.copy.read(Index);
    if (!left) return null;
    const { document, pictures } = left.index;
    const project = parseStoredProject(document);
    let isWhole = true;
    const read = async ({ piece }: Part) => {
      const bytes = await left.readPiece(piece);
      const image = bytes && (await createImageBitmap(new Blob([bytes])).catch(() => null));
      if (!image) isWhole = false;
      return image;
    };
    const paint = async ({ width, height, parts }: Picture) => {
      const images = await Promise.all(parts.map(read));
      const canvas = paintCanvas(width, height, (context) => {
        for (const [at, { x, y }] of parts.entries()) if (images[at]) context.drawImage(images[at], x, y);
      });
      for (const image of images) image?.close();
      return canvas;
    };
    const canvases = await Promise.all(pictures.map(paint));
    const bitmaps = new Map<string, FrameCanvas>();
    for (const [at, { id }] of project.frames.entries()) if (canvases[at]) bitmaps.set(id, canvases[at]);
    return { project, bitmaps, isWhole };
  }

  setAside(): Promise<void> {
    return this.copy.setAside();
  }

  /** Autosaves the editor's changes until the returned function is called, when the editor closes. */
  follow(): () => void {
    this.left = null;
    this.isDiscarded = false;
    this.findFolder().then(
      (folder) => {
        this.folder = folder;
      },
      (error: unknown) => console.warn("Could not find the project's folder for the copy of a drawing.", error),
    );
    const stop = SpriteEditorStore.subscribe((now, before) => {
      if (isSameWork(now, before) && now.dirty === before.dirty) return;
      this.isDiscarded = false;
      this.copy.changed();
    });
    // What an earlier run has left is this editor's own from now on.
    if (SpriteEditorStore.getState().dirty) this.copy.changed();
    return () => {
      stop();
      const unsaved = this.isDiscarded ? null : takeUnsaved();
      // It waits for its account: the next one may close the window without saving.
      this.left = { contents: unsaved && { ...unsaved, outlivesPage: true } };
      if (unsaved) this.copy.changed();
      void (this.isDiscarded ? this.copy.drop() : this.copy.flush());
    };
  }

  /** People have agreed to lose the changes, once they leave the editor. */
  discard(): void {
    this.isDiscarded = true;
  }
}

interface Place {
  projectId: string;
  store: UnsavedWork;
  projects: Pick<ProjectRepository, 'getById'>;
}

export const unsavedSprites = new AccountPlaces(
  ({ projectId }: Place) => projectId,
  ({ projectId, store, projects }) =>
    new UnsavedSprite(store, projectId, async () => (await projects.getById(projectId))?.quorvelRootPath),
);
