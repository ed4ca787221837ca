import { createElement, Fragment, type ReactNode } from 'react';

/** Draws parts that never change places, such as the columns of a table: their positions are their keys. */
export function mapInOrder<T>(parts: readonly T[], draw: (part: T, index: number) => ReactNode): ReactNode[] {
  return parts.map((part, index) => createElement(Fragment, { key: index }, draw(part, index)));
}
