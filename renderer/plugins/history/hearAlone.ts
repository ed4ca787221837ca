interface Sound {
  pause(): void;
}

let heard: Sound | null = null;

/** Two sounds at once can't be judged: the one that starts pauses the other. */
export function hearAlone(sound: Sound): void {
  if (heard !== sound) heard?.pause();
  heard = sound;
}
