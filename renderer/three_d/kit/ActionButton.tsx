import type { ComponentProps } from 'react';
import { Button, classNames } from '../../ui';

/** A button as wide as its panel. Long names break; a price stays whole. */
export const ActionButton = ({ className, ...rest }: ComponentProps<typeof Button>) => (
  <Button
    className={classNames(
      'h-auto min-h-control w-full py-1.5 leading-tight text-balance whitespace-normal *:flex-none',
      className,
    )}
    {...rest}
  />
);
