// @vitest-environment node
import { expect, it } from 'vitest';
import { emailSchema, passwordSchema } from './credentialRules';

// Length must be 8 to 20, with two of three classes: Latin letters, digits, listed symbols. Hangul
// adds length only: "암호는비밀이야a1" has 9 characters and two classes, while "암호는비밀이야1" has 8 but just
// the digit.
it.each([
  ['abcd1234', true],
  ['abcdefg?', true],
  ['1234567\\', true],
  ['abcdefghij0123456789', true],
  ['암호는비밀이야a1', true],
  ['abcdefgh', false],
  ['12345678', false],
  ['abcdefg 한', false],
  ['abcdefg`~', false],
  ['암호는비밀이야1', false],
  ['abc123!', false],
  ['abcdefghij01234567890', false],
])('takes "%s" as a password: %s', (password, accepted) => {
  expect(passwordSchema.safeParse(password).success).toBe(accepted);
});

it('hands on an address without the blanks around it', () => {
  expect(emailSchema.parse('  ana@example.com ')).toBe('ana@example.com');
  expect(emailSchema.safeParse('ana@example').success).toBe(false);
});
