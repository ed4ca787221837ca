import type { ComponentPropsWithRef, CSSProperties } from 'react';

interface RangeInputProps extends ComponentPropsWithRef<'input'> {
  value: number;
  min: number;
  max: number;
}

/** Where a value lies between two others, from 0 to 1. */
export const shareOf = ({ value, min, max }: Pick<RangeInputProps, 'value' | 'min' | 'max'>): number =>
  max > min ? Math.min(1, Math.max(0, (value - min) / (max - min))) : 0;

/** A slider whose track is filled up to its thumb. */
export function RangeInput({ style, ...range }: RangeInputProps) {
  return <input {...range} type="range" style={{ ...style, '--at': shareOf(range) } as CSSProperties} />;
}
