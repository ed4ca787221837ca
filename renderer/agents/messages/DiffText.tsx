type LineKind = 'added' | 'removed' | 'place' | 'same';

export function diffLineKind(line: string): LineKind {
  if (/^(?:@@|\+\+\+|---)/.test(line)) return 'place';
  if (line.startsWith('+')) return 'added';
  return line.startsWith('-') ? 'removed' : 'same';
}

/** So many lines are laid out again when one is added to them. */
const LONGEST_RUN = 60;

/** Neighbouring lines of one kind are one element: a diff can have thousands. */
function runsOf(diff: string): { kind: LineKind; text: string; line: number }[] {
  const runs: { kind: LineKind; text: string; line: number }[] = [];
  for (const [line, text] of diff.replace(/\n$/, '').split('\n').entries()) {
    const kind = diffLineKind(text);
    const last = runs.at(-1);
    if (last?.kind === kind && line - last.line < LONGEST_RUN) last.text += `\n${text}`;
    else runs.push({ kind, text, line });
  }
  return runs;
}

export function DiffText({ diff }: { diff: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, also by the keyboard.
    <pre className="quorvel-diff" tabIndex={0}>
      <code>
        {runsOf(diff).map(({ kind, text, line }) => (
          <span key={line} data-line={kind}>
            {text || ' '}
          </span>
        ))}
      </code>
    </pre>
  );
}
