// What Mina has generated in her projects so far: for people who try the application, so that a project which they bring
// in from the service has a history.
import type { ChannelMessage } from '../records';
import { DEMO_EMAIL } from '../seed';
import type { ServiceState } from '../state';
import { pieces } from './art';
import type { Content } from './generations';
import type { ModelLook } from './models';
import type { Recipe, ResultFiles } from './resultFiles';

const DAY = 24 * 60 * 60 * 1000;
const FIRST_ID = 2001;

export function addPastWork(state: ServiceState, files: ResultFiles): void {
  const picture = (name: string, width: number, height: number): Content => {
    const recipe: Recipe = { kind: 'picture', file: `pictures/${name}.jpg`, width, height, repeats: 0 };
    return { result: files.add(`${name}.png`, recipe), inspector_tags: [{ aspect_ratio: `${width}x${height}` }] };
  };
  const turnaround = (name: string): Content => {
    const file = `turnarounds/${name}.jpg`;
    const recipe: Recipe = { kind: 'picture', file, whole: true, width: 2048, height: 1152, repeats: 0 };
    return { result: files.add(`${name}.png`, recipe), inspector_tags: [{ aspect_ratio: '2048x1152' }] };
  };
  const sprite = (name: string): Content => {
    const { milliseconds } = pieces('sprite').find(({ file }) => file === `sprites/${name}.apng`)!;
    const drawn = { kind: 'sprite', sheet: `sprites/${name}-sheet.png`, milliseconds, speed: 1 } as const;
    const sheet = files.add(`${name}-sheet.png`, { ...drawn, as: 'sheet' });
    return { result: sheet, result_sheet: sheet, apng: files.add(`${name}.apng`, { ...drawn, as: 'animation' }) };
  };
  const icon = (name: string): Content => {
    const size = { width: 1024, height: 1024 };
    const recipe: Recipe = { kind: 'icons', files: [`icons/${name}.png`], transparent: true, repeats: 0, ...size };
    return { result: files.add(`${name}.png`, recipe) };
  };
  const model = (name: string): Content => {
    const look: ModelLook = { model: name, variant: 'textured' };
    return {
      mode: 'image',
      topology: 'quad',
      asset_state: 'static',
      result: files.add(`${name}.glb`, { kind: 'model', look, format: 'glb' }),
      result_format: 'glb',
      thumbnailUrl: files.add(`${name}.png`, { kind: 'portrait', look }),
    };
  };
  const music = (mood: string): Content => ({
    result: files.add(`${mood}.mp3`, { kind: 'music', file: `sounds/${mood}.mp3`, seconds: 60, first: 0 }),
  });
  const effect = (name: string): Content => ({
    result: files.add(`${name}.ogg`, { kind: 'effect', file: `sounds/${name}-1.ogg` }),
  });

  /** Oldest first. */
  const work: [daysAgo: number, workChannelId: number, prompt: string, content: Content][] = [
    [61, 1002, 'Airships above the clouds in the morning', picture('airships-over-morning-clouds', 2048, 1152)],
    [60, 1002, 'A floating island with a lighthouse at dusk', picture('lighthouse-isle-at-dusk', 2048, 2048)],
    [52, 1004, 'Captain Iro, courier of the high islands', turnaround('sky-courier')],
    [49, 1005, 'Iro walks', sprite('sky-courier-walk')],
    [44, 1003, '', model('brass-airship')],
    [43, 1003, '', model('lighthouse-isle')],
    [31, 1006, 'Above the clouds, quiet and wide', music('calm')],
    [30, 1007, 'The engine of the airship', effect('engine')],
    [30, 1007, 'Wind around the gondola', effect('wind')],
    [19, 1008, 'A slime that jumps', sprite('slime-jump')],
    [18, 1008, 'A golem that smashes the ground', sprite('crystal-golem-attack')],
    [9, 1009, 'Fireball', icon('skill-fire')],
    [9, 1009, 'A wall of ice', icon('skill-ice')],
    [2, 1002, 'Captain Iro and the airship', picture('sky-courier-and-airship', 1152, 2048)],
  ];
  state.account(DEMO_EMAIL)!.messages = work.map(
    ([daysAgo, workChannelId, prompt, content], index): ChannelMessage => ({
      id: FIRST_ID + index,
      workChannelId,
      role: 'assistant',
      status: 'completed',
      createdAt: new Date(Date.now() - daysAgo * DAY + index * 60_000).toISOString(),
      content: { prompt, ...content },
    }),
  );
}
