import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { z } from 'zod';
import { gate } from './testing/gate';
import { useSchemaForm } from './useSchemaForm';

it('hands on what the schema made of the fields, or one issue a field', async () => {
  const schema = z.object({ email: z.string().trim().min(3, 'short').regex(/@/, 'no address') });
  const { result } = renderHook(() => {
    const form = useSchemaForm(schema, { defaultValues: { email: ' a ' } });
    return { form, errors: form.formState.errors };
  });
  const submitted = vi.fn();
  await act(() => result.current.form.handleSubmit(submitted)());
  expect(submitted).not.toHaveBeenCalled();
  expect(result.current.errors.email).toMatchObject({ type: 'invalid_format', message: 'no address' });

  act(() => result.current.form.setValue('email', ' a@b '));
  await act(() => result.current.form.handleSubmit((values) => submitted(values))());
  expect(submitted).toHaveBeenCalledWith({ email: 'a@b' });
});

it('submits once, however impatient the person is', async () => {
  const { result } = renderHook(() =>
    useSchemaForm(z.object({ name: z.string() }), { defaultValues: { name: 'Ana' } }),
  );
  const sent = gate();
  const send = vi.fn(() => sent.passed);
  const submit = () => result.current.handleSubmit(send)();
  const both = [submit(), submit()];
  await vi.waitFor(() => expect(send).toHaveBeenCalled());
  sent.open();
  await act(() => Promise.all(both));
  expect(send).toHaveBeenCalledTimes(1);
  await act(submit);
  expect(send).toHaveBeenCalledTimes(2);
});
