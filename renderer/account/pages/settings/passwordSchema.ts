import { z } from 'zod';

const CHARACTER_CLASSES = [/[a-z]/i, /[0-9]/, /[!@#$%^&*()_+\-=[\]{};':"\\|,.<>/?]/];

/** Passwords that people choose; the service has the same rule. */
export const passwordSchema = z
  .string()
  .min(8)
  .max(20)
  .refine((password) => CHARACTER_CLASSES.filter((kind) => kind.test(password)).length >= 2);
