import './highlightedCode.css';
import { common, createLowlight } from 'lowlight';
import { Fragment, type ReactNode, useMemo } from 'react';
import { gdscript } from './gdscript';

const codeHighlighter = createLowlight({ ...common, gdscript });

type SyntaxTree = ReturnType<typeof codeHighlighter.highlight>;

function hastToElements(node: SyntaxTree | SyntaxTree['children'][number], key = 0): ReactNode {
  if (node.type === 'text') return node.value;
  if (!('children' in node)) return null;
  const children = node.children.map(hastToElements);
  if (node.type === 'root') return <Fragment key={key}>{children}</Fragment>;
  return (
    <span key={key} className={[node.properties.className].flat().join(' ')}>
      {children}
    </span>
  );
}

/** Code in a language that isn't known stays plain. */
export function HighlightedCode({ content, language }: { content: string; language: string }) {
  return useMemo(
    () =>
      codeHighlighter.registered(language) ? hastToElements(codeHighlighter.highlight(language, content)) : content,
    [content, language],
  );
}
