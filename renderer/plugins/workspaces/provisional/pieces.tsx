// What the provisional workspace is put together from.
import type { ReactNode } from 'react';
import type { InputMode } from '../../../projects/model/pluginDefinition';
import { useTranslation } from '../../../text';
import { Card } from '../../../ui';

interface WorkspaceSectionCardProps {
  title: string;
  /** Beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

/**
 * The title and the action sit at opposite ends of one row, with the children stacked below at an
 * even gap. Without an action the title simply stays at the start.
 */
export function WorkspaceSectionCard({ title, action, children }: WorkspaceSectionCardProps) {
  return (
    <Card className="flex flex-col gap-3 p-4">
      <div className="flex items-center justify-between gap-2">
        <h3>{title}</h3>
        {action}
      </div>
      {children}
    </Card>
  );
}

/**
 * `min-w-0` lets the value shrink below the width of its content, so that a long one can wrap
 * beside its label.
 */
export function InspectorRow({ label, value }: { label: string; value: ReactNode }) {
  return (
    <div className="flex justify-between gap-4">
      <span className="text-muted">{label}</span>
      <span className="min-w-0 text-right">{value}</span>
    </div>
  );
}

/** Stands for a field in which something is written. */
function FieldPlaceholder({ label }: { label: string }) {
  return <div className="min-h-18 rounded-lg border border-line bg-background px-3 py-2.5 text-subtle">{label}</div>;
}

/** Stands for a place on which something is dropped. */
function DropPlaceholder({ label }: { label: string }) {
  return (
    <div className="grid min-h-18 place-items-center rounded-lg border border-dashed border-line p-3 text-center text-subtle">
      {label}
    </div>
  );
}

/** What a plugin with this input mode will ask for. */
export function InputModePlaceholder({ mode }: { mode: InputMode }) {
  const { t } = useTranslation();
  // Creating an element doesn't render it, so both parts can be prepared here and modes that leave
  // them out never show them.
  const prompt = <FieldPlaceholder label={t('workspace.describePrompt')} />;
  const reference = <DropPlaceholder label={t('workspace.dropReference')} />;
  // There is no default. A mode added to `InputMode` needs its own case, or this returns undefined
  // and the inputs card has a gap.
  switch (mode) {
    case 'prompt_only':
      return prompt;
    case 'prompt_with_reference':
      return (
        <>
          {prompt}
          {reference}
        </>
      );
    // The same two parts as for `prompt_with_reference`, the other way round: here the image is
    // what the work starts from, so its drop area stands above the prompt.
    case 'source_image_with_prompt':
      return (
        <>
          {reference}
          {prompt}
        </>
      );
    case 'existing_asset':
      return <DropPlaceholder label={t('workspace.pickAsset')} />;
    case 'existing_project_context':
      return <DropPlaceholder label={t('workspace.attachFiles')} />;
    case 'document':
      return <FieldPlaceholder label={t('workspace.startDocument')} />;
    case 'manual_start':
      return <DropPlaceholder label={t('workspace.manualStart')} />;
    // Even without any input a line of text is drawn, so the card isn't left blank.
    case 'none':
      return <p className="text-caption text-subtle">{t('workspace.noStructuredInput')}</p>;
  }
}

interface WorkspacePlaceholderCanvasProps {
  toolbar: string;
  children: ReactNode;
  hint?: string;
}

/**
 * The frame of both centre pieces: a toolbar on top and the content centred in the remaining
 * height. The hint is optional and follows the content.
 */
function WorkspacePlaceholderCanvas({ toolbar, children, hint }: WorkspacePlaceholderCanvasProps) {
  return (
    <Card className="flex min-h-95 flex-col overflow-hidden">
      <div className="flex items-center gap-2 border-b border-line-soft px-4 py-2.5">
        <span aria-hidden className="size-2 rounded-full bg-accent" />
        <b>{toolbar}</b>
      </div>
      <div className="flex flex-1 flex-col items-center justify-center gap-4 p-6">
        {children}
        {hint && <p className="max-w-[42ch] text-center text-muted">{hint}</p>}
      </div>
    </Card>
  );
}

/**
 * Widths in percent, one bar for each number. The uneven values and the short last one, 40, make
 * the bars look like a paragraph.
 */
const LINE_WIDTHS = [92, 100, 78, 100, 64, 88, 96, 40];

/**
 * The bars are decoration and hidden from screen readers, which still get the toolbar's title and
 * the hint.
 */
export function DocumentPlaceholder() {
  return (
    <WorkspacePlaceholderCanvas toolbar="Document" hint="Draft and structure your game planning document here.">
      <div aria-hidden className="flex w-full max-w-[560px] flex-col gap-2.5">
        {LINE_WIDTHS.map((width, line) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change.
          <span key={line} className="h-3 rounded-md bg-surface-muted" style={{ width: `${width}%` }} />
        ))}
      </div>
    </WorkspacePlaceholderCanvas>
  );
}

/**
 * Plain text that is shown and never run. The template literal keeps line breaks and indentation,
 * and `<pre>` draws them as they stand.
 */
const SAMPLE_CODE = `// Generated gameplay script (placeholder)
public class PlayerController {
    void Update() {
        // movement, input, abilities…
    }
}`;

/**
 * A line wider than the card scrolls inside the code block instead of stretching the column.
 */
export function CodePreviewPlaceholder() {
  return (
    <WorkspacePlaceholderCanvas
      toolbar="Code preview"
      hint="Generated source previews here. This stays a preview, not an IDE."
    >
      <pre className="max-w-full overflow-x-auto rounded-lg border border-line-soft bg-background p-4 font-mono">
        {SAMPLE_CODE}
      </pre>
    </WorkspacePlaceholderCanvas>
  );
}
