import { act, fireEvent, render, screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import { expect, it, vi } from 'vitest';
import { PresentationProvider } from '../../plugins/workspaces/presentation';
import { translateKey } from '../../text';
import { production } from '../../text/catalog/production';
import { translateConfigLabel } from './configLabels';
import { ControlGroup } from './controls/ControlRenderer';
import type { ControlSpec } from './controls/controlSpec';
import { NumericSliderField } from './controls/NumericSliderField';
import { ProductionWorkspaceShell } from './ProductionWorkspaceShell';

it('finds the text of every English label of the configurations', () => {
  const inKorean = (label: string) => translateConfigLabel((key) => translateKey(key, 'ko'), label);
  const rows = Object.entries(production.cfg);
  const labels = rows.map(([name, [english, korean]]) => [name === 'bangLength' ? 'Bang length' : english, korean]);
  expect(labels.map(([label = '']) => [label, inKorean(label)])).toEqual(labels);
  expect(translateConfigLabel((key) => key, 'production.tabInput')).toBe('production.tabInput');
  expect(inKorean('Character preset')).toBe('캐릭터 프리셋');
  expect(['Adult Full', 'Game-ready', '—'].map(inKorean)).toEqual(['Adult Full', 'Game-ready', '—']);
});

it.each([
  [{}, '150', 100],
  [{}, '-3', 0],
  [{}, ' 12.6 ', 13],
  [{ min: 10, step: 5 }, '22', 20],
  [{ min: 10, step: 5 }, '23', 25],
  [{ step: 0 }, '12.6', 12.6],
])('takes from an exact number with %j what fits: %s is %d', (range, typed, committed) => {
  const onCommit = vi.fn();
  render(
    <NumericSliderField
      value={50}
      min={0}
      max={100}
      step={1}
      decimals={0}
      {...range}
      ariaLabel=""
      onCommit={onCommit}
    />,
  );
  const box = screen.getByRole('textbox');
  act(() => box.focus());
  fireEvent.change(box, { target: { value: typed } });
  fireEvent.keyDown(box, { key: 'Enter' });
  expect(onCommit.mock.calls).toEqual([[committed, { final: true }]]);
});

it('shows an exact number again after letters, Escape or a change from outside', async () => {
  const onCommit = vi.fn();
  const field = (value: number) => (
    <NumericSliderField value={value} min={0} max={9} ariaLabel="" onCommit={onCommit} />
  );
  const { rerender } = render(field(2.5));
  const box = screen.getByRole<HTMLInputElement>('textbox');
  expect(box.value).toBe('2.50');
  await userEvent.click(box);
  await userEvent.keyboard('seven{Enter}');
  await userEvent.click(box);
  await userEvent.keyboard('7{Escape}');
  expect([onCommit.mock.calls, box.value, document.activeElement === box]).toEqual([[], '2.50', false]);
  await userEvent.click(box);
  await userEvent.keyboard('7');
  rerender(field(3.004));
  expect(box.value).toBe('3');
});

const button = (name: string | RegExp) => screen.getByRole('button', { name });
const pressed = () =>
  screen
    .getAllByRole('button')
    .filter((element) => element.ariaPressed === 'true')
    .map((element) => element.ariaLabel ?? element.textContent);

it('draws every kind of control and reports what leaves it', async () => {
  const reports = { onSliderCommit: vi.fn(), onAction: vi.fn() };
  const controls: ControlSpec[] = [
    { kind: 'slider', label: 'Blush', value: 30, unit: '%' },
    { kind: 'segmented', label: 'Style', options: ['Walk', 'Idle'] },
    { kind: 'select', label: 'Finish', options: ['Sheen', 'Shadow'] },
    { kind: 'chips', label: 'Fabric', options: ['Wool', 'Silk'] },
    { kind: 'swatches', label: 'Tint', colors: ['red', 'blue'] },
    { kind: 'materials', label: 'Material', options: ['Gold', 'Iron'] },
    { kind: 'texturelist', items: [{ name: 'cloth.png', meta: '2K' }] },
    { kind: 'presets', label: 'Looks', options: ['Pirate'] },
    { kind: 'number', label: 'Height', unit: 'cm' },
    { kind: 'toggle', label: 'Fog' },
    { kind: 'action', label: 'Load hair module', creditCost: 5 },
    { kind: 'upload', label: 'Texture pattern' },
    { kind: 'hint', text: 'Bang length' },
    { kind: 'readiness', items: [{ label: 'Bake required', state: 'warn' }] },
    { kind: 'availability', state: 'verify' },
    { kind: 'hologram', label: 'Nothing' } as unknown as ControlSpec,
  ];
  const { rerender } = render(<ControlGroup group={{ title: 'Makeup', controls }} {...reports} />);
  expect(screen.getByRole('heading', { name: 'Makeup' })).toBeDefined();
  for (const text of ['cloth.png', '2K', 'Pirate', 'cm', 'Upload texture pattern', 'Bangs length', 'Bake required']) {
    expect(screen.getByText(text)).toBeDefined();
  }
  expect(['Action', 'Requires verification'].map((text) => screen.getByText(text).dataset.ui)).toEqual([
    'badge',
    'badge',
  ]);
  expect(screen.queryByText('Nothing')).toBeNull();

  expect(pressed()).toEqual(['Walk', 'Wool', 'red', 'Gold']);
  for (const name of ['Idle', 'Wool', 'blue', 'Iron']) await userEvent.click(button(name));
  expect(pressed()).toEqual(['Idle', 'blue', 'Iron']);
  await userEvent.click(screen.getByRole('switch', { name: 'Fog' }));
  expect(screen.getByRole<HTMLInputElement>('switch').checked).toBe(true);
  await userEvent.click(button(/5.*Load hair module$/));
  expect(reports.onAction.mock.calls).toEqual([['Load hair module']]);

  const track = screen.getByRole('slider', { name: 'Blush' });
  fireEvent.change(track, { target: { value: '40' } });
  fireEvent.pointerUp(track);
  fireEvent.keyUp(track, { key: 'ArrowLeft' });
  const exact = screen.getByRole<HTMLInputElement>('textbox', { name: 'Blush value' });
  expect(exact.value).toBe('40');
  fireEvent.focus(exact);
  fireEvent.change(exact, { target: { value: '45' } });
  fireEvent.blur(exact);
  expect(reports.onSliderCommit.mock.calls).toEqual([
    ['Blush', 40],
    ['Blush', 40, { final: true }],
    ['Blush', 45, { final: true }],
  ]);

  rerender(<ControlGroup hideTitle group={{ title: 'Makeup', controls }} />);
  expect(screen.queryByRole('heading')).toBeNull();
  expect(screen.queryByRole('button', { name: /Load hair module/ })).toBeNull();
  expect(screen.getByText('Load hair module')).toBeDefined();
});

it('picks a colour where the wheel is pressed', () => {
  render(<ControlGroup group={{ controls: [{ kind: 'colorwheel', label: 'Skin tone' }] }} />);
  const wheel = button('Pick color');
  wheel.getBoundingClientRect = () => new DOMRect(10, 10, 84, 84);
  const press = (clientX: number, clientY: number) => {
    fireEvent.click(wheel, { clientX, clientY, detail: 1 });
    return screen.getAllByRole('slider').map((slider) => slider.getAttribute('aria-valuetext'));
  };
  expect(press(52, 10)).toEqual(['0°', '100%', '55%']);
  expect(press(94, 52)).toEqual(['90°', '100%', '55%']);
  expect(press(31, 52)).toEqual(['270°', '50%', '55%']);
  expect(press(52, 52)[1]).toBe('0%');
  fireEvent.change(screen.getByRole('slider', { name: 'Hue' }), { target: { value: '200' } });
  expect(screen.getByText('200°')).toBeDefined();
});

it('leaves its own bar out where a project’s screen hosts the workspace', () => {
  const shell = (
    <ProductionWorkspaceShell workspaceBar="Bar" notice="Notice" left="Left" viewport="View" right="Right" />
  );
  const { container, rerender } = render(shell);
  expect(container.textContent).toBe('BarNoticeLeftViewRight');
  rerender(<PresentationProvider>{shell}</PresentationProvider>);
  expect(container.textContent).toBe('NoticeLeftViewRight');
});
