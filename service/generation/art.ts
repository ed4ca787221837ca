// The finished pieces in `service/art`, and how a prompt finds one.
import { readFileSync } from 'node:fs';
import { z } from 'zod';
import { random } from '../drawing/random';
import type { Account } from '../records';
import { serviceFile } from '../serviceFile';
import { wordIn, wordsOf } from './words';

const Piece = z.object({
  /** Below `service/art`. */
  file: z.string(),
  kind: z.enum([
    'picture',
    'turnaround',
    'sprite',
    'sprite-sheet',
    'item-icon',
    'skill-icon',
    'app-icon',
    'ui-panels',
    'model',
    'music',
    'effect',
    'sound-code',
  ]),
  /** Of a picture. */
  width: z.number().default(0),
  height: z.number().default(0),
  transparent: z.boolean().default(false),
  /** How long each frame of an animation is shown. */
  milliseconds: z.array(z.number()).default([]),
  keywords: z.array(z.string()),
  /** Of a model: which one it shows, and in what state. */
  model: z.string().default(''),
  variant: z.string().default(''),
  triangles: z.number().default(0),
});
export type Piece = z.infer<typeof Piece>;

export const artFile = (file: string): string => serviceFile(`art/${file}`);

let read: Piece[] | undefined;
export function pieces(...kinds: Piece['kind'][]): Piece[] {
  read ??= z.array(Piece).parse(JSON.parse(readFileSync(artFile('manifest.json'), 'utf8')));
  return read.filter(({ kind }) => kinds.includes(kind));
}

export const findModel = (model: string, variant: string): Piece | undefined =>
  pieces('model').find((piece) => piece.model === model && piece.variant === variant);

/** What somebody's picture shows, where it was made from a piece. */
export const findShown = (file: string | undefined): Piece | undefined =>
  pieces('picture', 'turnaround', 'item-icon', 'app-icon').find((piece) => piece.file === file);

/** Words for looks: they tell similar pieces apart, but don't say what a piece shows. */
const looks = ['red', 'blue', 'violet', 'dark', 'brass', 'glowing'];

/** How well a piece fits: rare words tell more than common ones. */
function scores(candidates: Piece[], prompt: string): Map<Piece, number> {
  const words = wordsOf(prompt);
  const commonness = (keyword: string) => candidates.filter((piece) => piece.keywords.includes(keyword)).length;
  const score = ({ keywords }: Piece) => {
    const found = keywords.filter((keyword) => wordIn(words, keyword));
    const things = found.filter((keyword) => !looks.includes(keyword));
    return things.length && found.reduce((sum, keyword) => sum + 1 / commonness(keyword) ** 0.5, 0);
  };
  return new Map(candidates.map((piece) => [piece, score(piece)]));
}

export interface Choice {
  piece: Piece;
  /** How often this person has had it before. */
  repeats: number;
}

const seen = new WeakMap<Account, Map<Piece, number>>();

/** Nobody gets a piece again while others fit as well. */
export function choosePiece(account: Account, candidates: Piece[], prompt: string): Choice {
  const times = seen.get(account) ?? new Map<Piece, number>();
  seen.set(account, times);
  const [piece] = fitting(candidates, prompt).sort((one, other) => (times.get(one) ?? 0) - (times.get(other) ?? 0));
  if (!piece) throw new Error('There is nothing to choose from.');
  const repeats = times.get(piece) ?? 0;
  times.set(piece, repeats + 1);
  return { piece, repeats };
}

/** The pieces that fit about as well as the best one, best first. Without any, all of them, in an order of the prompt. */
export function fitting(candidates: Piece[], prompt: string): Piece[] {
  const scored = scores(candidates, prompt);
  const best = Math.max(...scored.values());
  const chance = random(prompt);
  const order = new Map(candidates.map((piece) => [piece, scored.get(piece)! + chance() * 0.01]));
  return candidates
    .filter((piece) => scored.get(piece)! >= best * 0.6)
    .sort((one, other) => order.get(other)! - order.get(one)!);
}

/** Whether any of the pieces has to do with the prompt. */
export const anyFits = (candidates: Piece[], prompt: string): boolean =>
  [...scores(candidates, prompt).values()].some((score) => score > 0);

/** Whether the prompt names what the piece shows. */
export const isNamed = (piece: Piece, prompt: string): boolean => wordIn(wordsOf(prompt), piece.keywords[0]!);
