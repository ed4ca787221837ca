import { type FieldErrors, type FieldValues, type UseFormProps, type UseFormReturn, useForm } from 'react-hook-form';
import type { z } from 'zod';

/** A form whose submit handler gets what the schema made of the fields; each issue stands under its field's name. */
export function useSchemaForm<Fields extends FieldValues, Values>(
  schema: z.ZodType<Values, Fields>,
  options?: Omit<UseFormProps<Fields, unknown, Values>, 'resolver'>,
): UseFormReturn<Fields, unknown, Values> {
  return useForm<Fields, unknown, Values>({
    ...options,
    resolver: (fields) => {
      const parsed = schema.safeParse(fields);
      if (parsed.success) return { values: parsed.data, errors: {} };
      const errors = parsed.error.issues.map(({ path, code, message }) => [
        String(path[0] ?? 'root'),
        { type: code, message },
      ]);
      return { values: {}, errors: Object.fromEntries(errors) as FieldErrors<Fields> };
    },
  });
}
