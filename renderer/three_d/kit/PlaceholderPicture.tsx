import { useId } from 'react';
import type { CurationKind } from '../../projects/model/pluginDefinition';

/** Stands in for the picture of a piece of the library: a figure, a crate or a piece of land, in clay. */
export function PlaceholderPicture({ kind = 'character' }: { kind?: CurationKind }) {
  const id = useId();
  const Drawing = DRAWINGS[kind];
  return (
    <svg aria-hidden viewBox="0 0 100 100" className="production-picture">
      <defs>
        <linearGradient id={id} gradientUnits="userSpaceOnUse" x1="36" y1="10" x2="66" y2="92">
          <stop stopColor="var(--color-muted)" />
          <stop offset="1" stopColor="var(--color-line-strong)" />
        </linearGradient>
      </defs>
      <Drawing clay={`url(#${id})`} />
    </svg>
  );
}

const SHADE = 'var(--color-line-strong)';

function Figure({ clay }: { clay: string }) {
  return (
    <>
      <ellipse cx="57" cy="89" rx="20" ry="3" opacity="0.3" />
      <g fill="none" stroke={clay} strokeLinecap="round" strokeLinejoin="round">
        <path strokeWidth="4.5" d="M50 22v7" />
        <path strokeWidth="4.2" d="m41.5 32-6 14M58.5 32l6 14" />
        <path strokeWidth="3.4" d="m35 47.5-4.5 12M65 47.500l4.5 12" />
        <path strokeWidth="6.2" d="m46.2 56-1.2 13M53.8 56 55 69" />
        <path strokeWidth="4.4" d="m44.8 71.5-.6 13.500M55.2 71.500l.6 13.5" />
        <path strokeWidth="3.2" d="m44 86.8-1.8 1M56 86.800l1.8 1" />
      </g>
      <path
        fill={clay}
        d="M40.5 30q9.5-3.2 19 0 1.3 7.5-2.7 14.5-.6 5 1 11-7.8 3.6-15.6 0 1.6-6 1-11-4-7-2.7-14.500Z"
      />
      <ellipse fill={clay} cx="50" cy="15" rx="5.6" ry="7" />
    </>
  );
}

function Crate({ clay }: { clay: string }) {
  return (
    <>
      <ellipse cx="56" cy="80" rx="32" ry="6" opacity="0.3" />
      <path fill={SHADE} opacity="0.75" d="m50 47 27-13v31L50 80Z" />
      <path fill={clay} d="M23 34 50 47v33L23 65Z" />
      <path fill="var(--color-muted)" d="m50 21 27 13-27 13-27-13Z" />
      <g fill="none" stroke="var(--color-surface)" strokeWidth="1.5" opacity="0.5">
        <path d="m23 44.5 27 13 27-13M23 54.500l27 13 27-13M50 47v33M36.5 27.500l27 13" />
      </g>
    </>
  );
}

function Land({ clay }: { clay: string }) {
  return (
    <>
      <ellipse cx="54" cy="82" rx="36" ry="6" opacity="0.3" />
      <path fill={clay} d="m14 60 36 17v8L14 68Z" />
      <path fill={SHADE} opacity="0.75" d="m86 60-36 17v8l36-17Z" />
      <path fill="var(--color-muted)" d="m50 43 36 17-36 17-36-17Z" />
      <path fill={clay} d="m32 58 13-32 13 38Z" />
      <path fill={SHADE} d="m45 26 13 38 8-5Z" />
      <path fill={clay} d="m58 64 8-17 6 18Z" />
      <path fill={SHADE} d="m66 47 6 18 5-4Z" />
    </>
  );
}

const DRAWINGS = { character: Figure, prop: Crate, environment: Land } satisfies Record<CurationKind, unknown>;
