/*
 * Tests the public pages through their addresses, from the router down to what is on the screen.
 * `open` renders an address with a made-up context in which requests are answered from a table and
 * navigation is only recorded. The address therefore never changes within a test, and a redirect
 * shows as a call to `navigate`. The contact draft is the exception to this separation: it
 * outlives the rendered page and passes from one test to the next.
 */
import { QueryClientProvider } from '@tanstack/react-query';
import { render, screen, waitFor, within } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { describe, expect, it, vi } from 'vitest';
import { ApiError } from '../../core/api/apiError';
import { createQueryClient } from '../../core/queryClient';
import { InAppLink } from '../../core/routes/InAppLink';
import { PublicPages } from './PublicPages';
import { type PublicPageContext, PublicProvider } from './publicContext';

const DAY = 24 * 60 * 60 * 1000;

/**
 * The keys of `replies` are exact request paths with their query, so a wrongly built path gets no
 * answer and fails the test.
 */
function open(address: string, replies: Record<string, unknown> = {}, language = 'en') {
  const { pathname, search } = new URL(address, 'https://app.example');
  const page = {
    pathname,
    search: search.slice(1),
    language,
    Link: InAppLink,
    navigate: vi.fn(),
    get: vi.fn(async (path: string) => {
      if (path in replies) return replies[path];
      // Any path that isn't in the table is answered like a notice that doesn't exist.
      throw new ApiError('There is no such notice.', 404);
    }),
    post: vi.fn(async () => null),
    startPlugin: vi.fn(),
  } satisfies PublicPageContext;
  const { unmount } = render(
    <QueryClientProvider client={createQueryClient()}>
      <PublicProvider value={page}>
        <PublicPages />
      </PublicProvider>
    </QueryClientProvider>,
  );
  // Hands back the mocks for checking, and `leave` to unmount the page as if somebody went
  // elsewhere.
  return { ...page, leave: unmount };
}

const addressOf = (name: string) => screen.getByRole('link', { name }).getAttribute('href');
const alerts = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent);

describe('notices', () => {
  // The age is in milliseconds before now.
  const notice = (id: number, age: number) => ({
    id,
    title: `Notice ${id}`,
    category: 'EVENT',
    createdAt: new Date(Date.now() - age).toISOString(),
  });

  it('go back to the last page that there is', async () => {
    // 12 notices end on page 2, so page 3 must lead there.
    const { get, navigate } = open('/notice?page=3', { '/notices?cursor=2': { items: [], totalCount: 12 } });
    await waitFor(() => expect(navigate).toHaveBeenCalledExactlyOnceWith('/notice?page=2', true));
    // The recorded navigation doesn't change the address, so there is no second request; the page
    // links stay away meanwhile.
    expect(get).toHaveBeenCalledOnce();
    expect(screen.queryByRole('navigation')).toBeNull();
  });

  it('are listed by category, page by page', async () => {
    // One is a minute short of seven days and still new, the other has reached them and isn't.
    const items = [notice(1, 7 * DAY - 60_000), notice(2, 7 * DAY)];
    open('/notice?category=EVENT&page=5', { '/notices?cursor=4&category=EVENT': { items, totalCount: 95 } });
    const rows = await screen.findAllByRole('listitem');
    expect(rows.map((row) => within(row).queryByText('New notice') !== null)).toEqual([true, false]);
    expect(addressOf('Patch notes')).toBe('/notice?category=PATCH_NOTES');
    expect(screen.getByRole('link', { name: 'Events' }).getAttribute('aria-current')).toBe('page');

    const pages = screen.getByRole('navigation', { name: 'Notice pages' });
    // 95 notices make 10 pages. Around page 5 its neighbours are shown, and both ends, with an
    // ellipsis for each gap.
    expect(pages.textContent).toBe('1…456…10');
    expect(addressOf('Previous page')).toBe('/notice?category=EVENT&page=4');
    // The first page has no `page` in its address.
    expect(addressOf('1')).toBe('/notice?category=EVENT');
  });

  // Each of these must ask for `/notices?` without a cursor. A total of 0 must also count as one
  // page, or the empty list would redirect.
  it.each(['page=abc', 'page=0', 'page=2&page=3'])('start with the first page for ?%s', async (query) => {
    const { navigate } = open(`/notice?${query}`, { '/notices?': { items: [], totalCount: 0 } });
    await screen.findByText('No announcements yet.');
    expect(navigate).not.toHaveBeenCalled();
  });

  it('open with their text', async () => {
    // The body arrives as HTML and has to come out as elements, with the link opening in a new
    // tab.
    const content = '<h2>Hello</h2><p><a href="https://web.example/">More</a></p><pre>let a = 1;</pre>';
    open('/notice/7', { '/notices/7': { ...notice(7, 0), content } });
    expect(await screen.findByRole('heading', { name: 'Notice 7' })).toBeDefined();
    const link = await screen.findByRole('link', { name: 'More' });
    expect(link).toMatchObject({ target: '_blank', href: 'https://web.example/' });
    expect(link.getAttribute('rel')).toContain('noopener');
    expect(screen.getByText('let a = 1;').tagName).toBe('PRE');
  });

  it('say so when there is none', async () => {
    const { get, navigate } = open('/notice/8');
    await screen.findByText('Announcement not found.');
    // A 404 must not be tried again.
    expect(get).toHaveBeenCalledOnce();
    await userEvent.click(screen.getByRole('button', { name: 'Back to list' }));
    expect(navigate).toHaveBeenCalledWith('/notice');
  });
});

describe('the contact form', () => {
  it('lists what is missing before what is wrong', async () => {
    // In Korean the source texts are shown as they stand, so they can be compared directly.
    const { post } = open('/contact', {}, 'ko');
    await userEvent.click(screen.getByRole('button', { name: '문의' }));
    const missing = [
      '카테고리를 선택해주세요.',
      '이름을 입력해주세요.',
      '이메일을 입력해주세요.',
      '문의 내용을 입력해주세요.',
    ];
    expect(alerts()).toEqual(missing);
    // The category comes first in the schema, and its select box has to take the focus although it
    // isn't a registered input.
    expect(document.activeElement).toBe(screen.getByRole('combobox'));
    await userEvent.type(screen.getByLabelText('이메일'), 'ana@example');
    await userEvent.click(screen.getByRole('button', { name: '문의' }));
    // The email is no longer empty but malformed, so its message moves from third place to the
    // end.
    expect(alerts()).toEqual([missing[0], missing[1], missing[3], '올바른 이메일 주소를 입력해주세요.']);
    expect(post).not.toHaveBeenCalled();
    // What is typed here would stay in the draft and stand before the address that the next test
    // types.
    await userEvent.clear(screen.getByLabelText('이메일'));
  });

  it('can be sent again after a failure, and keeps what was written until then', async () => {
    const { post, leave } = open('/contact');
    // Only the first post fails; the second falls back to the mock's usual answer.
    post.mockRejectedValueOnce(new ApiError('Refused', 500));
    await userEvent.click(screen.getByRole('combobox', { name: 'Category' }));
    await userEvent.click(screen.getByRole('option', { name: 'Technical support' }));
    await userEvent.type(screen.getByLabelText('Name'), ' Ana ');
    await userEvent.type(screen.getByLabelText('Email'), ' ana@example.com ');
    await userEvent.type(screen.getByLabelText('Message'), 'Hello ');
    await userEvent.click(screen.getByRole('button', { name: 'Contact' }));
    await waitFor(() => expect(alerts()).toEqual(['Could not send your message.']));
    await userEvent.click(screen.getByRole('button', { name: 'Contact' }));
    expect((await screen.findByText('Message sent.')).role).toBe('status');
    // Both attempts carry the same trimmed values, which shows that the failure lost nothing.
    expect(post.mock.calls).toEqual(
      Array(2).fill(['/inquiries', { category: 'TECHNICAL', name: 'Ana', email: 'ana@example.com', content: 'Hello' }]),
    );
    const written = () => screen.getByLabelText<HTMLTextAreaElement>('Message').value;
    // After a successful send, coming back must show an empty form.
    leave();
    const { leave: leaveAgain } = open('/contact');
    expect(written()).toBe('');
    await userEvent.type(screen.getByLabelText('Message'), 'One more thing');
    // This time nothing was sent, so the text has to be there again.
    leaveAgain();
    open('/contact');
    expect(written()).toBe('One more thing');
  });
});

describe('plugins', () => {
  // The description is null here, which the page has to accept.
  const plugin = (id: number, pluginKey = 'ART_GENERATOR') => ({
    id,
    pluginKey,
    title: `Plugin ${id}`,
    description: null,
    category: 'SOUND_GENERATION',
  });
  const titles = () => screen.getAllByRole('heading', { level: 3 }).map(({ textContent }) => textContent);

  it('start where the application knows them', async () => {
    const plugins = [plugin(1), plugin(2, 'PIXEL_WIZARD')];
    const { startPlugin } = open('/plugin?projectId=7', { '/plugins': { plugins } });
    const [known, webOnly] = await screen.findAllByRole('button', { name: 'Start working' });
    // The application has nothing to start for the second key, so its button is there but
    // disabled.
    expect(webOnly).toHaveProperty('disabled', true);
    await userEvent.click(known!);
    expect(startPlugin).toHaveBeenCalledWith('image.artwork');
    // A category link keeps the rest of the query, here the project.
    expect(addressOf('Sound')).toBe('/plugin?projectId=7&category=SOUND_GENERATION');
  });

  it('of one category are turned over six at a time', async () => {
    const plugins = Array.from({ length: 13 }, (_, index) => plugin(index + 1));
    open('/plugin/sound', { '/plugins?category=SOUND_GENERATION': { plugins } });
    const next = await screen.findByRole('button', { name: 'Show next items' });
    expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Sound plugins');
    expect(screen.getByRole('button', { name: 'Show previous items' })).toHaveProperty('disabled', true);
    await userEvent.click(next);
    await userEvent.click(next);
    // 13 plugins fill two pages of six and leave one for the third, where going on must be
    // impossible.
    expect(titles()).toEqual(['Plugin 13']);
    expect(next).toHaveProperty('disabled', true);
  });

  // A numbered plugin address leads to the catalogue and keeps its query. Without a query no bare
  // question mark may remain.
  it('of the web site lead to the catalogue', () => {
    expect(open('/plugin/42?projectId=7').navigate).toHaveBeenCalledWith('/plugin?projectId=7', true);
    expect(open('/plugin/42').navigate).toHaveBeenCalledWith('/plugin', true);
  });
});

// `constructor` is a name that plain objects inherit, so a careless lookup by name would find
// something there. The others are an empty id, one that isn't a number, and an unknown path.
it.each(['/plugin/constructor', '/notice/', '/notice/abc', '/elsewhere'])('has no page at %s', (address) => {
  open(address);
  expect(screen.getByText('The requested page could not be found.')).toBeDefined();
});
