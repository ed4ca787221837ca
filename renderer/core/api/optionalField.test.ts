// @vitest-environment node
import { expect, it } from 'vitest';
import { z } from 'zod';
import { optionalField } from './optionalField';

it('takes an absent field and null for the same, and refuses another type', () => {
  const Reply = z.object({ name: optionalField(z.string()) });
  const read = (reply: unknown): { name?: string | undefined } => Reply.parse(reply);
  expect(read({}).name).toBeUndefined();
  expect(read({ name: null }).name).toBeUndefined();
  expect(read({ name: 'Sky' }).name).toBe('Sky');
  expect(() => read({ name: 3 })).toThrow();
});
