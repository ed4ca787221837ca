import { Check, X } from 'lucide-react';
import { useState } from 'react';
import { useUiText } from '../../text';
import { Badge, type BadgeTone, Button, IconButton } from '../../ui';
import { PanelHint, PanelSection } from '../controls/PanelSection';
import type { SpriteProject } from '../document/spriteProject';
import { NOT_CHECKED, SpriteEditorStore, type SpriteQaIssue } from '../state/spriteEditorStore';
import { settle } from '../state/unfinishedWork';
import { checkSprite, qaSeverityOrder } from './runSpriteQa';

const tones: Record<SpriteQaIssue['severity'], BadgeTone> = { error: 'danger', warning: 'warning', info: 'info' };

/** The QA tab: looks for what would be wrong in a game, and lists it. */
export function QaPanel() {
  const text = useUiText();
  const hasProject = SpriteEditorStore(({ project }) => project !== null);
  const issues = SpriteEditorStore(({ qaIssues }) => qaIssues);
  const [state, setState] = useState<'new' | 'running' | 'checked'>('new');
  if (!hasProject) return <PanelSection>{text('Load a sprite to run QA.')}</PanelSection>;

  const run = async () => {
    settle();
    const { project } = SpriteEditorStore.getState();
    if (!project) return;
    setState('running');
    await new Promise(requestAnimationFrame); // Lets the button show that it is busy.
    const found = await checkInPieces(project);
    const { project: open, setQaIssues } = SpriteEditorStore.getState();
    if (open?.id === project.id) setQaIssues(found);
    setState('checked');
  };

  const open = issues
    .filter(({ dismissed }) => !dismissed)
    .sort((one, other) => qaSeverityOrder[one.severity] - qaSeverityOrder[other.severity]);
  const dismissed = issues.length - open.length;
  const isChecked = state === 'checked' && issues !== NOT_CHECKED;
  return (
    <PanelSection>
      <Button size="sm" busy={state === 'running'} busyLabel="Scanning frames…" onClick={run}>
        {isChecked ? 'Re-run QA checks' : 'Run QA checks'}
      </Button>
      <PanelHint>
        {text(
          'Checks: size mismatch · stray background pixels · position jumps · jitter · scale jumps · duplicate frames · loop seam.',
        )}
      </PanelHint>
      {isChecked && open.length === 0 && (
        <div role="status" className="flex gap-2 rounded-lg bg-success-soft px-3 py-2.5">
          <Check aria-hidden className="size-4 flex-none text-success" />
          <div>
            {text('No open issues. This sprite looks production-ready.')}
            {dismissed > 0 && <PanelHint>{`${dismissed} ${text('dismissed issue(s) hidden.')}`}</PanelHint>}
          </div>
        </div>
      )}
      {open.map((issue) => (
        <QaIssue key={issue.id} issue={issue} />
      ))}
    </PanelSection>
  );
}

function QaIssue({ issue: { id, severity, code, message, frameIndex } }: { issue: SpriteQaIssue }) {
  const text = useUiText();
  const { dismissQaIssue, setCurrentIndex } = SpriteEditorStore.getState();
  return (
    <article className="flex flex-col gap-1.5 rounded-lg border border-line bg-surface-muted py-2.5 pr-2 pl-3">
      <div className="flex items-center gap-1.5">
        <Badge tone={tones[severity]}>{severity}</Badge>
        <code className="flex-1 text-caption text-muted">{code}</code>
        <IconButton
          size="sm"
          label={text('Dismiss this issue')}
          icon={<X aria-hidden />}
          onClick={() => dismissQaIssue(id)}
        />
      </div>
      <p className="leading-[1.1875rem]">{message}</p>
      {frameIndex !== null && (
        <button
          type="button"
          className="-ml-1.5 h-6 self-start rounded-md px-1.5 font-semibold text-accent-strong hover:bg-ink/6"
          onClick={() => setCurrentIndex(frameIndex)}
        >
          {`${text('Go to frame')} ${frameIndex + 1} →`}
        </button>
      )}
    </article>
  );
}

const PIECE_MS = 10;

/** Yields to the page in between. */
async function checkInPieces(project: SpriteProject): Promise<SpriteQaIssue[]> {
  const check = checkSprite(project);
  let pieceStart = performance.now();
  for (;;) {
    const { done, value } = check.next();
    if (done) return value;
    if (performance.now() - pieceStart < PIECE_MS) continue;
    await new Promise((resolve) => setTimeout(resolve));
    pieceStart = performance.now();
  }
}
