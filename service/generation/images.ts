// Which picture answers a prompt: scenery, a figure, icons, panels or the views of a character.
import type { Account } from '../records';
import { anyFits, choosePiece, fitting, isNamed, type Piece, pieces } from './art';
import type { IconsRecipe, Palette, PictureRecipe, Size } from './pictures';
import { wordIn, wordsOf } from './words';

export interface ImageWish {
  prompt: string;
  size: Size;
  transparent: boolean;
  photo?: boolean;
  palette?: Palette | undefined;
}

const ICONS_IN_A_SET = 9;
const speaksOfASet = /\b(sets?|packs?|icons|collection|jeu d|icones|icônes)\b|세트|모음|여러/i;

/** Who a prompt may speak of, by the keyword of the pieces that show such a figure. */
const FIGURES: Record<string, string[]> = {
  monster: [
    ...['monster', 'enemy', 'boss', 'creature', 'golem'],
    ...['dragon', 'zombie', 'skeleton', 'goblin', 'orc', 'troll', 'demon', 'beast'],
  ],
  character: [
    ...['character', 'portrait', 'person', 'woman', 'man', 'girl', 'boy', 'hero', 'knight', 'warrior', 'archer'],
    ...['elf', 'wizard', 'witch', 'pirate', 'ninja', 'princess', 'pilot', 'courier', 'keeper', 'diver', 'robot'],
    ...['merchant', 'blacksmith', 'king', 'queen', 'soldier', 'explorer', 'thief', 'astronaut'],
  ],
};

/** Figures for figures, places for everything else. */
export function chooseArtwork(account: Account, wish: ImageWish): PictureRecipe {
  const words = wordsOf(wish.prompt);
  const kindOfFigure = Object.keys(FIGURES).find((kind) => FIGURES[kind]!.some((name) => wordIn(words, name)));
  const all = pieces('picture');
  const isFigure = ({ keywords }: Piece) => Object.keys(FIGURES).some((kind) => keywords.includes(kind));
  const places = all.filter((piece) => !isFigure(piece));
  const isWide = ({ width, height }: Size) => Math.sign(width - height);
  const hasItsForm = (piece: Piece) => isWide(piece) === isWide(wish.size);
  const fittingPlaces = anyFits(places, wish.prompt) ? places : places.filter(hasItsForm);
  // Nobody is to lose their head or feet: those without a background fit into any form.
  const isWhole = (piece: Piece) => piece.transparent || (!wish.transparent && hasItsForm(piece));
  const candidates = kindOfFigure
    ? all.filter((piece) => piece.keywords.includes(kindOfFigure) && isWhole(piece))
    : fittingPlaces;
  const { piece, repeats } = choosePiece(account, candidates, wish.prompt);
  const needsBackdrop = piece.transparent && !wish.transparent;
  return {
    kind: 'picture',
    file: piece.file,
    backdrop: needsBackdrop ? fitting(places, wish.prompt)[0]!.file : undefined,
    ...wish.size,
    transparent: wish.transparent,
    repeats,
    photo: wish.photo ?? false,
    palette: wish.palette,
  };
}

export function chooseTurnaround(account: Account, wish: ImageWish): PictureRecipe {
  const { piece, repeats } = choosePiece(account, pieces('turnaround'), wish.prompt);
  // On paper the colours of a reference would be those of its background.
  return { kind: 'picture', file: piece.file, whole: true, ...wish.size, transparent: wish.transparent, repeats };
}

export function chooseIcons(account: Account, kind: Piece['kind'], wish: ImageWish): IconsRecipe {
  const all = pieces(kind);
  const best = fitting(all, wish.prompt);
  const wanted = speaksOfASet.test(wish.prompt)
    ? [...best, ...all.filter((piece) => !best.includes(piece))].slice(0, ICONS_IN_A_SET)
    : oneForEachName(best, wish.prompt);
  const { piece, repeats } = choosePiece(account, wanted.length > 1 ? wanted : all, wish.prompt);
  return {
    kind: 'icons',
    files: (wanted.length > 1 ? wanted : [piece]).map(({ file }) => file),
    ...wish.size,
    transparent: wish.transparent,
    repeats,
    palette: wish.palette,
  };
}

/** "A sword and a shield" are two icons, "a red potion" is one. */
function oneForEachName(candidates: Piece[], prompt: string): Piece[] {
  const named = new Map<string, Piece>();
  for (const piece of candidates) {
    if (isNamed(piece, prompt) && !named.has(piece.keywords[0]!)) named.set(piece.keywords[0]!, piece);
  }
  return [...named.values()];
}
