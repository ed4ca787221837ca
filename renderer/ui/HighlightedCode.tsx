/*
 * Turns source text into coloured spans. `highlight` lets lowlight parse the text into a tree,
 * checks its depth, and `hastToElements` then rebuilds the tree as React elements. Code is never
 * inserted as HTML; text nodes stay strings that React escapes.
 */
import './highlightedCode.css';
import { common, createLowlight } from 'lowlight';
import { Fragment, type ReactNode, useMemo } from 'react';
import { isTooDeep } from '../core/isTooDeep';
import { gdscript } from './gdscript';

const codeHighlighter = createLowlight({ ...common, gdscript });

type SyntaxTree = ReturnType<typeof codeHighlighter.highlight>;
type SyntaxNode = SyntaxTree | SyntaxTree['children'][number];

/**
 * Used directly as the `map` callback, so `key` is the child's index. Nodes that have neither text
 * nor children give nothing.
 */
function hastToElements(node: SyntaxNode, key = 0): ReactNode {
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

function highlight(content: string, language: string): ReactNode {
  // Asked first, because lowlight throws for a language that isn't registered.
  if (!codeHighlighter.registered(language)) return content;
  const tree = codeHighlighter.highlight(language, content);
  return isTooDeep<SyntaxNode>(tree, (node) => ('children' in node ? node.children : []))
    ? content
    : hastToElements(tree);
}

/** Code in a language that isn't known stays plain, and so does code that nests too deep. */
export function HighlightedCode({ content, language }: { content: string; language: string }) {
  // Parsing is repeated only when the text or the language changes, not on every render of the
  // parent.
  return useMemo(() => highlight(content, language), [content, language]);
}
