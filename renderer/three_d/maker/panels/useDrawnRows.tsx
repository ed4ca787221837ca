import { type ReactNode, useState } from 'react';
import { InfiniteScrollTrigger } from '../../../ui';

const AT_A_TIME = 60;

/** The first of many rows, and what stands behind them: it draws more as soon as people come near. */
export function useDrawnRows<Row>(rows: readonly Row[]): { drawn: readonly Row[]; rest: ReactNode } {
  const [most, setMost] = useState(AT_A_TIME);
  const rest = rows.length > most && (
    <InfiniteScrollTrigger enabled loading={false} progress={most} onLoadMore={() => setMost(most + AT_A_TIME)} />
  );
  return { drawn: rows.slice(0, most), rest };
}
