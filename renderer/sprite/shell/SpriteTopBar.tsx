import { Palette } from 'lucide-react';
import { useRef, useSyncExternalStore } from 'react';
import { useUiText } from '../../text';
import { ChoiceBar, failureText, TextInput } from '../../ui';
import { clearDraft } from '../archive/draft';
import { loadProjectFile, saveProjectFile } from '../archive/projectArchive';
import {
  duplicateSelectedFrames,
  insertFrameAfterCurrent,
  keysOf,
  showActualPixels,
  toggleOnionSkin,
} from '../commands/editorShortcuts';
import { MOVE_SELECTION } from '../commands/floatingSelection';
import { leaveByEnter } from '../controls/NumberField';
import { SpriteEditorHostOptions } from '../state/hostOptions';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { UndoHistory } from '../state/undoHistory';
import { createDemoProject } from './demoSprite';
import { AnimationPicker, FilePicker, FileWork, whileBusy } from './FilePicker';
import { openBlankSprite, openSprite } from './openSprite';
import { SpriteMenu, SpriteMenuItem } from './SpriteMenu';

const editor = () => SpriteEditorStore.getState();

export function SpriteTopBar() {
  const text = useUiText();
  const project = SpriteEditorStore((state) => state.project);
  const busy = FileWork((state) => state.running > 0);
  return (
    <header className="sprite-topbar">
      <FileMenu />
      <EditMenu />
      <ViewMenu />
      {project && (
        <>
          <span className="mx-2 h-5 w-px flex-none bg-line" />
          <TextInput
            size="sm"
            spellCheck={false}
            aria-label={text('Project name — used for exported file names')}
            title={text('Project name — used for exported file names')}
            className="field-sizing-content w-auto max-w-56 min-w-12 text-ellipsis border-transparent bg-transparent font-semibold"
            value={project.name}
            onChange={({ target }) => editor().renameProject(target.value)}
            onKeyDown={leaveByEnter}
          />
          <span className="flex-none text-caption text-subtle tabular-nums max-[50rem]:hidden">
            {project.canvasWidth}×{project.canvasHeight}
          </span>
          <span
            className="flex-none"
            title={text('Pixel mode: nearest-neighbor, integer snapping. Sprite mode: smooth transforms.')}
          >
            <ChoiceBar
              label={text('Pixel mode: nearest-neighbor, integer snapping. Sprite mode: smooth transforms.')}
              options={[
                { value: 'pixel', label: 'Pixel' },
                { value: 'sprite', label: 'Sprite' },
              ]}
              value={project.mode}
              onChange={(mode) => editor().setMode(mode)}
            />
          </span>
        </>
      )}
      <span role="status" className="mr-2 ml-auto flex-none text-caption text-muted">
        {busy && text('Working…')}
      </span>
      <BackgroundPicker />
    </header>
  );
}

function FileMenu() {
  const text = useUiText();
  const hasProject = SpriteEditorStore((state) => state.project !== null);
  const animationFile = useRef<HTMLInputElement>(null);
  const projectFile = useRef<HTMLInputElement>(null);
  const { embedded } = SpriteEditorHostOptions;

  const openProject = (file: File) =>
    whileBusy(
      () => openSprite(() => loadProjectFile(file)),
      (error) => `Could not open project: ${failureText(error)}`,
    );
  const openDemo = async () => {
    if (!(await openSprite(async () => createDemoProject()))) return;
    editor().setStatus('Demo sprite loaded — try View → Onion skin, then run QA in the right panel.');
  };

  return (
    <>
      <SpriteMenu label="File">
        <SpriteMenuItem shortcut="APNG / GIF" onClick={() => animationFile.current?.click()}>
          {text('Import animation…')}
        </SpriteMenuItem>
        {!embedded && (
          <>
            <SpriteMenuItem onClick={() => projectFile.current?.click()}>
              {text('Open project (.quorvel.zip)…')}
            </SpriteMenuItem>
            <SpriteMenuItem
              disabled={!hasProject}
              onClick={() => {
                const { project } = editor();
                if (project)
                  void whileBusy(
                    () => saveProjectFile(project),
                    (error) => `Export failed: ${failureText(error)}`,
                  );
              }}
            >
              {text('Save project file')}
            </SpriteMenuItem>
          </>
        )}
        <SpriteMenuItem onClick={() => void openBlankSprite(64)}>{text('New blank 64×64')}</SpriteMenuItem>
        <SpriteMenuItem onClick={() => void openBlankSprite(128)}>{text('New blank 128×128')}</SpriteMenuItem>
        {!embedded && (
          <>
            <SpriteMenuItem onClick={() => void openDemo()}>{text('Open demo sprite')}</SpriteMenuItem>
            <SpriteMenuItem
              onClick={() => {
                void clearDraft();
                editor().setStatus('Local autosave draft cleared.');
              }}
            >
              {text('Clear autosave draft')}
            </SpriteMenuItem>
          </>
        )}
      </SpriteMenu>
      <AnimationPicker input={animationFile} />
      <FilePicker
        input={projectFile}
        label={text('Open project (.quorvel.zip)…')}
        accept=".zip"
        onPick={(file) => void openProject(file)}
      />
    </>
  );
}

const historyLabels = () => `${UndoHistory.undoLabel() ?? ''}\n${UndoHistory.redoLabel() ?? ''}`;

function EditMenu() {
  const text = useUiText();
  const hasProject = SpriteEditorStore((state) => state.project !== null);
  const [undo, redo] = useSyncExternalStore(UndoHistory.subscribe, historyLabels).split('\n');
  /** Floating pixels are no undo step yet: undoing puts them down first. */
  const floats = SpriteEditorStore((state) => state.selection.floating !== null);
  return (
    <SpriteMenu label="Edit">
      <SpriteMenuItem shortcut={keysOf('undo')} disabled={!floats && !UndoHistory.canUndo()} onClick={UndoHistory.undo}>
        {text('Undo')} {floats ? MOVE_SELECTION : undo}
      </SpriteMenuItem>
      <SpriteMenuItem shortcut={keysOf('redo')} disabled={!UndoHistory.canRedo()} onClick={UndoHistory.redo}>
        {text('Redo')} {redo}
      </SpriteMenuItem>
      <SpriteMenuItem shortcut={keysOf('duplicate')} disabled={!hasProject} onClick={duplicateSelectedFrames}>
        {text('Duplicate frames')}
      </SpriteMenuItem>
      <SpriteMenuItem disabled={!hasProject} onClick={insertFrameAfterCurrent}>
        {text('Insert blank frame')}
      </SpriteMenuItem>
    </SpriteMenu>
  );
}

function ViewMenu() {
  const text = useUiText();
  const view = SpriteEditorStore((state) => state.view);
  const onion = SpriteEditorStore((state) => state.onion.enabled);
  const toggle = (key: 'showGrid' | 'showPixelGrid' | 'showGuides' | 'showGroundLine', label: string) => (
    <SpriteMenuItem checked={view[key]} onClick={() => editor().setView({ [key]: !view[key] })}>
      {text(label)}
    </SpriteMenuItem>
  );
  return (
    <SpriteMenu label="View">
      {toggle('showGrid', '8px grid')}
      {toggle('showPixelGrid', 'Pixel grid (zoom ≥ 800%)')}
      {toggle('showGuides', 'Center guides')}
      {toggle('showGroundLine', 'Ground line')}
      <SpriteMenuItem checked={onion} shortcut={keysOf('onionSkin')} onClick={toggleOnionSkin}>
        {text('Onion skin')}
      </SpriteMenuItem>
      <SpriteMenuItem shortcut={keysOf('fit')} onClick={() => editor().requestFit()}>
        {text('Fit to screen')}
      </SpriteMenuItem>
      <SpriteMenuItem shortcut={keysOf('actualPixels')} onClick={showActualPixels}>
        {text('100% pixel view')}
      </SpriteMenuItem>
    </SpriteMenu>
  );
}

const BACKGROUNDS = ['checker', 'dark', 'light', 'custom'] as const;

function BackgroundPicker() {
  const text = useUiText();
  const { background, customBackground } = SpriteEditorStore((state) => state.view);
  return (
    // biome-ignore lint/a11y/useSemanticElements: not a form's fieldset.
    <div
      role="group"
      aria-label={text('Canvas preview background')}
      title={text('Canvas preview background')}
      className="flex flex-none items-center gap-1.5"
    >
      {BACKGROUNDS.map((id) => (
        <button
          key={id}
          type="button"
          aria-label={`${id} background`}
          aria-pressed={id === background}
          title={`${id[0]?.toUpperCase()}${id.slice(1)} background`}
          data-background={id}
          className="sprite-swatch"
          style={id === 'custom' ? { background: customBackground } : undefined}
          onClick={() => editor().setView({ background: id })}
        >
          {id === 'custom' && <Palette aria-hidden className="size-3" />}
        </button>
      ))}
      {background === 'custom' && (
        <input
          type="color"
          aria-label={text('Canvas preview background')}
          value={customBackground}
          className="size-6 cursor-pointer rounded-md border border-line bg-transparent p-0"
          onChange={({ target }) => editor().setView({ customBackground: target.value })}
        />
      )}
    </div>
  );
}
