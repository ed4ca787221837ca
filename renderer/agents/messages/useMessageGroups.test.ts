import { renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { useMessageGroups } from './useMessageGroups';

it('leaves everybody in their group, whatever comes in above, between and below', () => {
  const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => String(from + index));
  const hook = renderHook(({ keys }) => useMessageGroups(keys.map((key) => ({ key }))), {
    initialProps: { keys: numbers(100, 130) },
  });
  const groups = () => new Map(hook.result.current.flatMap(({ key, items }) => items.map((item) => [item.key, key])));
  const before = groups();
  expect(new Set(before.values()).size).toBe(3);
  const keys = [...numbers(80, 105), 'late', ...numbers(105, 150)];
  hook.rerender({ keys });
  const after = groups();
  expect([...after.keys()]).toEqual(keys);
  for (const [key, group] of before) if (Number(key) < 105 || Number(key) > 111) expect(after.get(key)).toBe(group);
  expect(new Set(hook.result.current.map(({ key }) => key)).size).toBe(hook.result.current.length);
});
