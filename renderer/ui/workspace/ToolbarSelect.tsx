import type { ComponentProps } from 'react';
import { classNames } from '../classNames';
import { SelectBox } from '../SelectBox';

type SelectValue = string | number;

const QUIET =
  'h-control-sm w-auto gap-1.5 border-transparent bg-transparent px-2 text-label font-semibold text-muted ' +
  'hover:border-transparent hover:bg-ink/6 hover:text-ink max-md:min-h-control-sm';

/** A select beside other tools: it has no box until it is pointed at. */
export function ToolbarSelect<V extends SelectValue>({ className, ...select }: ComponentProps<typeof SelectBox<V>>) {
  return <SelectBox {...select} className={classNames(QUIET, className)} />;
}
