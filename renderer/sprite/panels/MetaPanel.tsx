import { Flag, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useUiText } from '../../text';
import { Button, IconButton, SelectBox, TextArea, TextInput } from '../../ui';
import { goesOnTyping } from '../controls/goesOnTyping';
import { AxisField } from '../controls/NumberField';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import { newSpriteId, type SpriteFrame, type SpriteHitbox } from '../document/spriteProject';
import { SpriteEditorStore } from '../state/spriteEditorStore';

const socketNamePresets = [
  'right_hand',
  'left_hand',
  'head',
  'waist',
  'muzzle',
  'weapon_tip',
  'foot_left',
  'foot_right',
];
const frameEventPresets = [
  'footstep',
  'attack_start',
  'attack_active',
  'attack_end',
  'projectile_spawn',
  'sfx',
  'vfx',
  'state_transition',
];

const editor = () => SpriteEditorStore.getState();

interface FrameProps {
  frame: SpriteFrame;
  change(change: Partial<SpriteFrame>, label: string): void;
}

/** The Meta tab: what a game needs to know of the current frame beside its pixels. */
export function MetaPanel() {
  const text = useUiText();
  const index = SpriteEditorStore((state) => state.currentIndex);
  const frame = SpriteEditorStore((state) => state.project?.frames[state.currentIndex]);
  if (!frame) return <PanelSection>{text('Load a sprite to edit metadata.')}</PanelSection>;
  const change: FrameProps['change'] = (part, label) =>
    editor().updateFrames([index], (each) => ({ ...each, ...part }), label, goesOnTyping());
  return (
    <>
      <PivotSection frame={frame} change={change} />
      <SocketSection frame={frame} change={change} />
      <HitboxSection frame={frame} change={change} index={index} />
      <EventSection frame={frame} change={change} />
      <PanelSection title={text('Notes')}>
        <NoteField
          label={text('Notes')}
          placeholder={text('Per-frame production notes (exported with metadata)…')}
          value={frame.notes}
          onChange={(notes) => change({ notes }, 'Edit notes')}
        />
      </PanelSection>
    </>
  );
}

interface NoteFieldProps {
  label: string;
  placeholder: string;
  value: string;
  onChange(text: string): void;
}

function NoteField({ label, placeholder, value, onChange }: NoteFieldProps) {
  return (
    <TextArea
      aria-label={label}
      placeholder={placeholder}
      value={value}
      rows={2}
      className="w-full resize-y rounded-lg border border-line bg-background px-2.5 py-1.5 leading-4.5 placeholder:text-subtle hover:border-line-strong focus:border-accent"
      onChange={({ target }) => onChange(target.value)}
    />
  );
}

const allFrames = () => editor().project?.frames.map((_, index) => index) ?? [];

function PivotSection({ frame, change }: FrameProps) {
  const text = useUiText();
  const { pivot } = frame;
  const set = (axis: 'x' | 'y') => (typed: string) =>
    change({ pivot: { ...pivot, [axis]: Number(typed) || 0, preset: 'custom' } }, 'Set pivot');
  const preset = (y: number, name: 'center' | 'bottom-center') => () =>
    change({ pivot: { x: 0.5, y, preset: name } }, 'Pivot preset');
  return (
    <PanelSection title={text('Pivot')}>
      <PanelHint>{text('Use the pivot tool (P) to place it on the canvas. Stored normalized 0–1.')}</PanelHint>
      <div className="grid grid-cols-2 gap-2">
        <AxisField label="X" value={pivot.x} min={0} max={1} step={0.01} onType={set('x')} />
        <AxisField label="Y" value={pivot.y} min={0} max={1} step={0.01} onType={set('y')} />
        <Button size="sm" variant="subtle" onClick={preset(0.5, 'center')}>
          {text('Center')}
        </Button>
        <Button size="sm" variant="subtle" onClick={preset(1, 'bottom-center')}>
          {text('Bottom')}
        </Button>
      </div>
      <Button
        size="sm"
        variant="subtle"
        onClick={() =>
          editor().updateFrames(allFrames(), (each) => ({ ...each, pivot: { ...pivot } }), 'Copy pivot to all')
        }
      >
        {text('Copy pivot to all frames')}
      </Button>
    </PanelSection>
  );
}

/** A title such as "Sockets ·" carries the number of what is below it. */
function CountedSection({ title, count, children }: { title: string; count: number; children: ReactNode }) {
  const text = useUiText();
  return (
    <PanelSection title={text(title)} note={count}>
      {children}
    </PanelSection>
  );
}

function RemoveButton({ label, onClick }: { label: string; onClick(): void }) {
  return <IconButton size="sm" icon={<X aria-hidden />} label={label} onClick={onClick} />;
}

interface NameFieldProps {
  label: string;
  value: string;
  presets?: readonly string[];
  list?: string;
  onChange(name: string): void;
}

function NameField({ label, value, presets, list, onChange }: NameFieldProps) {
  return (
    <>
      <TextInput
        size="sm"
        aria-label={label}
        spellCheck={false}
        list={presets && list}
        className="h-7 rounded-md px-2"
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {presets && (
        <datalist id={list}>
          {presets.map((preset) => (
            <option key={preset} value={preset} />
          ))}
        </datalist>
      )}
    </>
  );
}

function SocketSection({ frame, change }: FrameProps) {
  const text = useUiText();
  const { sockets } = frame;
  const copyToAll = () =>
    editor().updateFrames(
      allFrames(),
      (each) => ({ ...each, sockets: sockets.map((socket) => ({ ...socket, id: newSpriteId('sock') })) }),
      'Copy sockets to all',
    );
  return (
    <CountedSection title="Sockets ·" count={sockets.length}>
      <PanelHint>{text('Socket tool (S): click empty space to add, drag a marker to move.')}</PanelHint>
      {sockets.length === 0 && <PanelHint>{text('No sockets on this frame.')}</PanelHint>}
      {sockets.map((socket) => (
        <div key={socket.id} className="flex items-center gap-1.5">
          <NameField
            label={`Socket ${socket.name}`}
            list="sprite-socket-names"
            presets={socketNamePresets}
            value={socket.name}
            onChange={(name) =>
              change(
                { sockets: sockets.map((each) => (each.id === socket.id ? { ...each, name } : each)) },
                'Rename socket',
              )
            }
          />
          <span className="flex-none text-subtle tabular-nums">
            {socket.position.x},{socket.position.y}
          </span>
          <RemoveButton
            label={`${text('Remove socket')}: ${socket.name}`}
            onClick={() => change({ sockets: sockets.filter(({ id }) => id !== socket.id) }, 'Delete socket')}
          />
        </div>
      ))}
      {sockets.length > 0 && (
        <Button
          size="sm"
          variant="subtle"
          title={text("Copy this frame's sockets (same names & positions) onto every frame")}
          onClick={copyToAll}
        >
          {text('Copy sockets to all frames')}
        </Button>
      )}
    </CountedSection>
  );
}

function HitboxSection({ frame, change, index }: FrameProps & { index: number }) {
  const text = useUiText();
  const count = SpriteEditorStore((state) => state.project?.frames.length ?? 0);
  const { hitboxes } = frame;
  const edit = (hitbox: SpriteHitbox, part: Partial<SpriteHitbox>, label: string) =>
    change({ hitboxes: hitboxes.map((each) => (each.id === hitbox.id ? { ...each, ...part } : each)) }, label);
  const copyTo = (target: number, label: string) => () =>
    editor().updateFrame(
      target,
      { hitboxes: structuredClone(hitboxes).map((hitbox) => ({ ...hitbox, id: newSpriteId('hb') })) },
      label,
    );
  return (
    <CountedSection title="Hitboxes ·" count={hitboxes.length}>
      <PanelHint>{text('Hitbox tool (H): drag on empty canvas to draw a rect, drag a box to move it.')}</PanelHint>
      {hitboxes.length === 0 && <PanelHint>{text('No hitboxes on this frame.')}</PanelHint>}
      {hitboxes.map((hitbox) => (
        <div key={hitbox.id} className="flex items-center gap-1.5">
          <NameField
            label={`Hitbox ${hitbox.label}`}
            value={hitbox.label}
            onChange={(label) => edit(hitbox, { label }, 'Rename hitbox')}
          />
          <SelectBox
            ariaLabel={text('Change hitbox type')}
            options={['hitbox', 'hurtbox', 'collision'] as const}
            value={hitbox.type}
            className="h-7 w-24 flex-none rounded-md px-2 text-label"
            onChange={(type) => edit(hitbox, { type }, 'Change hitbox type')}
          />
          <input
            type="checkbox"
            title={text('Visible / exported on this frame')}
            aria-label={`${text('Visible / exported on this frame')}: ${hitbox.label}`}
            checked={hitbox.enabled}
            onChange={({ target }) => edit(hitbox, { enabled: target.checked }, 'Toggle hitbox')}
          />
          <RemoveButton
            label={`${text('Remove hitbox')}: ${hitbox.label}`}
            onClick={() => change({ hitboxes: hitboxes.filter(({ id }) => id !== hitbox.id) }, 'Delete hitbox')}
          />
        </div>
      ))}
      {hitboxes.length > 0 && (
        <div className="grid grid-cols-2 gap-2">
          <Button
            size="sm"
            variant="subtle"
            disabled={index === 0}
            onClick={copyTo(index - 1, 'Copy hitboxes to previous')}
          >
            {text('Copy → prev')}
          </Button>
          <Button
            size="sm"
            variant="subtle"
            disabled={index >= count - 1}
            onClick={copyTo(index + 1, 'Copy hitboxes to next')}
          >
            {text('Copy → next')}
          </Button>
        </div>
      )}
    </CountedSection>
  );
}

function EventSection({ frame, change }: FrameProps) {
  const text = useUiText();
  const [name, setName] = useState('footstep');
  const [payloadText, setPayloadText] = useState('');
  const { events } = frame;
  const add = () => {
    const event: SpriteFrame['events'][number] = { id: newSpriteId('evt'), name };
    if (payloadText.trim()) {
      try {
        event.payload = JSON.parse(payloadText);
      } catch {
        editor().setStatus('Event payload must be valid JSON, e.g. {"sound": "step_grass"}');
        return;
      }
    }
    change({ events: [...events, event] }, 'Add event');
    setPayloadText('');
  };
  return (
    <CountedSection title="Frame events ·" count={events.length}>
      {events.map((event) => (
        <div key={event.id} className="flex items-center gap-1.5">
          <Flag aria-hidden className="size-3.5 flex-none text-muted" />
          <span className="min-w-0 flex-1 truncate">{event.name}</span>
          {event.payload !== undefined && (
            <span
              title={JSON.stringify(event.payload)}
              className="rounded-full bg-accent-soft px-2 text-caption text-accent-strong"
            >
              {text('payload')}
            </span>
          )}
          <RemoveButton
            label={`Delete event: ${event.name}`}
            onClick={() => change({ events: events.filter(({ id }) => id !== event.id) }, 'Delete event')}
          />
        </div>
      ))}
      <div className="flex items-center gap-1.5">
        <NameField
          label="Event name"
          list="sprite-event-names"
          presets={frameEventPresets}
          value={name}
          onChange={setName}
        />
        <Button size="sm" variant="subtle" className="h-7 flex-none" onClick={add}>
          {text('Add')}
        </Button>
      </div>
      <NoteField
        label="Event payload"
        placeholder={text('Optional JSON payload, e.g. {"sound":"step_grass"}')}
        value={payloadText}
        onChange={setPayloadText}
      />
    </CountedSection>
  );
}
