import { keepResult, type ResultPlace } from '../plugins/generation/keepResult';
import type { MediaGenerateRequest, MediaGenerateResult, MediaGeneration } from '../plugins/generation/mediaGeneration';
import type { MediaHistoryEntry, MediaHistoryOutput } from '../projects/model/mediaHistory';
import { nowIso } from '../projects/model/recordValues';

const DELAY_MS = 900;
const DURATIONS = ['0:08', '0:45', '1:30', '2:10', '3:10'];

const SAMPLE_SOUND_CODE = `async function playSound() {
  await Tone.start();
  const synth = new Tone.Synth().toDestination();
  synth.triggerAttackRelease('C5', '8n');
  setTimeout(() => synth.dispose(), 1000);
}
`;

let lastNumber = 0;

function mockId(prefix: 'run' | 'out'): string {
  lastNumber += 1;
  return `${prefix}_${Date.now().toString(36)}_${lastNumber}`;
}

/** Makes placeholders, after a short while. */
export class MockMediaGenerationService implements MediaGeneration {
  constructor(private readonly mediaHistory: ResultPlace) {}

  async generate({ context, config, inputs, referenceFiles }: MediaGenerateRequest): Promise<MediaGenerateResult> {
    await new Promise((resolve) => setTimeout(resolve, DELAY_MS));
    const outputs = mockOutputs(config.outputKind, inputs.dropdowns.ratio);
    const historyEntry: MediaHistoryEntry = {
      // No server will ever list it.
      origin: 'local',
      id: mockId('run'),
      createdAt: nowIso(),
      inputs,
      outputs,
      creditCost: config.creditCost,
    };
    const made = { kind: 'entry', entry: historyEntry, references: referenceFiles } as const;
    return { outputs, historyEntry, kept: keepResult(this.mediaHistory, context, made) };
  }
}

function mockOutputs(kind: MediaGenerateRequest['config']['outputKind'], ratio?: string): MediaHistoryOutput[] {
  const time = Date.now().toString(36);
  const output = { id: mockId('out'), kind, aspect: '1 / 1' };
  const picture = (seed: string, label: string) => ({ seed, url: mockPlaceholderImage(seed, label), isMock: true });
  switch (kind) {
    case 'audio': {
      const duration = DURATIONS[Math.floor(Math.random() * DURATIONS.length)];
      return [{ ...output, name: `track_${time}.wav`, seed: `${time}-audio`, duration }];
    }
    case 'sound_code':
      return [{ ...output, name: `sound_code_${time}.js`, seed: `${time}-code`, code: SAMPLE_SOUND_CODE }];
    case 'spritesheet':
      return [
        {
          ...output,
          ...picture(`${time}-anim`, 'Animation'),
          name: `sprite_anim_${time}.png`,
          label: 'Animation PNG',
          animated: true,
        },
        {
          ...output,
          ...picture(`${time}-sheet`, 'Sprite sheet'),
          id: mockId('out'),
          name: `sprite_${time}.png`,
          label: 'PNG',
          aspect: '3 / 4',
        },
      ];
    case 'image':
      return [
        {
          ...output,
          ...picture(`${time}-0`, 'Generated image'),
          name: `image_${time}.png`,
          aspect: cssAspect(ratio),
        },
      ];
  }
}

/** "16:9" and "1024x1536" as a style sheet writes them. */
function cssAspect(ratio = ''): string {
  const [width, height, ...more] = ratio.split(ratio.includes(':') ? ':' : 'x');
  return width && height && more.length === 0 ? `${width} / ${height}` : '1 / 1';
}

/** A little landscape, coloured by its seed. */
function mockPlaceholderImage(seed: string, label: string): string {
  const hue = [...seed].reduce((sum, character) => sum + character.charCodeAt(0), 0) % 360;
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="1024" height="1024" viewBox="0 0 1024 1024">
<defs><linearGradient id="g" x1="0" y1="0" x2="1" y2="1">
<stop offset="0" stop-color="hsl(${hue} 62% 58%)"/><stop offset="1" stop-color="hsl(${(hue + 74) % 360} 58% 28%)"/>
</linearGradient></defs>
<rect width="1024" height="1024" fill="url(#g)"/>
<circle cx="800" cy="220" r="120" fill="white" fill-opacity="0.35"/>
<path d="M0 760 Q180 620 380 740 T760 720 T1024 700 V1024 H0 Z" fill="white" fill-opacity="0.18"/>
<text x="56" y="960" font-family="sans-serif" font-size="42" font-weight="700" fill="white">${label} · MOCK</text>
</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
