/*
 * Turns a notice's content into React elements. `readNoticeBody` makes a tree of nodes from it,
 * `draw` walks that tree from the top down, and `drawMark` wraps pieces of text in their
 * formatting. Nothing is inserted as an HTML string here.
 */
import { createElement, type ReactNode, useMemo } from 'react';
import { HighlightedCode } from '../../ui/HighlightedCode';
import { type NoticeMark, type NoticeNode, readNoticeBody } from './noticeBody';

const TYPOGRAPHY = [
  'whitespace-pre-wrap text-h3 leading-relaxed [&>*+*]:mt-4',
  '[&_:is(h1,h2,h3,h4):not(:first-child)]:mt-8 [&_:is(h1,h2)]:text-h2 [&_:is(h3,h4)]:text-h3',
  '[&_:is(ul,ol)]:pl-6 [&_li+li]:mt-1.5 [&_ul]:list-disc [&_ol]:list-decimal [&_li]:marker:text-subtle',
  '[&_a]:text-accent-strong [&_a]:underline [&_a]:underline-offset-4',
  '[&_blockquote]:border-l-2 [&_blockquote]:border-line-strong [&_blockquote]:pl-4 [&_blockquote]:text-muted',
  '[&_:is(code,pre)]:rounded-lg [&_:is(code,pre)]:bg-surface-muted [&_:is(code,pre)]:font-mono',
  '[&_code]:px-1.5 [&_code]:py-0.5 [&_pre]:overflow-x-auto [&_pre]:p-4',
  '[&_img]:inline-block [&_img]:max-w-full [&_img]:rounded-xl [&_hr]:my-8 [&_hr]:border-line-soft',
].join(' ');

/**
 * Holds node names as well as mark names. A name that isn't listed falls back to a `div` as a node
 * and a `span` as a mark, so its content still shows.
 */
const ELEMENTS: Readonly<Record<string, string>> = {
  paragraph: 'p',
  blockquote: 'blockquote',
  bulletList: 'ul',
  listItem: 'li',
  horizontalRule: 'hr',
  hardBreak: 'br',
  bold: 'strong',
  italic: 'em',
  strike: 's',
  underline: 'u',
  code: 'code',
};

/**
 * The plain text of a node and all below it, in reading order, without marks.
 */
const textOf = ({ text = '', content = [] }: NoticeNode): string => text + content.map(textOf).join('');

function drawMark(inside: ReactNode, { type, attrs }: NoticeMark): ReactNode {
  if (type !== 'link') return createElement(ELEMENTS[type] ?? 'span', null, inside);
  return (
    <a href={String(attrs.href)} target="_blank" rel="noopener noreferrer nofollow">
      {inside}
    </a>
  );
}

function draw(node: NoticeNode, key: number): ReactNode {
  const { type, attrs, text, marks = [], content = [] } = node;
  // Undefined instead of an empty array, because React refuses any children, even an empty list,
  // on void elements such as `hr` and `br`.
  const children = content.length > 0 ? content.map(draw) : undefined;
  switch (type) {
    case 'text':
      // Works from the last mark to the first, so the first ends up outermost: bold then italic
      // gives `strong` around `em`.
      return marks.length > 0 ? <span key={key}>{marks.reduceRight(drawMark, text as ReactNode)}</span> : text;
    case 'heading':
      // Keeps the tag between `h1` and `h6`: level 9 becomes 6, and a missing or unreadable level
      // becomes 1.
      return createElement(`h${Math.min(6, Math.max(1, Number(attrs.level) || 1))}`, { key }, children);
    case 'orderedList':
      return (
        <ol key={key} start={Number(attrs.start) || 1}>
          {children}
        </ol>
      );
    case 'codeBlock':
      // The highlighter takes a string, so the block is flattened first and marks inside it are
      // dropped.
      return (
        <pre key={key} className="hljs">
          <HighlightedCode content={textOf(node)} language={String(attrs.language)} />
        </pre>
      );
    case 'image':
      return <img key={key} src={String(attrs.src)} alt={String(attrs.alt ?? '')} title={attrs.title as string} />;
    default:
      return createElement(ELEMENTS[type] ?? 'div', { key }, children);
  }
}

/** A notice's body, to read only. */
export function NoticeRichText({ content }: { content: unknown }) {
  // Reading the content again is spared as long as the same value is passed in.
  const body = useMemo(() => readNoticeBody(content), [content]);
  return (
    <div role="document" className={TYPOGRAPHY}>
      {body.content?.map(draw)}
    </div>
  );
}
