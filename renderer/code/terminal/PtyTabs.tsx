/*
 * Draws a tab for each session and puts a small form in place of the one being renamed. Sessions
 * and the active id come from the `PtySessions` store, while the renaming is a single value owned
 * by the parent, so no two tabs are forms at once. The pencil sets that value, the form updates it
 * with each edit, and null ends it. Its `isSaving` flag keeps the other tabs from replacing it
 * while a new name is on its way.
 */
import { Pencil, X } from 'lucide-react';
import { useStore } from 'zustand';
import type { PtySessionView } from '../../../shared/bridge';
import { useUiText } from '../../text';
import { IconButton } from '../../ui';
import type { PtySessions } from './ptySessions';

export interface TerminalNaming {
  id: string;
  /**
   * The text in the field, which the session doesn't have until the form is submitted.
   */
  name: string;
  isSaving: boolean;
}

interface PtyTabsProps {
  terminals: PtySessions;
  /** The tab that people are giving another name. */
  naming: TerminalNaming | null;
  onNaming(naming: TerminalNaming | null): void;
}

export function PtyTabs({ terminals, naming, onNaming }: PtyTabsProps) {
  const ui = useUiText();
  const { sessions, activeId } = useStore(terminals.state);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset has a look of its own.
    <div role="group" aria-label={ui('Terminals')} className="terminal__tabs">
      {sessions.map((session) =>
        naming?.id === session.id ? (
          <NameForm key={session.id} terminals={terminals} naming={naming} onNaming={onNaming} />
        ) : (
          <PtyTab
            key={session.id}
            session={session}
            isActive={session.id === activeId}
            terminals={terminals}
            isSaving={naming?.isSaving === true}
            onNaming={onNaming}
          />
        ),
      )}
    </div>
  );
}

interface PtyTabProps extends Pick<PtyTabsProps, 'terminals' | 'onNaming'> {
  session: PtySessionView;
  isActive: boolean;
  /** Another tab gets its new name. */
  isSaving: boolean;
}

function PtyTab({ session, isActive, terminals, isSaving, onNaming }: PtyTabProps) {
  const ui = useUiText();
  const creating = useStore(terminals.state, (state) => state.creating);
  const { id, name, cwd, exited, exitCode } = session;
  // The ref function has a fixed identity, so it runs when the tab becomes active and not at every
  // render. `data-active` is undefined rather than false because React would write out
  // `data-active="false"`, which still matches a selector for the attribute.
  return (
    <div ref={isActive ? bringIntoView : undefined} className="terminal__tab" data-active={isActive || undefined}>
      <button
        type="button"
        aria-pressed={isActive}
        title={cwd ? `${name} — ${cwd}` : name}
        onClick={() => {
          terminals.activate(id);
          // Choosing a tab drops an unsaved name. During a save the form has to stay, as a refused
          // name returns to it.
          if (!isSaving) onNaming(null);
        }}
      >
        {name}
        {exited && ` (${exitCode})`}
      </button>
      {isActive && (
        <IconButton
          size="sm"
          label={ui('Rename terminal')}
          icon={<Pencil />}
          disabled={creating || isSaving}
          onClick={() => onNaming({ id, name, isSaving: false })}
        />
      )}
      <IconButton size="sm" label={`${ui('Close')} ${name}`} icon={<X />} onClick={() => void terminals.close(id)} />
    </div>
  );
}

function NameForm({ terminals, naming, onNaming }: PtyTabsProps & { naming: TerminalNaming }) {
  const ui = useUiText();
  const { id, name, isSaving } = naming;
  const save = async () => {
    // ` build ` is sent as `build`, and a name of spaces alone does nothing.
    const wanted = name.trim();
    if (wanted === '' || isSaving) return;
    onNaming({ ...naming, isSaving: true });
    const hasName = await terminals.rename(id, wanted);
    // `naming` is still the value from before the save, so a refused name brings the form back
    // with the typed text and with `isSaving` false.
    onNaming(hasName ? null : naming);
  };
  const leave = () => {
    onNaming(null);
    terminals.activate(id);
  };
  return (
    <form
      className="terminal__tab"
      data-active
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page again.
        event.preventDefault();
        void save();
      }}
    >
      <input
        ref={focusOnce}
        aria-label={ui('Rename terminal')}
        value={name}
        disabled={isSaving}
        onChange={(event) => onNaming({ ...naming, name: event.target.value })}
        onKeyDown={(event) => {
          // While an input method composes, Escape cancels the composition and must not close the
          // form.
          if (event.key === 'Escape' && !event.nativeEvent.isComposing && !isSaving) leave();
        }}
      />
      <button type="submit" disabled={isSaving || name.trim() === ''}>
        {ui('Rename')}
      </button>
      <IconButton size="sm" label={ui('Close')} icon={<X />} disabled={isSaving} onClick={leave} />
    </form>
  );
}

/** For a field that appears because somebody wants to write in it. */
const focusOnce = (field: HTMLInputElement | null) => {
  // Defined outside the component so that React calls it on mounting and not at every render; an
  // inline function would select the text again after each letter. On unmounting it gets null.
  field?.focus();
  field?.select();
};

/** For the tab that becomes the active one, among more than there is room for. */
const bringIntoView = (tab: HTMLElement | null) => tab?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });
