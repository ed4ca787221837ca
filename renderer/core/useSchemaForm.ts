import { useRef } from 'react';
import { type FieldErrors, type FieldValues, type UseFormProps, type UseFormReturn, useForm } from 'react-hook-form';
import type { z } from 'zod';

/**
 * A form whose submit handler gets what the schema made of the fields; each issue stands under its field's name. Until the
 * handler's promise has settled, nothing is submitted again: a second Enter comes before a button can be disabled.
 */
export function useSchemaForm<Fields extends FieldValues, Values>(
  schema: z.ZodType<Values, Fields>,
  options?: Omit<UseFormProps<Fields, unknown, Values>, 'resolver'>,
): UseFormReturn<Fields, unknown, Values> {
  const form = useForm<Fields, unknown, Values>({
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
  const submitting = useRef(false);
  const handleSubmit: typeof form.handleSubmit = (onValid, onInvalid) => async (event) => {
    event?.preventDefault();
    if (submitting.current) return;
    submitting.current = true;
    try {
      await form.handleSubmit(onValid, onInvalid)(event);
    } finally {
      submitting.current = false;
    }
  };
  return { ...form, handleSubmit };
}
