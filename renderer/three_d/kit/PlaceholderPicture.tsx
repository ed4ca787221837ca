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
      <ellipse cx="58" cy="88" rx="22" ry="3.5" opacity="0.3" />
      <g fill="none" stroke={clay} strokeLinecap="round" strokeLinejoin="round">
        <path strokeWidth="5.5" d="M50 26v6" />
        <path strokeWidth="4.8" d="M41 35 34 49M59 35l7 14" />
        <path strokeWidth="4" d="m33.5 50-5 11M66.5 50l5 11" />
        <path strokeWidth="7.5" d="m46 60-1.2 12M54 60l1.2 12" />
        <path strokeWidth="5.5" d="m44.6 74-.4 11M55.4 74l.4 11" />
        <path strokeWidth="4" d="m44 86.500-2 1M56 86.500l2 1" />
      </g>
      <path
        fill={clay}
        d="M40 33q10-3.500 20 0 1.500 8-2.500 16-.8 5 1 11.500-8.500 3.500-17 0 1.800-6.500 1-11.500-4-8-2.500-16Z"
      />
      <ellipse fill={clay} cx="50" cy="18.500" rx="6.500" ry="8" />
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
      <g fill="none" stroke="var(--color-surface)" strokeWidth="1.500" opacity="0.5">
        <path d="m23 44.500 27 13 27-13M23 54.500l27 13 27-13M50 47v33M36.500 27.500l27 13" />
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
