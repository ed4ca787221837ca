// @vitest-environment node
import { expect, it } from 'vitest';
import { ATTACHMENT_COUNT_MESSAGE, ATTACHMENT_LIMIT_MESSAGE, MAX_ATTACHMENT_BYTES } from './attachments';
import { buildComposerMessage, type ComposerDraft } from './buildComposerMessage';
import type { CodeReference } from './codeReferences';
import { codeReferenceFromSelection, urlDisplayLabel } from './contentItems';

const HERO = 'extends Node\n\nfunc jump():\n\tpass';
/**
 * Stands in for reading the project, in which hero.gd is the only file.
 */
const resolveCodeReference = async (reference: CodeReference) =>
  reference.path === 'hero.gd' ? codeReferenceFromSelection(reference, HERO) : null;
const build = (draft: Partial<ComposerDraft>) =>
  buildComposerMessage({
    draft: '',
    codeReferences: [],
    attachments: [],
    externalUrls: [],
    resolveCodeReference,
    ...draft,
  });
/**
 * A reference without lines still resolves to an item with lines, here 1 to 4, so the lines of an
 * item can't tell whether the whole file was meant.
 */
const wholeHero = {
  type: 'code_reference',
  path: 'hero.gd',
  startLine: 1,
  endLine: 4,
  content: HERO,
  label: 'hero.gd',
};

it('puts the mentions and links of the text in their places', async () => {
  // Two mentions lead nowhere, one for its file and one for its line. They stay in the text as
  // they were typed, and so does the comma after the first mention.
  const draft = 'Why does @hero.gd:3-4, unlike @gone.gd and @hero.gd:9, look like https://x.kr/My%20art.png?v=2 ?';
  const { displayText, content, references } = await build({ draft });
  expect(displayText).toBe(draft);
  expect(content).toEqual([
    { type: 'text', text: 'Why does ' },
    { ...wholeHero, startLine: 3, content: 'func jump():\n\tpass' },
    { type: 'text', text: ', unlike @gone.gd and @hero.gd:9, look like ' },
    { type: 'external_url', url: 'https://x.kr/My%20art.png?v=2', resourceType: 'image', label: 'My art.png' },
    { type: 'text', text: ' ?' },
  ]);
  expect(references).toEqual([{ path: 'hero.gd', startLine: 3, endLine: 4, label: 'hero.gd' }]);
});

it('adds the chips after the text, and names them where there is no text', async () => {
  const attachment = new File(['x'], 'notes.txt');
  const chips = {
    codeReferences: [{ path: 'hero.gd' }, { path: '.\\a.gd', startLine: 2, endLine: 2, content: 'x' }],
    attachments: [attachment],
    externalUrls: [{ url: 'https://x.kr/', label: 'x.kr' }],
  };
  // A blank draft counts as no text for the display, which falls back to the labels, but its blank
  // is still sent as a text item.
  const message = await build({ draft: ' ', ...chips });
  expect(message.displayText).toBe('@hero.gd, @a.gd · L2–L2, notes.txt, x.kr');
  expect(message.content).toEqual([
    { type: 'text', text: ' ' },
    wholeHero,
    { type: 'code_reference', path: 'a.gd', startLine: 2, endLine: 2, content: 'x', label: 'a.gd' },
    { type: 'external_url', url: 'https://x.kr/', resourceType: 'file', label: 'x.kr' },
  ]);
  expect(message.pendingFiles).toEqual([attachment]);
  // The second chip names its lines, so it isn't marked as a whole file.
  expect(message.references.map(({ fullFile }) => fullFile)).toEqual([true, undefined]);
});

it('lists what is mentioned and chosen once, and sends it twice', async () => {
  const { content, references } = await build({ draft: '@hero.gd', codeReferences: [{ path: 'hero.gd' }] });
  // Only the list of references is compared by key; the content keeps one item for the mention and
  // one for the chip.
  expect(content).toEqual([wholeHero, wholeHero]);
  expect(references).toHaveLength(1);
});

it('refuses a chip that points to nothing, and more than can be uploaded', async () => {
  // A chip was chosen on purpose, so it fails the message where a mention would just stay text.
  // The path in the error is the normalised one.
  await expect(build({ codeReferences: [{ path: '.\\gone.gd' }] })).rejects.toThrow('Could not resolve @gone.gd.');

  const attachments = Array.from({ length: 10 }, (_, index) => new File([], `${index}`));
  await expect(build({ attachments })).resolves.toBeDefined();
  // The whole file is uploaded as well and makes eleven. One line of it, as in the next case,
  // travels as text only and leaves the count at ten.
  await expect(build({ attachments, draft: '@hero.gd' })).rejects.toThrow(ATTACHMENT_COUNT_MESSAGE);
  await expect(build({ attachments, draft: '@hero.gd:1' })).resolves.toBeDefined();

  // The source file is what gets measured, not the short text of the item that carries it.
  const sourceFile = Object.defineProperty(new File([], 'hero.glb'), 'size', { value: MAX_ATTACHMENT_BYTES + 1 });
  const resolveBinary = async () => ({ ...wholeHero, type: 'code_reference' as const, sourceFile });
  await expect(build({ draft: '@hero.glb', resolveCodeReference: resolveBinary })).rejects.toThrow(
    ATTACHMENT_LIMIT_MESSAGE,
  );
});

// The label is the last part of the path, decoded and without a closing slash, or the host where
// there is no path. An escape that can't be decoded, or an address that can't be parsed, leaves
// the address as it is.
it.each([
  ['https://x.kr/a/b%20c.md/', 'b c.md'],
  ['https://x.kr', 'x.kr'],
  ['https://x.kr/%zz', 'https://x.kr/%zz'],
  ['https://', 'https://'],
])('calls %s %s', (address, label) => {
  expect(urlDisplayLabel(address)).toBe(label);
});
