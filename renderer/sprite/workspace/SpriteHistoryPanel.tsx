import { useCallback, useEffect, useState } from 'react';
import { useServices } from '../../core/services';
import type { GenerationContext } from '../../projects/model/generationContext';
import type { MediaHistoryEntry } from '../../projects/model/mediaHistory';
import { formatLocaleDateTime, useUiText } from '../../text';
import { Button, failureText } from '../../ui';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import { buildSpriteExportBundle } from '../exports/spriteExports';
import { openSprite } from '../shell/openSprite';
import { SpriteEditorStore } from '../state/spriteEditorStore';
import { EntryPreview } from './EntryPreview';
import { loadEntrySprite, readEntrySprite } from './entrySprite';
import { animationOf } from './readEntryAnimation';
import { saveToHistory } from './spriteHistory';

const editor = () => SpriteEditorStore.getState();

/** The History tab: saves the open animation into the project's history, and opens what is there. */
export function SpriteHistoryPanel({ context }: { context: GenerationContext }) {
  const text = useUiText();
  const services = useServices();
  const { mediaHistory } = services;
  const hasProject = SpriteEditorStore((state) => state.project !== null);
  const [entries, setEntries] = useState<MediaHistoryEntry[]>([]);
  /** "save", or the id of the entry that is being opened. */
  const [busy, setBusy] = useState<string | null>(null);

  const reload = useCallback(
    () =>
      mediaHistory.listEntries(context).then(setEntries, (error: unknown) => {
        // The entries of the last successful read stay in the list.
        editor().setStatus(`Load failed: ${failureText(error)}`);
      }),
    [mediaHistory, context],
  );
  useEffect(() => {
    void reload();
  }, [reload]);

  const run = async (failure: string, action: () => Promise<void>) => {
    try {
      await action();
    } catch (error) {
      editor().setStatus(`${failure}: ${failureText(error)}`);
    } finally {
      setBusy(null);
    }
  };
  const save = () =>
    run('Save failed', async () => {
      const { project, setStatus } = editor();
      if (!project) return;
      setBusy('save');
      setStatus(await saveToHistory(mediaHistory, context, await buildSpriteExportBundle(project)));
      await reload();
    });
  const open = (entry: MediaHistoryEntry) =>
    run('Load failed', async () => {
      let name = '';
      const shown = await openSprite(async (isStillCurrent) => {
        setBusy(entry.id);
        const saved = await readEntrySprite(services, context, entry);
        name = saved.name;
        return loadEntrySprite(saved, isStillCurrent);
      }, 'Load this entry and discard unsaved changes?');
      if (shown) editor().setStatus(`Loaded "${name}" from history.`);
    });

  return (
    <>
      <PanelSection>
        <Button size="sm" disabled={!hasProject || busy !== null} onClick={() => void save()}>
          {busy === 'save' ? 'Saving…' : 'Save to history'}
        </Button>
        <PanelHint>{text("Saves the sheet, APNG and metadata into this channel's history.")}</PanelHint>
      </PanelSection>
      <PanelSection title={text('Channel history')}>
        {entries.length === 0 && <PanelHint>{text('No saved edits yet.')}</PanelHint>}
        {entries.map((entry) => (
          <button
            key={entry.id}
            type="button"
            title={text('Load into the editor')}
            disabled={busy !== null}
            className="-mx-1.5 flex items-center gap-2.5 rounded-lg p-1.5 text-left hover:bg-ink/6 disabled:opacity-45"
            onClick={() => void open(entry)}
          >
            <EntryPreview entry={entry} />
            <span className="min-w-0">
              <span className="block truncate font-semibold">
                {busy === entry.id ? 'Loading…' : (animationOf(entry)?.name ?? entry.id)}
              </span>
              <span className="text-caption text-subtle">{formatLocaleDateTime(entry.createdAt)}</span>
            </span>
          </button>
        ))}
      </PanelSection>
    </>
  );
}
