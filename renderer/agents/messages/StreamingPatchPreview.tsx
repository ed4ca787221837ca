import { useUiText } from '../../text';
import type { StreamingPatch } from '../sessions/chatMessage';
import { DiffText } from './DiffText';

/** Changes of code while the agent writes them. */
export function StreamingPatchPreview({ patch: { changes } }: { patch: StreamingPatch }) {
  const text = useUiText();
  if (changes.length === 0) return null;
  return (
    <section
      aria-label={text('Streaming code changes')}
      className="w-full overflow-hidden rounded-xl border border-line bg-surface"
    >
      <h4 className="px-3 py-2 text-label font-semibold">{text('Code changes')}</h4>
      {changes.map(({ changeIndex, text: diff }) => (
        <details key={changeIndex} open className="border-t border-line-soft">
          <summary className="px-3 py-1.5 text-caption font-semibold text-muted hover:text-ink">
            {text('Change')} {changeIndex + 1}
          </summary>
          <DiffText diff={diff} />
        </details>
      ))}
    </section>
  );
}
