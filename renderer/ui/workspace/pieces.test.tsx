import { fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { useState } from 'react';
import { expect, it, vi } from 'vitest';
import { lazyWorkspace } from './lazyWorkspace';
import { Rail } from './Rail';
import { Splitter } from './Splitter';
import { useFollowScroll } from './useFollowScroll';
import { WorkspaceBoundary } from './WorkspaceBoundary';

const TOOLS = ['info', 'create', 'remesh', 'history'].map((id) => ({ id, label: id, icon: null }));
function Tools() {
  const [value, setValue] = useState('create');
  return (
    <Rail
      label="Tools"
      items={TOOLS.map((item) => ({ ...item, disabled: item.id === 'remesh' }))}
      value={value}
      onSelect={setValue}
    />
  );
}

function Log() {
  const { ref, onScroll, detached } = useFollowScroll('log', '');
  return (
    <div ref={ref} role="log" onScroll={onScroll}>
      {detached ? 'read' : 'followed'}
    </div>
  );
}

it('moves a splitter with the arrow keys towards the side that they point to, within its limits', () => {
  const onChange = vi.fn();
  const { rerender } = render(
    <Splitter label="Explorer" value={200} min={180} max={210} panel="before" onChange={onChange} />,
  );
  const key = (name: string) => fireEvent.keyDown(screen.getByRole('separator'), { key: name });
  key('ArrowRight');
  key('ArrowLeft');
  rerender(<Splitter label="Chat" value={200} min={100} max={600} panel="after" onChange={onChange} />);
  key('ArrowRight');
  key('ArrowLeft');
  expect(onChange.mock.calls.flat()).toEqual([210, 184, 184, 216]);
});

it('leaves the keyboard where it was when a splitter is dragged, and marks the page meanwhile', async () => {
  render(
    <>
      <input />
      <Splitter label="Explorer" value={200} min={180} max={210} panel="before" onChange={() => {}} />
    </>,
  );
  const user = userEvent.setup();
  await user.click(screen.getByRole('textbox'));
  const splitter = screen.getByRole('separator');
  // jsdom captures no pointers.
  splitter.setPointerCapture = () => {};
  await user.pointer({ keys: '[MouseLeft>]', target: splitter });
  expect(document.activeElement).toBe(screen.getByRole('textbox'));
  expect(document.body.className).toBe('is-col-resizing');
  await user.pointer({ keys: '[/MouseLeft]', target: splitter });
  expect(document.body.className).toBe('');
});

it('makes a rail one Tab stop, at the chosen tool, in which arrows skip what is off', async () => {
  render(
    <>
      <Tools />
      <button type="button">after</button>
    </>,
  );
  const user = userEvent.setup();
  const focused = () => document.activeElement?.textContent || document.activeElement?.getAttribute('aria-label');
  await user.tab();
  expect(focused()).toBe('create');
  await user.keyboard('{ArrowDown}');
  expect(focused()).toBe('history');
  await user.keyboard('{ArrowDown}{Enter}');
  expect(screen.getByRole('button', { pressed: true }).getAttribute('aria-label')).toBe('info');
  await user.tab();
  expect(focused()).toBe('after');
});

it('lets go of the end of a growing text as soon as somebody scrolls back, however slowly', () => {
  render(<Log />);
  const log = screen.getByRole('log');
  Object.defineProperties(log, { scrollHeight: { value: 500 }, clientHeight: { value: 100 } });
  const scrollTo = (top: number) => {
    log.scrollTop = top;
    fireEvent.scroll(log);
    return log.textContent;
  };
  expect([400, 397, 200, 399].map(scrollTo)).toEqual(['followed', 'read', 'read', 'followed']);
});

it('draws a workspace at once when its code is there, and asks again after a failure', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const load = vi.fn<() => Promise<() => string>>().mockRejectedValueOnce(new Error('offline'));
  load.mockResolvedValue(() => 'the editor');
  const Workspace = lazyWorkspace(load, 'loading');
  const screenOf = (scopeKey: string) => (
    <WorkspaceBoundary scopeKey={scopeKey}>
      <Workspace />
    </WorkspaceBoundary>
  );
  const { unmount } = render(screenOf('one'));
  fireEvent.click(await screen.findByRole('button', { name: 'Open it again' }));
  await screen.findByText('the editor');
  unmount();

  render(screenOf('two'));
  expect(screen.getByText('the editor')).toBeTruthy();
  expect(load).toHaveBeenCalledTimes(2);
});
