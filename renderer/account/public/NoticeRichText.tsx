import { EditorContent, useEditor } from '@tiptap/react';
import { useMemo } from 'react';
import { readNoticeBody } from './noticeBody';
import { noticeExtensions } from './noticeExtensions';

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

/** A notice's body, to read only. */
export function NoticeRichText({ content }: { content: unknown }) {
  const body = useMemo(() => readNoticeBody(content), [content]);
  const view = useEditor(
    {
      content: body,
      extensions: noticeExtensions,
      editable: false,
      immediatelyRender: false,
      injectCSS: false,
      editorProps: { attributes: { class: TYPOGRAPHY, role: 'document', spellcheck: 'false' } },
    },
    [body],
  );
  return <EditorContent editor={view} />;
}
