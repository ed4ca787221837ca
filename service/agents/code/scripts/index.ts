// The scripts that the code agent can write: one record for each, with what it says of it.
import { airship } from './airship';
import { bullet } from './bullet';
import { camera } from './camera';
import { coin } from './coin';
import { countdown } from './countdown';
import { door } from './door';
import { enemy } from './enemy';
import { harbour } from './harbour';
import { health } from './health';
import { platform } from './platform';
import { player } from './player';
import type { ScriptKind } from './scriptKind';
import { spawner } from './spawner';

export const scriptKinds: readonly ScriptKind[] = [
  player,
  enemy,
  health,
  airship,
  harbour,
  coin,
  door,
  platform,
  bullet,
  spawner,
  camera,
  countdown,
];
