// The sprite-sheet plugin. It asks what the prompt leaves open while the generation already runs, in up to two rounds;
// the answers, or the wish to stop, come in with requests of their own.
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { type Motion, motions } from '../drawing/puppet';
import { afterReply, parsed, readBody, refuse, refuseRepeated, type ServiceEnv, signedIn } from '../http';
import { type Language, languageOf } from '../language';
import { listLater } from '../lateLists';
import type { Pace } from '../pace';
import type { Account } from '../records';
import type { ServiceState } from '../state';
import { choosePiece, pieces } from './art';
import { ids, type Picture, prompt, readForm } from './forms';
import { type Content, GenerationEnded, type Generations, type HistoryEntry } from './generations';
import type { ResultFiles } from './resultFiles';
import { wordIn, wordsOf } from './words';

const PATH = '/plugins/curation-generator/sprite-sheet/generate';
const MINUTES_TO_ANSWER = 10;

const Start = z.strictObject({
  ...ids,
  action: z.literal('start'),
  requestId: z.string().min(1),
  prompt,
  transparentBackground: z.enum(['true', 'false']),
});

const followUp = {
  requestId: z.string().min(1),
  workChannelId: z.int(),
  workChannelMessageId: z.int(),
  interactionId: z.string(),
};
const Answer = z.union([
  z.strictObject({ questionId: z.string(), selectedOptionId: z.string() }),
  z.strictObject({ questionId: z.string(), customInputId: z.string(), text: z.string().trim().min(1).max(300) }),
]);
const FollowUp = z.discriminatedUnion('action', [
  z.strictObject({
    action: z.literal('continue'),
    ...followUp,
    input: z.strictObject({ type: z.literal('curation_answers'), answers: z.array(Answer) }),
  }),
  z.strictObject({ action: z.literal('cancel'), ...followUp }),
]);

type Words = Record<Language, string>;
interface Question {
  id: 'motion' | 'speed' | 'backgroundColor';
  question: Words;
  options: Record<string, Words>;
}

const motion: Question = {
  id: 'motion',
  question: { en: 'What does the character do?', ko: '캐릭터가 무엇을 하나요?', fr: 'Que fait le personnage ?' },
  options: {
    walk: { en: 'Walks', ko: '걷기', fr: 'Il marche' },
    run: { en: 'Runs', ko: '달리기', fr: 'Il court' },
    jump: { en: 'Jumps', ko: '점프', fr: 'Il saute' },
    attack: { en: 'Attacks', ko: '공격', fr: 'Il attaque' },
    idle: { en: 'Stands and breathes', ko: '가만히 숨쉬기', fr: 'Il respire, immobile' },
  },
};
const speed: Question = {
  id: 'speed',
  question: {
    en: 'How lively is the movement?',
    ko: '움직임이 얼마나 활발한가요?',
    fr: 'À quel point le mouvement est-il vif ?',
  },
  options: {
    slow: { en: 'Slow and heavy', ko: '느리고 묵직하게', fr: 'Lent et lourd' },
    usual: { en: 'Natural', ko: '자연스럽게', fr: 'Naturel' },
    fast: { en: 'Quick', ko: '빠르게', fr: 'Rapide' },
  },
};
const backgroundColor: Question = {
  id: 'backgroundColor',
  question: { en: 'Which background colour?', ko: '배경색은 무엇인가요?', fr: 'Quelle couleur de fond ?' },
  options: {
    '#FFFFFF': { en: 'White', ko: '흰색', fr: 'Blanc' },
    '#00B140': { en: 'Green screen', ko: '크로마키 초록', fr: 'Fond vert' },
    '#1C1826': { en: 'Dark', ko: '어두운색', fr: 'Sombre' },
  },
};
const speeds = new Map([
  ['slow', 0.7],
  ['fast', 1.45],
]);

type Answers = Map<string, string>;

/** What people are asked. */
interface CurationRequest {
  type: 'curation_request';
  interactionId: string;
  expiresAt: string;
  questions: { questionId: string; question: string; options: Content[]; customInput: Content }[];
}

/** A question that waits for its answers. */
interface Interaction {
  email: string;
  entry: HistoryEntry;
  questions: Question[];
  settle(answers: Answers | null): void;
}

const motionIn = (text: string): Motion | undefined => motions.find((known) => wordIn(wordsOf(text), known));

function rounds(prompt: string, isTransparent: boolean, count: number | undefined): Question[][] {
  const first = [motion];
  const second = isTransparent ? [speed] : [speed, backgroundColor];
  if (count !== undefined) return [first, second].slice(0, count);
  return motionIn(prompt) ? [second] : [first, second];
}

export function spriteSheetsApi(
  state: ServiceState,
  pace: Pace,
  generations: Generations,
  files: ResultFiles,
): Hono<ServiceEnv> {
  const { manner } = state;
  const interactions = new Map<string, Interaction>();

  /** Lists open questions in the history: only with their id can they be answered, or cancelled. Gives what ends that. */
  function listQuestions({ messages }: Account, { messageId }: HistoryEntry, request: CurationRequest): () => void {
    const running = messages.find(({ id }) => id === messageId)!;
    const content = running.content as Content;
    const isApart = manner.spriteQuestions === 'in a message of their own';
    // As what has come of the turn so far: it goes on with the answers.
    const asked = isApart ? { ...running, status: 'completed' } : running;
    if (isApart) messages.push(listLater(asked, manner));
    asked.content = { ...content, ...request };
    return () => {
      const text = request.questions.map(({ question }) => question).join('\n');
      asked.content = isApart ? { ...content, text } : content;
    };
  }

  async function ask(
    account: Account,
    entry: HistoryEntry,
    questions: Question[],
    language: Language,
    tell: (data: unknown) => void,
  ): Promise<Answers> {
    const interactionId = randomUUID();
    const milliseconds = MINUTES_TO_ANSWER * 60_000;
    let unlist = () => {};
    const answers = await new Promise<Answers | null>((settle, expire) => {
      const timer = setTimeout(() => expire(new GenerationEnded('timeout', 'Nobody answered in time.')), milliseconds);
      timer.unref();
      interactions.set(interactionId, { email: account.email, entry, questions, settle });
      const request: CurationRequest = {
        type: 'curation_request',
        interactionId,
        expiresAt: new Date(Date.now() + milliseconds).toISOString(),
        questions: questions.map(({ id, question, options }) => ({
          questionId: id,
          question: question[language],
          options: Object.entries(options).map(([option, label]) => ({ id: option, label: label[language] })),
          customInput: { id: `${id}-custom` },
        })),
      };
      unlist = listQuestions(account, entry, request);
      tell(request);
    }).finally(() => {
      interactions.delete(interactionId);
      unlist();
    });
    if (!answers) throw new GenerationEnded('cancelled', 'The generation was cancelled.');
    return answers;
  }

  async function start(c: Context<ServiceEnv>): Promise<Response> {
    const { fields, pictures } = await readForm(c, Start, { referenceImageFile: 1 });
    const { account } = c.var;
    refuseRepeated(state, account, fields);
    const language = languageOf(c);
    const [reference] = pictures.referenceImageFile ?? [];
    const uploads = reference ? [state.addUpload(reference)] : [];
    const isTransparent = fields.transparentBackground === 'true';
    const answers: Answers = new Map();
    return generations.begin(c, {
      pluginKey: 'CURATION_SPRITE_SHEET_GENERATOR',
      projectId: fields.projectId,
      workChannelId: fields.workChannelId,
      seconds: 5,
      content: {
        prompt: fields.prompt,
        reference_images: uploads,
        inspector_tags: [{ background: fields.transparentBackground }],
      },
      async prepare(tell, entry, plan) {
        for (const questions of rounds(fields.prompt, isTransparent, plan.rounds)) {
          for (const [id, answer] of await ask(account, entry, questions, language, tell)) answers.set(id, answer);
        }
      },
      make: () =>
        draw(account, fields.prompt, answers, isTransparent, reference && { ...reference, address: uploads[0]! }),
    });
  }

  function draw(
    account: Account,
    text: string,
    answers: Answers,
    isTransparent: boolean,
    reference: (Picture & { address: string }) | undefined,
  ): Content {
    const asked = answers.get('motion');
    const wanted = (asked && (motionIn(asked) ?? 'idle')) || (motionIn(text) ?? 'idle');
    const look = {
      background: isTransparent ? undefined : (answers.get('backgroundColor') ?? '#FFFFFF'),
      speed: speeds.get(answers.get('speed') ?? '') ?? 1,
    };
    const sheets = pieces('sprite-sheet');
    const shown = reference && files.artIn(reference.bytes);
    // A figure that was drawn here is known from all sides; any other one is set in motion as it stands.
    const known = sheets.find(({ file }) => {
      const [, name = '', does] = /([^/]+)-(\w+)-sheet\.png$/.exec(file) ?? [];
      return shown?.includes(name) && does === wanted;
    });
    // For another motion it leaves what stands behind it.
    const figure = pieces('picture').find(({ file, transparent }) => {
      const [, name = ''] = /([^/]+)-figure\.png$/.exec(file) ?? [];
      return transparent && shown?.includes(name);
    });
    const piece = known ?? (reference ? undefined : choosePiece(account, sheets, `${text} ${wanted}`).piece);
    const drawn = piece
      ? {
          sheet: piece.file,
          milliseconds: pieces('sprite').find(({ file }) => file === animationOf(piece.file))!.milliseconds,
        }
      : { ...(figure ? { figure: figure.file } : { picture: reference!.address }), motion: wanted };
    const name = piece ? /([^/]+)-sheet\.png$/.exec(piece.file)![1]! : wanted;
    const sheet = files.add(`${name}-sheet.png`, { kind: 'sprite', as: 'sheet', ...look, ...drawn });
    const apng = files.add(`${name}.apng`, { kind: 'sprite', as: 'animation', ...look, ...drawn });
    return { result: sheet, result_sheet: sheet, apng };
  }

  async function follow(c: Context<ServiceEnv>): Promise<Response> {
    const request = await readBody(c, FollowUp);
    refuseRepeated(state, c.var.account, request);
    const interaction = interactions.get(request.interactionId);
    if (interaction?.email !== c.var.account.email || interaction.entry.messageId !== request.workChannelMessageId) {
      return refuse(manner.staleAnswer, 'This question is no longer open.');
    }
    const answers = request.action === 'continue' ? readAnswers(interaction.questions, request.input.answers) : null;
    interactions.delete(request.interactionId);
    const { entry } = interaction;
    if (answers && manner.afterSpriteAnswer === 'new message') entry.messageId = state.nextId();
    await pace.takeSeconds(manner.answerSeconds);
    afterReply(c, () => interaction.settle(answers));
    const { workChannelId } = request;
    return c.json({ workChannelId, workChannelMessageId: entry.messageId, status: answers ? 'pending' : 'cancelled' });
  }

  return new Hono<ServiceEnv>().post(PATH, signedIn(state), (c) =>
    c.req.header('content-type')?.startsWith('multipart/form-data') ? start(c) : follow(c),
  );
}

const animationOf = (sheet: string) => sheet.replace('-sheet.png', '.apng');

/** Every question needs one answer: an option, or a text that fits. */
function readAnswers(questions: Question[], given: z.infer<typeof Answer>[]): Answers {
  const answers: Answers = new Map();
  for (const { id, options } of questions) {
    const answer = given.find(({ questionId }) => questionId === id) ?? refuse(400, `${id}: has no answer`);
    if ('selectedOptionId' in answer) {
      if (!Object.hasOwn(options, answer.selectedOptionId)) refuse(400, `${id}: there is no such option`);
      answers.set(id, answer.selectedOptionId);
    } else {
      if (answer.customInputId !== `${id}-custom`) refuse(400, `${id}: there is no such field`);
      const text = id === 'backgroundColor' ? z.string().regex(/^#[0-9a-f]{6}$/i, 'must be #RRGGBB') : z.string();
      answers.set(id, parsed(text, answer.text));
    }
  }
  return answers;
}
