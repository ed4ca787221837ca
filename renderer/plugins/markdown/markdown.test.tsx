import { act, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { MarkdownMessageText } from '../../agents/messages/MarkdownMessageText';
import { HighlightedCode } from '../../ui/HighlightedCode';
import { MarkdownContent } from './MarkdownContent';

beforeEach(() => {
  vi.spyOn(window, 'open').mockReturnValue(null);
});
afterEach(() => vi.restoreAllMocks());

it('shows the text at once, and its form when the renderer has come', async () => {
  const { container } = render(<MarkdownContent content="**Bold** plan" />);
  expect(container.textContent).toBe('**Bold** plan');
  expect((await screen.findByText('Bold')).tagName).toBe('STRONG');
});

it('reads Korean as people write it', async () => {
  const { container } = render(<MarkdownContent content="**기억(화폐)**을 3~5분, 하루 2~3밤 ~~모은다~~" />);
  expect((await screen.findByText('기억(화폐)')).tagName).toBe('STRONG');
  expect(container.textContent).toBe('기억(화폐)을 3~5분, 하루 2~3밤 모은다');
  expect(container.querySelector('del')?.textContent).toBe('모은다');
});

it.each([
  ['島の直下にある骨の海角', true],
  ['第一章', true],
  ['마나 → マナ', false],
  ['A floating island', false],
])('breaks the lines of "%s" between words only, unless there are none: %s', (text, isUnspaced) => {
  const { container } = render(<MarkdownMessageText text={text} />);
  expect(container.querySelector('[data-unspaced]') !== null).toBe(isUnspaced);
});

it('breaks the lines in the cells of a table', async () => {
  const { container } = render(<MarkdownContent content={'| 무기 | 값 |\n|---|---|\n| 검<br>활<br/>창 | 3~5 |'} />);
  const cell = await screen.findByRole('cell', { name: /검/ });
  expect(cell.innerHTML).toBe('검<br>활<br>창');
  expect(container.textContent).not.toContain('br');
});

it('opens links outside the application, and runs nothing', async () => {
  const text = [
    '[Guide](https://x.kr/guide) and [trap](javascript:alert(1))',
    'https://x.kr/index.html을 보세요. https://x.kr/고양이',
    '<img src=x onerror="alert(1)"> <b>HTML</b>',
  ].join('\n\n');
  const { container } = render(<MarkdownMessageText text={text} />);
  const link = await screen.findByRole('link', { name: 'Guide' });
  expect(fireEvent.click(link)).toBe(false);
  expect(window.open).toHaveBeenCalledExactlyOnceWith('https://x.kr/guide', '_blank', 'noopener,noreferrer');

  expect(fireEvent.click(screen.getByText('trap'))).toBe(false);
  expect(window.open).toHaveBeenCalledOnce();
  expect(container.querySelector('img, b')).toBeNull();
  expect(container.textContent).toContain('<b>HTML</b>');

  const addresses = screen.getAllByRole('link', { name: /^https/ }).map((address) => address.getAttribute('href'));
  expect(addresses).toEqual(['https://x.kr/index.html', encodeURI('https://x.kr/고양이')]);
  expect(container.textContent).toContain('index.html을 보세요.');
});

it('loads pictures of strangers only for who has seen their address', async () => {
  const elsewhere = 'https://x.kr/map.png?text=Your+story';
  const own = 'https://files.quorvel.example/map.png';
  render(
    <MarkdownMessageText text={`![Map](${elsewhere}) ![Own](${own}) ![Alike](https://notquorvel.example/a.png)`} />,
  );
  const shown = () => screen.queryAllByRole('img').map((picture) => picture.getAttribute('src'));
  expect(shown()).toEqual([own]);
  fireEvent.click(screen.getByRole('button', { name: `Show image: Map ${elsewhere}` }));
  expect(shown()).toEqual([elsewhere, own]);
});

it('draws tables, pictures and code', async () => {
  const text = [
    '| a | b |\n|---|---|\n| 1 | 2 |',
    '![Map](https://x.kr/map.png) ![]()',
    '```gdscript\nfunc jump(): # up\n\tpass\n```',
    '```\nplain\n```',
    '```brainfog\n<odd>\n```',
  ].join('\n\n');
  const { container } = render(<MarkdownContent content={text} language="ko" />);
  expect((await screen.findByRole('table')).parentElement?.className).toBe('quorvel-markdown-table');
  const pictures = screen.getAllByRole('img');
  expect(pictures.map(({ outerHTML }) => outerHTML)).toEqual([expect.stringContaining('width="800" height="600"')]);

  expect(await screen.findByText('# up')).toHaveProperty('className', 'hljs-comment');
  const blocks = Array.from(container.querySelectorAll('.quorvel-code-block'), ({ textContent }) => textContent);
  expect(blocks).toEqual(['GDSCRIPT복사func jump(): # up\n\tpass', 'TEXT복사plain', 'BRAINFOG복사<odd>']);
});

it('shows as it was written what nobody could draw, and all else around it', async () => {
  const endless = [`${'>'.repeat(3000)}a`, '+ '.repeat(1500)];
  const code = '`${'.repeat(3000);
  const { container } = render(
    <div>
      {[...endless, '**Fine**'].map((text) => (
        <MarkdownMessageText key={text} text={text} />
      ))}
      <HighlightedCode content={code} language="javascript" />
    </div>,
  );
  expect((await screen.findByText('Fine')).tagName).toBe('STRONG');
  for (const text of [...endless, code]) expect(container.textContent).toContain(text.trim());
});

it('copies code, and says so in the language of the page', async () => {
  const writeText = vi.fn(async (_: string) => {});
  Object.assign(navigator, { clipboard: { writeText } });
  const { rerender } = render(<MarkdownContent content={'```js\nplay()\n```'} />);
  const button = await screen.findByRole('button', { name: 'Copy' });
  await act(async () => void fireEvent.click(button));
  expect(writeText).toHaveBeenCalledWith('play()');
  expect(screen.getByRole('status').textContent).toBe('Copied');
  // The agent goes on writing below.
  rerender(<MarkdownContent content={'```js\nplay()\n```\nNow'} />);
  expect(await screen.findByText('Now')).toBeDefined();
  expect(screen.getByRole('status').textContent).toBe('Copied');
});
