// What an e-mail address and a new password have to be. The rules have no texts: each screen says it in its own way.
import { z } from 'zod';

export const emailSchema = z.string().trim().pipe(z.email());

const CHARACTER_CLASSES = [/[a-zA-Z]/, /[0-9]/, /[!@#$%^&*()_+\-=[\]{};':"\\|,.<>/?]/];

export const passwordSchema = z
  .string()
  .min(8)
  .max(20)
  .refine((password) => CHARACTER_CLASSES.filter((characters) => characters.test(password)).length >= 2);
