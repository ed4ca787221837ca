// The planning agent: its turns, the files that come with them, and the documents that it writes.

import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { positiveId, readBody, refuse, refuseRepeated, type ServiceEnv, signedIn } from '../../http';
import { languageOf } from '../../language';
import { isListed } from '../../lateLists';
import type { ServiceState } from '../../state';
import type { Agents } from '../agents';
import { checkBalance } from '../credits';
import { languageOfText } from '../languageOfText';
import { checkModel, planModels } from '../models';
import type { Course } from '../steering';
import { textOf, type Upload } from '../uploads';
import { currentVersion, type PlanDocument } from './conversation';
import { answerAnswers, answerPrompt } from './planner';
import { PlanTurns } from './planTurns';
import { answersAsText, type Question } from './questions';

const LONGEST_ATTACHED = 4000;

const id = z.int().positive();

const Start = z.strictObject({
  action: z.literal('start'),
  requestId: z.string().min(1),
  model: z.string(),
  reasoningEffort: z.string(),
  userInput: z.strictObject({
    content: z
      .array(
        z.discriminatedUnion('type', [
          z.strictObject({ type: z.literal('text'), text: z.string().min(1) }),
          z.strictObject({ type: z.literal('attachment'), attachmentId: z.string(), label: z.string().min(1) }),
        ]),
      )
      .min(1),
  }),
  projectId: id,
  workChannelId: id.optional(),
});

const Continue = z.strictObject({
  action: z.literal('continue'),
  requestId: z.string().min(1),
  workChannelId: id,
  workChannelMessageId: id,
  interactionId: z.string(),
  input: z.strictObject({
    type: z.literal('curation_answers'),
    answers: z.array(
      z.union([
        z.strictObject({ questionId: z.string(), selectedOptionIds: z.array(z.string()).min(1) }),
        z.strictObject({ questionId: z.string(), customInputId: z.string(), text: z.string().trim().min(1) }),
      ]),
    ),
  }),
});
type Answer = z.infer<typeof Continue>['input']['answers'][number];

/** Every question that asks for an answer has one of its own kind. */
function checkAnswers(questions: Question[], answers: Answer[]): void {
  for (const question of questions) {
    const answer = answers.find(({ questionId }) => questionId === question.question_id);
    if (!answer && question.required) refuse(400, `"${question.question}" has no answer.`);
    if (!answer) continue;
    const isPossible =
      'text' in answer
        ? answer.customInputId === question.custom_input.id
        : answer.selectedOptionIds.every((chosen) => question.options.some((option) => option.id === chosen)) &&
          (question.allow_multiple || answer.selectedOptionIds.length === 1);
    if (!isPossible) refuse(400, `"${question.question}" can't be answered like this.`);
  }
}

function documentItem({ id: documentId, name, updatedAt, ...document }: PlanDocument) {
  const versions = document.versions.filter(isListed);
  const current = versions.at(-1);
  if (!current) return [];
  return {
    documentId,
    name,
    currentVersion: current.version,
    updatedAt,
    versions: versions.map((version) => ({ documentId, ...version, isCurrent: version === current })),
  };
}

export function planApi(state: ServiceState, agents: Agents): Hono<ServiceEnv> {
  const api = new Hono<ServiceEnv>();
  const turns = new PlanTurns(state);
  const memoryOf = (c: Context<ServiceEnv>) => agents.of(c.var.account);
  const conversationOf = (c: Context<ServiceEnv>) =>
    memoryOf(c).conversations.get(positiveId(c.req.query('workChannelId')));

  /** Understands the request, and answers its turn with what the person has said in it. */
  const start = (c: Context<ServiceEnv>, request: z.infer<typeof Start>, course: Course) => {
    checkModel(planModels, request);
    const { conversations, planUploads } = memoryOf(c);
    const conversation = conversations.open(request.workChannelId, request.projectId, course.planned.workChannelId);
    const { content } = request.userInput;
    const isOurs = ({ fields }: Upload) => fields.workChannelId === String(conversation.id);
    const files = content.flatMap((item) =>
      item.type === 'attachment' ? planUploads.get(item.attachmentId, isOurs) : [],
    );
    const references = files.map(({ name }) => name);
    const text = content.flatMap((item) => (item.type === 'text' ? item.text : [])).join('\n') || references.join(', ');
    conversation.language = languageOfText(text, conversation.isNew ? languageOf(c) : conversation.language);
    conversation.model = { model: request.model, reasoningEffort: request.reasoningEffort };
    const attached = files.flatMap((file) => textOf(file)?.slice(0, LONGEST_ATTACHED) ?? []);
    return { conversation, text, think: () => answerPrompt(conversation, { text, references, attached }) };
  };

  const goOn = (c: Context<ServiceEnv>, request: z.infer<typeof Continue>, { planned }: Course) => {
    const conversation = memoryOf(c).conversations.get(request.workChannelId);
    const { open } = conversation;
    const { answers } = request.input;
    const isAwaited = open?.interactionId === request.interactionId && open.turnId === request.workChannelMessageId;
    // A test that has planned the questions plans the answer to them too.
    if (!isAwaited && !planned.events && !planned.says)
      refuse(state.manner.staleAnswer, 'These questions no longer wait for an answer.');
    const questions = isAwaited ? open.questions : [];
    checkAnswers(questions, answers);
    conversation.open = null;
    const text = answersAsText(questions, answers);
    return { conversation, text, think: () => answerAnswers(conversation, questions, answers) };
  };

  api.use('/agent/plan', signedIn(state));
  api.use('/agent/plan/*', signedIn(state));

  api.get('/agent/plan/models', (c) => c.json({ models: planModels }));

  api.post('/agent/plan', async (c) => {
    const request = await readBody(c, z.discriminatedUnion('action', [Start, Continue]));
    const { account } = c.var;
    const { manner } = state;
    refuseRepeated(state, account, request);
    checkBalance(account);
    const course = agents.steering.begin('plan', 'progress', account.email);
    const { planned } = course;
    const { text, ...understood } = request.action === 'start' ? start(c, request, course) : goOn(c, request, course);
    const isSameTurn = request.action === 'continue' && manner.afterPlanAnswer === 'same message';
    const id = planned.messageId ?? (isSameTurn ? request.workChannelMessageId : state.nextId());
    const turn = { ...understood, account, course, id };
    turns.take(turn, text);
    await agents.follow(c, course, () => turns.run(turn));
    if (request.action === 'continue') await agents.pace.takeSeconds(manner.answerSeconds);
    return c.json({
      workChannelId: turn.conversation.id,
      workChannelMessageId: turn.id,
      requestId: request.requestId,
      status: 'accepted',
      ...turn.conversation.model,
      ...planned.reply,
    });
  });

  api.post('/agent/plan/files', async (c) => {
    const { conversations, planUploads } = memoryOf(c);
    const upload = await planUploads.read(c, ['workChannelId']);
    const workChannelId = conversations.get(positiveId(upload.fields.workChannelId)).id;
    planUploads.keep(upload);
    const { id, name, type, bytes, expiresAt } = upload;
    return c.json({
      attachmentId: id,
      workChannelId,
      fileName: name,
      mimeType: type,
      sizeBytes: bytes.length,
      expiresAt,
    });
  });

  api.delete('/agent/plan/files/:id', (c) => {
    const { planUploads } = memoryOf(c);
    const { id } = planUploads.get(
      c.req.param('id'),
      ({ fields }) => fields.workChannelId === c.req.query('workChannelId'),
    );
    planUploads.remove(id);
    return c.body(null, 204);
  });

  api.get('/agent/plan/documents', (c) => c.json({ items: conversationOf(c).documents.flatMap(documentItem) }));

  const documentOf = (c: Context<ServiceEnv>, id: string, expectedVersion: number) => {
    const conversation = conversationOf(c);
    const document = conversation.document(positiveId(id));
    if (currentVersion(document).version !== expectedVersion) refuse(409, 'There is a newer version of this document.');
    return { conversation, document };
  };

  api.patch('/agent/plan/documents/:id', async (c) => {
    const { expectedVersion, name } = await readBody(
      c,
      z.strictObject({ expectedVersion: z.int(), name: z.string().trim().min(1).max(255) }),
    );
    const { document } = documentOf(c, c.req.param('id'), expectedVersion);
    Object.assign(document, { name, updatedAt: new Date().toISOString() });
    return c.json({ documentId: document.id, currentVersion: expectedVersion, name });
  });

  api.delete('/agent/plan/documents/:id', (c) => {
    const { conversation, document } = documentOf(c, c.req.param('id'), positiveId(c.req.query('expectedVersion')));
    conversation.documents = conversation.documents.filter((kept) => kept !== document);
    for (const { downloadUrl } of document.versions) state.removeUpload(downloadUrl);
    return c.body(null, 204);
  });

  return api;
}
