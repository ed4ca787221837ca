/*
 * Joins a text input to its label, hint and error. One `field` object feeds both the frame and the
 * input's attributes, so the ids on the two sides agree.
 */
import { FieldFrame, type FieldFrameProps, fieldAttributes, fieldId } from './FieldFrame';
import { TextInput, type TextInputProps } from './TextInput';

interface InputFieldProps extends FieldFrameProps, Omit<TextInputProps, 'id'> {
  /** The input alone, without label and messages. */
  bare?: boolean;
}

export function InputField({ label, hint, error, flat, fieldClassName, id, bare = false, ...input }: InputFieldProps) {
  const field = { id: fieldId('input', { id, label }), label, hint, error, flat, fieldClassName };
  // Spread last, so the field's id and error state win over attributes of the same name in
  // `input`.
  const control = <TextInput {...input} {...fieldAttributes(field.id, field)} />;
  return bare ? control : <FieldFrame {...field}>{control}</FieldFrame>;
}
