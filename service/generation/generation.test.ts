import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import sharp from 'sharp';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type RunningService, startService } from '../createService';
import { readGlb } from '../models/glb';
import { DEMO_EMAIL, SECOND_EMAIL } from '../seed';
import { StreamReader } from '../streamReader';
import { TestClient } from '../testClient';
import { artFile } from './art';

let service: RunningService;
beforeAll(async () => {
  service = await startService();
});
afterAll(() => service.close());
beforeEach(() => service.control.reset());

interface Accepted {
  workChannelId: number;
  workChannelMessageId: number;
  asyncJobId: string;
}
interface Event {
  status: string;
  work_channel_id: number;
  work_channel_message_id?: number;
  data?: Record<string, string>;
}
interface Question {
  interactionId: string;
  questions: { questionId: string; options: { id: string }[]; customInput: { id: string } }[];
}
interface History {
  items: { id: number; status: string; content: Record<string, unknown> }[];
  nextCursor: number | null;
  hasNext: boolean;
}

/** Somebody who has signed in and follows the progress stream. */
class Member extends TestClient {
  stream!: StreamReader<Event>;

  static async join(email = DEMO_EMAIL): Promise<Member> {
    const member = new Member(service.url);
    await member.signIn(email);
    member.stream = await StreamReader.open<Event>(member, '/plugins/sse/stream');
    return member;
  }

  get statuses(): string[] {
    return this.stream.events.map(({ status }) => status);
  }

  /** Sends a request that generates, and answers what its last event tells. */
  async generate(path: string, body: FormData | object) {
    const accepted = await this.json<Accepted>('POST', path, body);
    const { data, status } = await this.stream.next(
      (event) => event.status !== 'streaming' && event.work_channel_message_id === accepted.workChannelMessageId,
    );
    const { result, apng, error } = data ?? {};
    return { ...accepted, status, result, apng, error };
  }

  history(channel: number, query = ''): Promise<History> {
    return this.json('GET', `/ai-workspace/work-channels/${channel}/history${query}`);
  }
}

function form(fields: Record<string, string | File>): FormData {
  const filled = new FormData();
  for (const [name, value] of Object.entries(fields)) filled.append(name, value);
  return filled;
}

const picture = (file: string, name = file.slice(file.lastIndexOf('/') + 1)) =>
  new File([readFileSync(artFile(file))], name, { type: 'image/png' });

const artwork = (prompt: string, more: Record<string, string | File> = {}) =>
  form({ projectId: '105', prompt, aspectRatio: '1024x1024', imageType: 'illustration', ...more });

async function read(address: string | undefined): Promise<Buffer> {
  const reply = await fetch(address!);
  expect(reply.status).toBe(200);
  expect(reply.headers.get('access-control-allow-origin')).toBe('*');
  return Buffer.from(await reply.arrayBuffer());
}

const balance = async (member: TestClient) =>
  (await member.json<{ totalBalance: number }>('GET', '/credits/balance')).totalBalance;

describe('an artwork', () => {
  it('goes from the form to the file, both histories and the balance', async () => {
    await service.control.planGeneration({ workChannelId: 5, messageId: 40 });
    const mina = await Member.join();
    const sent = artwork('An island in the sky', { aspectRatio: '2048x1152' });
    const { result, ...accepted } = await mina.generate('/plugins/art-generator', sent);
    expect(accepted).toMatchObject({ workChannelId: 5, workChannelMessageId: 40 });
    expect(mina.statuses).toEqual(['streaming', 'streaming', 'streaming', 'completed']);
    expect(await sharp(await read(result)).metadata()).toMatchObject({ format: 'png', width: 1024, height: 576 });

    const entry = {
      id: 40,
      role: 'assistant',
      status: 'completed',
      content: { prompt: 'An island in the sky', result },
    };
    expect(await mina.history(5)).toMatchObject({ items: [{ ...entry, work_channel_message_id: 40 }] });
    const ofProject = '/ai-workspace/projects/105/history?category=';
    expect(await mina.json('GET', `${ofProject}IMAGE_GENERATION`)).toMatchObject({
      items: [{ ...entry, pluginKey: 'ART_GENERATOR', categoryCode: 'IMAGE_GENERATION', workChannelId: 5 }],
    });
    expect(await mina.json('GET', `${ofProject}SOUND_GENERATION`)).toMatchObject({ items: [] });
    expect(await balance(mina)).toBe(12_470);

    // The next one works in the same channel, whether it names it or not.
    expect(await mina.generate('/plugins/art-generator', artwork('A castle'))).toMatchObject({ workChannelId: 5 });
    const named = artwork('A castle', { workChannelId: '5' });
    expect(await mina.generate('/plugins/art-generator', named)).toMatchObject({ workChannelId: 5 });
  });

  it('fits the prompt in three languages, and is another one each time', async () => {
    const mina = await Member.join();
    const results = [];
    for (const prompt of [
      'A village in the snow',
      '눈 덮인 마을',
      'Un village sous la neige',
      'A village in the snow',
    ]) {
      const { result } = await mina.generate('/plugins/art-generator', artwork(prompt));
      expect(result).toMatch(/snow-village\.png$/);
      results.push((await read(result)).toString('base64'));
    }
    expect(new Set(results).size).toBe(4);
  });

  it('shows somebody or a place, whichever was asked for, and no enlarged icons', async () => {
    const mina = await Member.join();
    for (const [prompt, background, name] of [
      ['A knight with a blue cape, full body', 'true', /-figure\.png$/],
      ['Character portrait of an elf archer', '', /lantern-keeper-portrait\.png$/],
      ['A red potion', '', /alchemist-workshop\.png$/],
      ['A castle on a cliff', 'true', /castle-on-the-cliff\.png$/],
      ['A forest without characters', '', /forest/],
    ] as const) {
      const { result } = await mina.generate(
        '/plugins/art-generator',
        artwork(prompt, background ? { background } : {}),
      );
      expect(result).toMatch(name);
      expect((await sharp(await read(result)).stats()).isOpaque).toBe(background === '');
    }
  });

  it('shows all of somebody in a wide picture, and is no thumbnail', async () => {
    const mina = await Member.join();
    for (const [prompt, name] of [
      ['The heroine, a courier with a pilot hat', /sky-courier-figure\.png$/],
      ['A castle on a cliff', /castle-on-the-cliff\.png$/],
    ] as const) {
      const { result } = await mina.generate('/plugins/art-generator', artwork(prompt, { aspectRatio: '2048x1152' }));
      expect(result).toMatch(name);
      expect((await sharp(await read(result)).metadata()).width).toBeGreaterThanOrEqual(1024);
    }
  });

  it('is transparent on request and takes over the colours of a reference', async () => {
    const mina = await Member.join();
    const golem = await mina.generate(
      '/plugins/art-generator',
      artwork('A crystal golem', { background: 'true', imageType: 'photo' }),
    );
    expect((await sharp(await read(golem.result)).stats()).isOpaque).toBe(false);

    const red = new File(
      [
        await sharp({ create: { width: 9, height: 9, channels: 3, background: '#c01010' } })
          .png()
          .toBuffer(),
      ],
      'red.png',
    );
    const { workChannelId, result } = await mina.generate(
      '/plugins/art-generator',
      artwork('A frozen sea', { referenceImageFiles: red }),
    );
    const { channels } = await sharp(await read(result)).stats();
    expect(channels[0]!.mean).toBeGreaterThan(channels[2]!.mean * 1.5);
    const [latest] = (await mina.history(workChannelId)).items;
    const [reference] = latest!.content.reference_images as string[];
    expect(await read(reference)).toEqual(Buffer.from(await red.arrayBuffer()));
  });
});

it('draws icons, panels and turnarounds', async () => {
  const mina = await Member.join();
  for (const [slug, prompt, name] of [
    ['ingame-icon', 'A red potion', 'item-red-potion.png'],
    ['skill-icon', 'Frost', 'skill-ice.png'],
    ['game-icon', 'An airship', 'app-brass-airship.png'],
    ['ui', 'Stone menu', 'panels-stone.png'],
    ['character-turnaround', 'A diver', 'lantern-keeper.png'],
  ]) {
    const fields = { projectId: '105', prompt: prompt!, aspectRatio: '1536x1024', answers: '{"style":"Dark"}' };
    const { result } = await mina.generate(`/plugins/curation-generator/${slug}`, form(fields));
    expect(result).toMatch(new RegExp(`/${name}$`));
    const { width, height } = await sharp(await read(result)).metadata();
    expect(width / height).toBeCloseTo(1.5, 1);
  }
});

it('draws the views of whoever is to be redrawn', async () => {
  const mina = await Member.join();
  const heroine = await mina.generate('/plugins/art-generator', artwork('A courier in a dark crystal cave'));
  const referenceImageFiles = new File([Uint8Array.from(await read(heroine.result))], 'a.png', { type: 'image/png' });
  for (const intent of ['reproduce', 'edit']) {
    const fields = { projectId: '105', prompt: 'From all sides', aspectRatio: '1536x1024', referenceImageFiles };
    const answers = JSON.stringify({ intent });
    const { result } = await mina.generate(
      '/plugins/curation-generator/character-turnaround',
      form({ ...fields, answers }),
    );
    expect(result).toMatch(/\/sky-courier\.png$/);
    // In her own colours, on light paper.
    expect((await sharp(await read(result)).stats()).channels[0]!.mean).toBeGreaterThan(180);
  }
});

it('draws the views of somebody unknown after their picture, on nothing where that is wanted', async () => {
  const mina = await Member.join();
  const red = { create: { width: 40, height: 90, channels: 3, background: '#c01010' } } as const;
  const drawing = sharp({ create: { width: 100, height: 120, channels: 3, background: '#ffffff' } });
  const bytes = await drawing
    .composite([{ input: await sharp(red).png().toBuffer() }])
    .png()
    .toBuffer();
  const referenceImageFiles = new File([Uint8Array.from(bytes)], 'own.png', { type: 'image/png' });
  const fields = { projectId: '105', prompt: 'From all sides', aspectRatio: '2048x1152', background: 'true' };
  const path = '/plugins/curation-generator/character-turnaround';
  const answers = JSON.stringify({ intent: 'reproduce' });
  const { result } = await mina.generate(path, form({ ...fields, answers, referenceImageFiles }));
  const { data, info } = await sharp(await read(result))
    .raw()
    .toBuffer({ resolveWithObject: true });
  const alphas = Array.from({ length: 7 }, (_, at) => data[(288 * info.width + Math.round((at * 1023) / 6)) * 4 + 3]);
  expect(alphas).toEqual([0, 255, 0, 255, 0, 255, 0]);
  const { result: known } = await mina.generate(path, form({ ...fields, answers: '{}' }));
  expect((await sharp(await read(known)).stats()).isOpaque).toBe(false);
});

it('paints all of a picture anew, also in another form', async () => {
  const mina = await Member.join();
  const top = await sharp({ create: { width: 90, height: 80, channels: 3, background: '#c01010' } })
    .png()
    .toBuffer();
  const flag = sharp({ create: { width: 90, height: 160, channels: 3, background: '#1010c0' } });
  const bytes = await flag
    .composite([{ input: top, left: 0, top: 0 }])
    .png()
    .toBuffer();
  const referenceImageFiles = new File([Uint8Array.from(bytes)], 'flag.png', { type: 'image/png' });
  const answers = JSON.stringify({ intent: 'reproduce' });
  const fields = { projectId: '105', prompt: 'A flag', aspectRatio: '2048x1152', answers, referenceImageFiles };
  const { result } = await mina.generate('/plugins/curation-generator/skill-icon', form(fields));
  const { data, info } = await sharp(await read(result))
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  expect([info.width, info.height]).toEqual([1024, 576]);
  const at = (y: number) => data.subarray((y * 1024 + 512) * 3).subarray(0, 3);
  expect([at(20)[0]! > at(20)[2]! * 4, at(555)[2]! > at(555)[0]! * 4]).toEqual([true, true]);
});

describe('sounds', () => {
  const path = (kind: string) => `/plugins/curation-generator/sound/${kind}`;
  /** Of MP3 with 128 kbit/s, Ogg Vorbis and WAV. */
  const secondsOf = (sound: Buffer) => {
    if (sound[0] === 0xff) return sound.length / 16_000;
    const lastPage = sound.lastIndexOf('OggS');
    if (lastPage > 0) return Number(sound.readBigInt64LE(lastPage + 6)) / 44_100;
    return sound.readUInt32LE(40) / sound.readUInt32LE(28);
  };

  it('last as long as they should and cost what the catalogue says', async () => {
    const mina = await Member.join();
    const cases: [kind: string, fields: Record<string, string>, price: number, seconds: [number, number]][] = [
      ['bgm', { prompt: 'A battle', duration: '30', answers: '{"mood":"Epic","tempo":115}' }, 50, [30, 30.1]],
      ['bgm', { prompt: 'A battle', duration: '190' }, 240, [190, 190.2]],
      ['sfx', { prompt: 'A door opens' }, 20, [1, 4]],
      ['voice', { prompt: 'Hello there, traveller.', voice: 'calm_male', language: 'auto', speed: '1.0' }, 10, [1, 4]],
      [
        'voice',
        { prompt: '[whispers] Quxhw 42?\n漢字 ラーメン, l’été', voice: 'deep_male', language: 'auto', speed: '0.8' },
        10,
        [4, 12],
      ],
      [
        'voice',
        { prompt: '등불이 꺼졌어요. '.repeat(25), voice: 'young_female', language: 'ko', speed: '1.2' },
        40,
        [25, 60],
      ],
    ];
    for (const [kind, fields, price, [shortest, longest]] of cases) {
      const before = await balance(mina);
      const { result } = await mina.generate(path(kind), form({ projectId: '105', ...fields }));
      expect(before - (await balance(mina))).toBe(price);
      const seconds = secondsOf(await read(result));
      expect(seconds).toBeGreaterThanOrEqual(shortest);
      expect(seconds).toBeLessThanOrEqual(longest);
    }
  });

  it('are what was asked for, in three languages, and something usual else', async () => {
    const mina = await Member.join();
    const nameOf = async (kind: string, fields: Record<string, string>) => {
      const { result } = await mina.generate(path(kind), form({ projectId: '105', ...fields }));
      return /([a-z-]+)(?:-\d\.ogg|\.mp3)$/.exec(result ?? '')?.[1];
    };
    for (const [prompt, effect] of [
      ['Rain on a window', 'water'],
      ['A castle gate opens', 'door'],
      ['Level up!', 'power-up'],
      ['발소리', 'footsteps'],
      ['Une porte qui grince', 'door'],
      ['Something new', 'click'],
    ] as const) {
      expect([prompt, await nameOf('sfx', { prompt })]).toEqual([prompt, effect]);
    }
    for (const [prompt, answers, mood] of [
      ['A knight at home', '{}', 'calm'],
      ['긴장되는', '{}', 'tense'],
      ['8-bit', '{}', 'retro'],
      ['A calm village', '{"genre":"Horror","mood":"Épique"}', 'epic'],
    ] as const) {
      expect([prompt, await nameOf('bgm', { prompt, answers, duration: '30' })]).toEqual([prompt, mood]);
    }
  });

  it('come as a program that no prompt can break out of', async () => {
    const mina = await Member.join();
    const prompt = 'A calm tune\u2028throw 1 // */\nthrow 2';
    const { result } = await mina.generate(path('code'), form({ projectId: '105', prompt }));
    const other = await mina.generate(path('code'), form({ projectId: '105', prompt }));
    expect(other.result).not.toBe(result);
    const playSound: unknown = new Function('Tone', `${result}\nreturn playSound;`)({});
    expect(playSound).toBeTypeOf('function');
  });

  it('give the credits back when a script says nothing', async () => {
    const mina = await Member.join();
    const fields = { projectId: '105', prompt: '…', voice: 'calm_male', language: 'auto', speed: '1.0' };
    expect(await mina.generate(path('voice'), form(fields))).toMatchObject({ status: 'failed' });
    expect(await balance(mina)).toBe(12_480);
  });
});

it('asks what the prompt leaves open, in the language of the request', async () => {
  const mina = await Member.join();
  const ask = (slug: string, body: object) =>
    mina.json('POST', `/plugins/curation-generator/${slug}/analyze`, body, { 'accept-language': 'ko-KR' });
  expect(await ask('skill-icon', { user_prompt: '얼음 마법', has_reference: true })).toEqual({
    curationType: 'skill-icon',
    detectedIntent: null,
    fields: { element: '얼음' },
    options: { intent: ['reproduce', 'edit', 'style_ref'], skillType: ['공격', '방패', '회복'] },
  });
  expect(await ask('ingame-icon', { user_prompt: 'A sword', has_reference: false })).toMatchObject({ options: {} });
  expect(await ask('sound/bgm', { user_prompt: 'Music' })).toMatchObject({
    questions: { mood: '어떤 분위기의 음악인가요?' },
    options: { mood: expect.arrayContaining(['잔잔한']) },
  });
});

describe('a sprite sheet', () => {
  const path = '/plugins/curation-generator/sprite-sheet/generate';
  const start = (more: Record<string, string | File> = {}) =>
    form({
      action: 'start',
      requestId: 'r',
      projectId: '105',
      prompt: 'A hero',
      transparentBackground: 'false',
      ...more,
    });
  const isQuestion = ({ data }: Event) => data?.type === 'curation_request';

  it('asks in two rounds and follows the answers', async () => {
    const mina = await Member.join();
    const figure = picture('icons/item-mushroom.png');
    const ids = await mina.json<Accepted>('POST', path, start({ referenceImageFile: figure }));
    const followUp = (question: Question, answers: object[]) => ({
      action: 'continue',
      requestId: 'r2',
      workChannelId: ids.workChannelId,
      workChannelMessageId: ids.workChannelMessageId,
      interactionId: question.interactionId,
      input: { type: 'curation_answers', answers },
    });
    const first = (await mina.stream.next(isQuestion)).data as unknown as Question;
    const jump = followUp(first, [{ questionId: 'motion', selectedOptionId: 'jump' }]);
    expect((await mina.request('POST', path, followUp(first, []))).status).toBe(400);
    expect((await mina.request('POST', path, jump)).status).toBe(200);
    expect((await mina.request('POST', path, jump)).status).toBe(409);

    const second = (await mina.stream.next(isQuestion)).data as unknown as Question;
    const answers = second.questions.map(({ questionId, customInput }) => ({
      questionId,
      customInputId: customInput.id,
      text: questionId === 'backgroundColor' ? '#12AB34' : 'as it comes',
    }));
    expect((await mina.request('POST', path, followUp(second, answers))).status).toBe(200);
    const { data } = await mina.stream.next(({ status }) => status === 'completed');

    const sheet = sharp(await read(data!.result));
    const { width, height } = await sheet.metadata();
    expect(width / height).toBe(10); // the frames of a jump
    expect([...(await sheet.extract({ left: 0, top: 0, width: 1, height: 1 }).removeAlpha().raw().toBuffer())]).toEqual(
      [0x12, 0xab, 0x34],
    );
    expect((await read(data!.apng)).includes('acTL')).toBe(true);
  });

  it('stops and costs nothing when the questions are not answered', async () => {
    const mina = await Member.join();
    const { workChannelId, workChannelMessageId } = await mina.json<Accepted>('POST', path, start());
    const { interactionId } = (await mina.stream.next(isQuestion)).data!;
    const cancel = { action: 'cancel', requestId: 'r3', workChannelId, workChannelMessageId, interactionId };
    expect(await mina.json('POST', path, cancel)).toMatchObject({ status: 'cancelled' });
    await mina.stream.next(({ status }) => status === 'cancelled');
    expect(await balance(mina)).toBe(12_480);
  });

  it('knows the figures that were drawn here', async () => {
    const mina = await Member.join();
    const move = async (prompt: string, more: Record<string, string>) => {
      const { result } = await mina.generate('/plugins/art-generator', artwork('The courier', more));
      const referenceImageFile = new File([new Uint8Array(await read(result))], 'saved.png');
      await service.control.planGeneration({ rounds: 0 });
      return mina.generate(path, start({ prompt, transparentBackground: 'true', referenceImageFile }));
    };
    expect((await move('She walks', { background: 'true' })).apng).toMatch(/sky-courier-walk\.apng$/);
    // Also without the place behind them.
    const [alone, there] = [await move('She jumps', { background: 'true' }), await move('She jumps', {})];
    expect((await read(there.apng)).equals(await read(alone.apng))).toBe(true);
  });
});

describe('a model', () => {
  const path = '/plugins/3d-generator';
  const modelIn = async (address: string | undefined) => {
    const file = await read(address);
    const { gltf } = readGlb(file);
    const { skins = [], animations = [] } = gltf as { skins?: unknown[]; animations?: unknown[] };
    const corners = gltf.meshes.flatMap(({ primitives }) =>
      primitives.map(({ indices, attributes }) => gltf.accessors[indices ?? attributes.POSITION!]!.count),
    );
    const faces = corners.reduce((sum, count) => sum + count / 3, 0);
    return { file, faces, skins: skins.length, clips: animations.length };
  };

  it('shows who was drawn here, also after the views of them', async () => {
    const mina = await Member.join();
    const saved = async (address: string | undefined) => new File([Uint8Array.from(await read(address))], 'saved.png');
    const golem = await mina.generate('/plugins/art-generator', artwork('A golem'));
    const views = {
      projectId: '105',
      prompt: 'All sides',
      aspectRatio: '1536x1024',
      answers: '{"intent":"reproduce"}',
    };
    const turned = await mina.generate(
      '/plugins/curation-generator/character-turnaround',
      form({ ...views, referenceImageFiles: await saved(golem.result) }),
    );
    const image = await saved(turned.result);
    const model = await mina.generate(path, form({ projectId: '105', viewMode: 'single', topology: 'quad', image }));
    expect(model.result).toMatch(/crystal-golem\.glb$/);
  });

  it('is generated, remeshed, textured, rigged, animated and converted', async () => {
    const mina = await Member.join();
    const image = picture('pictures/sky-courier-figure.png', 'hero.png');
    const fields = { projectId: '105', viewMode: 'single', topology: 'quad', image };
    const first = await mina.generate(path, form(fields));
    expect(first.result).toMatch(/sky-courier\.glb$/);
    const ids = { workChannelId: first.workChannelId, projectId: 105 };
    expect(await mina.json('GET', `${path}/jobs/${first.asyncJobId}`)).toMatchObject({
      asyncJobId: first.asyncJobId,
      jobStatus: 'completed',
      workChannelMessageId: first.workChannelMessageId,
    });

    const remesh = { ...ids, input: first.result, topology: 'triangle', faceLimit: 900 };
    const fewer = await mina.generate(`${path}/remesh`, remesh);
    const texture = { ...ids, projectId: '105', workChannelId: String(ids.workChannelId), referenceType: 'single' };
    const painted = await mina.generate(
      `${path}/texture`,
      form({ ...texture, input: first.result!, pbr: 'false', image: picture('icons/skill-poison.png') }),
    );
    const rig = { ...ids, versionKey: 'biped-2', rigType: 'biped', spec: 'any', outFormat: 'glb' };
    const rigged = await mina.generate(`${path}/auto-rig`, { ...rig, sourceMessageId: painted.workChannelMessageId });
    const results = await Promise.all([first, fewer, painted, rigged].map(({ result }) => modelIn(result)));
    expect(results.map(({ skins }) => skins)).toEqual([0, 0, 0, 1]);
    expect(results[1]!.file.length).toBeLessThan(results[0]!.file.length / 4);
    expect(results[2]!.file.equals(results[0]!.file)).toBe(false);

    const presets = await mina.json<{ categories: { presets: { identifier: string }[] }[] }>(
      'GET',
      `${path}/animation-presets?sourceMessageId=${rigged.workChannelMessageId}`,
    );
    const walk = presets.categories[0]!.presets[0]!.identifier;
    const source = { ...ids, sourceMessageId: rigged.workChannelMessageId };
    const walking = await mina.generate(`${path}/animation-retarget`, {
      ...source,
      animations: [walk],
      outFormat: 'glb',
    });
    expect(walking.workChannelMessageId).toBe(rigged.workChannelMessageId);
    expect(await modelIn(walking.result)).toMatchObject({ skins: 1, clips: 1 });

    await mina.json('POST', `${path}/convert`, { ...source, format: 'usdz' });
    const { data: skeleton } = await mina.stream.next(({ status }) => status === 'completed');
    expect((await read(skeleton!.result)).toString()).toContain('def Skeleton');
    const conversion = { ...source, format: 'fbx', animationIdentifier: walk };
    await mina.json('POST', `${path}/convert`, conversion);
    const { data } = await mina.stream.next(({ status }) => status === 'completed');
    expect((await read(data!.result)).toString()).toContain('AnimationCurve');
    const paid = await balance(mina);
    expect(await mina.json('POST', `${path}/convert`, conversion)).toMatchObject({
      status: 'completed',
      cached: true,
      result: data!.result,
    });
    expect(await balance(mina)).toBe(paid);

    const { items } = await mina.history(ids.workChannelId);
    expect(items.map(({ content }) => content.mode)).toEqual(['auto_rig', 'texture', 'remesh', 'image']);
    expect(items[0]!.content.animations).toMatchObject({
      [walk]: { status: 'completed', result: walking.result, converted_results: { fbx: { result: data!.result } } },
    });
    expect(await sharp(await read(items[0]!.content.thumbnailUrl as string)).metadata()).toMatchObject({
      format: 'png',
    });
  });

  it('has about as many faces as were asked for, never more than before', async () => {
    const mina = await Member.join();
    const image = picture('pictures/sky-courier-figure.png', 'hero.png');
    const make = (topology: string) =>
      mina.generate(path, form({ projectId: '105', viewMode: 'single', topology, image }));
    expect((await modelIn((await make('lowpoly')).result)).faces).toBeLessThan(3000);
    const { workChannelId, result } = await make('quad');
    const { faces } = await modelIn(result);
    let input = result;
    const remesh = async (faceLimit: number) => {
      const wish = { workChannelId, projectId: 105, input, topology: 'quad', faceLimit };
      input = (await mina.generate(`${path}/remesh`, wish)).result;
      return (await modelIn(input)).faces;
    };
    expect(await remesh(30_000)).toBe(faces);
    const fewer = await remesh(9000);
    expect(fewer).toBeLessThanOrEqual(9000);
    expect(fewer).toBeGreaterThan(8500);
    expect(await remesh(30_000)).toBe(fewer);
  });

  it('becomes a file of every format, unless the format would lose something', async () => {
    const mina = await Member.join();
    const chest = picture('icons/item-coin-bag.png', 'treasure.png');
    const made = await mina.generate(
      path,
      form({ projectId: '105', viewMode: 'single', topology: 'quad', image: chest }),
    );
    const ids = { workChannelId: made.workChannelId, projectId: 105, sourceMessageId: made.workChannelMessageId };
    const begins: Record<string, string> = {
      gltf: '{"asset"',
      fbx: 'Kaydara FBX Binary',
      obj: 'o ',
      stl: '',
      usdz: 'PK',
      '3mf': 'PK',
    };
    for (const [format, begin] of Object.entries(begins)) {
      await mina.json('POST', `${path}/convert`, { ...ids, format });
      const { data } = await mina.stream.next(({ status }) => status !== 'streaming');
      const file = await read(data!.result);
      expect(file.toString('latin1', 0, begin.length)).toBe(begin);
      if (format === 'stl') expect(file.length).toBe(84 + 50 * file.readUInt32LE(80));
    }
    expect((await read(`${service.url}/models/character.fbx`)).toString('latin1', 0, 18)).toBe('Kaydara FBX Binary');
    const rig = { ...ids, versionKey: 'biped-2', rigType: 'biped', spec: 'any', outFormat: 'glb' };
    expect(await mina.generate(`${path}/auto-rig`, rig)).toMatchObject({
      status: 'failed',
      error: expect.stringContaining('rigged'),
    });
  });
});

it('refuses what the real service would, and takes no credits for it', async () => {
  const mina = await Member.join();
  const refusals: [status: number, path: string, body: FormData | object][] = [
    [400, '/plugins/art-generator', artwork(' ')],
    [400, '/plugins/art-generator', artwork('A castle', { aspectRatio: '16:9' })],
    [400, '/plugins/art-generator', artwork('A castle', { referenceImageFile: picture('icons/item-key.png') })],
    [400, '/plugins/art-generator', artwork('A castle', { referenceImageFiles: new File(['text'], 'a.png') })],
    [400, '/plugins/art-generator', artwork('A castle', { workChannelId: '1006' })], // a channel of another plugin
    [400, '/plugins/art-generator', artwork('A castle', { workChannelId: '1002' })], // of another project
    [404, '/plugins/art-generator', artwork('A castle', { workChannelId: '7' })],
    [
      404,
      '/plugins/3d-generator/remesh',
      { projectId: 105, input: 'http://x/y.glb', topology: 'quad', faceLimit: 900 },
    ],
  ];
  for (const [status, path, body] of refusals) {
    const reply = await mina.request('POST', path, body);
    expect([status, ((await reply.json()) as { message: string }).message]).toEqual([reply.status, expect.any(String)]);
  }
  expect(await balance(mina)).toBe(12_480);

  const second = await Member.join(SECOND_EMAIL);
  const sprite = { action: 'start', requestId: 'r', projectId: '201', prompt: 'A hero', transparentBackground: 'true' };
  const path = '/plugins/curation-generator/sprite-sheet/generate';
  await service.control.planGeneration({ rounds: 0 });
  expect((await second.request('POST', path, form(sprite))).status).toBe(200);
  const poor = await second.request('POST', path, form(sprite), { 'accept-language': 'ko-KR' });
  expect(poor.status).toBe(402);
  expect(await poor.json()).toEqual({ message: '65 크레딧이 필요하지만 55 크레딧이 남아 있습니다.' });
});

it('shows nothing of one account to another', async () => {
  const [mina, second] = [await Member.join(), await Member.join(SECOND_EMAIL)];
  const image = picture('pictures/crystal-golem-figure.png');
  const model = await mina.generate(
    '/plugins/3d-generator',
    form({ projectId: '105', viewMode: 'single', topology: 'quad', image }),
  );
  expect(second.stream.events).toEqual([]);
  for (const path of [
    `/ai-workspace/work-channels/${model.workChannelId}/history`,
    '/ai-workspace/projects/105/history',
    `/plugins/3d-generator/jobs/${model.asyncJobId}`,
  ]) {
    expect((await mina.request('GET', path)).status).toBe(200);
    expect((await second.request('GET', path)).status).toBe(404);
  }
  await second.request('DELETE', '/ai-workspace/plugins/history', { messageIds: [model.workChannelMessageId] });
  expect((await mina.history(model.workChannelId)).items).toHaveLength(1);
});

it('pages the history both ways while it grows, and forgets what is deleted', async () => {
  const message = (id: number) => ({
    id,
    workChannelId: 1002,
    role: 'assistant',
    status: 'completed',
    createdAt: new Date(id * 1000).toISOString(),
    content: { result: `http://x/${id}.png` },
  });
  await service.control.change({ accounts: [{ email: DEMO_EMAIL, messages: [1, 2, 3, 4, 5].map(message) }] });
  const mina = await Member.join();
  const idsOf = ({ items }: History) => items.map(({ id }) => id);
  const newest = await mina.history(1002, '?limit=2');
  expect([idsOf(newest), newest.hasNext]).toEqual([[5, 4], true]);
  await mina.generate('/plugins/art-generator', artwork('A castle', { projectId: '101' }));
  expect(idsOf(await mina.history(1002, `?limit=2&cursor=${newest.nextCursor}`))).toEqual([3, 2]);
  const oldest = await mina.history(1002, '?limit=4&sort_order=asc');
  expect(idsOf(oldest)).toEqual([1, 2, 3, 4]);
  expect(await mina.history(1002, `?limit=4&sort_order=asc&cursor=${oldest.nextCursor}`)).toMatchObject({
    hasNext: false,
    nextCursor: null,
  });
  await mina.request('DELETE', '/ai-workspace/plugins/history', { messageIds: [2, 3] });
  expect(idsOf(await mina.history(1002, '?limit=4&sort_order=asc'))).toEqual([1, 4, 5, expect.any(Number)]);
});

describe('steering', () => {
  const send = (member: Member) => member.json<Accepted>('POST', '/plugins/art-generator', artwork('A castle'));

  it('sends the events before the reply, with other ids, or loses the last one', async () => {
    const mina = await Member.join();
    await service.control.planGeneration({ eventsFirst: true, progressEvents: 1, workChannelId: 5, messageId: 40 });
    await send(mina);
    expect(mina.statuses).toEqual(['streaming', 'completed']);

    for (const [events, expected] of [
      [{ messageId: null }, { work_channel_id: 5 }],
      [
        { messageId: 99, workChannelId: 6 },
        { work_channel_id: 6, work_channel_message_id: 99 },
      ],
    ] as const) {
      mina.stream.events.length = 0;
      await service.control.planGeneration({ eventsFirst: true, events });
      await send(mina);
      const { work_channel_id, work_channel_message_id } = mina.stream.events.at(-1)!;
      expect({ work_channel_id, work_channel_message_id }).toEqual(expected);
    }

    mina.stream.events.length = 0;
    await service.control.planGeneration({ eventsFirst: true, messageId: 41, events: { lost: true } });
    await send(mina);
    expect(mina.stream.events.at(-1)).toMatchObject({ status: 'streaming' });
    expect((await mina.history(5)).items[0]).toMatchObject({ id: 41, status: 'completed' });
  });

  it('holds the end back, also while the stream is gone', async () => {
    const mina = await Member.join();
    await service.control.planGeneration({ hold: true });
    const { workChannelId } = await send(mina);
    while (mina.stream.events.length < 3) await wait(5);
    await service.control.dropStreams();
    expect((await mina.history(workChannelId)).items[0]).toMatchObject({ status: 'pending' });
    await service.control.release();
    while ((await mina.history(workChannelId)).items[0]!.status === 'pending') await wait(5);
    expect(mina.stream.events).toHaveLength(3);
  });

  it('fails as planned, gives the credits back, and lets a planned answer take the request', async () => {
    const mina = await Member.join();
    await service.control.planGeneration({ outcome: 'failed', content: { error: 'Too many islands.' } });
    expect(await mina.generate('/plugins/art-generator', artwork('Islands'))).toMatchObject({
      status: 'failed',
      error: 'Too many islands.',
    });
    expect(await balance(mina)).toBe(12_480);

    const before = mina.stream.events.length;
    const body = { workChannelId: 9, workChannelMessageId: 70 };
    await service.control.answer({ path: '/plugins/art-generator', body });
    expect(await send(mina)).toEqual(body);
    expect(await balance(mina)).toBe(12_480);
    expect(mina.stream.events).toHaveLength(before);
  });

  it('takes its time at the real pace', async () => {
    const mina = await Member.join();
    await service.control.setPace(0.1);
    const begun = Date.now();
    await mina.generate('/plugins/art-generator', artwork('A castle'));
    expect(Date.now() - begun).toBeGreaterThan(350);
    expect(mina.stream.events.length).toBeGreaterThan(3);
  });
});
