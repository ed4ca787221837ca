// The code agent: its turns, the files that come with them, and the summaries of long conversations.

import { randomUUID } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { type Context, Hono } from 'hono';
import { z } from 'zod';
import { readBody, refuse, refuseRepeated, type ServiceEnv, signedIn } from '../../http';
import { languageOf } from '../../language';
import { optional } from '../../manner';
import type { ServiceState } from '../../state';
import type { Agents } from '../agents';
import { checkBalance } from '../credits';
import { checkModel, codeModels } from '../models';
import type { Upload } from '../uploads';
import { summarise } from './codeSummary';
import { CodeTask } from './codeTasks';
import { playTurn, readRequest } from './codeTurn';
import { Continue, Start, Summary } from './requests';

export function codeApi(state: ServiceState, agents: Agents): Hono<ServiceEnv> {
  const { manner } = state;
  const api = new Hono<ServiceEnv>();
  const fileItem = ({ id, name, type, bytes, expiresAt }: Upload) => ({
    attachmentId: id,
    filename: optional(manner, name),
    mimeType: optional(manner, type),
    size: optional(manner, bytes.length),
    expiresAt: optional(manner, expiresAt),
  });
  const memoryOf = (c: Context<ServiceEnv>) => agents.of(c.var.account);
  const beginCourse = (c: Context<ServiceEnv>, agent: 'code' | 'summary') => {
    checkBalance(c.var.account);
    return agents.steering.begin(agent, 'agent', c.var.account.email);
  };
  for (const path of ['/agent', '/agent/models', '/agent/files', '/agent/files/*', '/agent/summary']) {
    api.use(path, signedIn(state));
  }

  api.get('/agent/models', (c) => c.json({ models: codeModels }));

  api.post('/agent', async (c) => {
    const request = await readBody(c, z.discriminatedUnion('action', [Start, Continue]));
    const { account } = c.var;
    refuseRepeated(state, account, request);
    const { tasks, codeUploads } = memoryOf(c);
    const start = () => {
      const started = request as Start;
      checkModel(codeModels, started);
      const understood = readRequest(started, codeUploads, languageOf(c));
      const course = beginCourse(c, 'code');
      const task = new CodeTask(manner, 'agent', started.requestId, course);
      tasks.set(task.id, task);
      return { task, course, go: () => task.begin(() => playTurn(task, account, started, understood, codeUploads)) };
    };
    const goOn = () => {
      const given = request as Continue;
      const task = tasks.get(given.taskId) ?? refuse(404, 'There is no such task.');
      const course = beginCourse(c, 'code');
      return { task, course, go: task.take(given, course) };
    };
    const { task, course, go } = request.action === 'start' ? start() : goOn();
    await agents.follow(c, course, go);
    const isAnswer = request.action === 'continue' && request.input.type === 'curation_answers';
    if (isAnswer) await agents.pace.takeSeconds(manner.answerSeconds);
    // Clients hear the question before the reply.
    if (isAnswer && manner.codeQuestions === 'twice') await wait(300);
    return c.json({
      taskId: task.id,
      usageGroupId: 'usageGroupId' in request ? request.usageGroupId : undefined,
      requestId: request.requestId,
      operationType: 'agent',
      status: 'accepted',
      ...course.planned.reply,
    });
  });

  api.post('/agent/summary', async (c) => {
    const request = await readBody(c, Summary);
    refuseRepeated(state, c.var.account, request);
    const { revision } = request.baseSummary;
    const course = beginCourse(c, 'summary');
    const task = new CodeTask(manner, 'summary', request.requestId, course);
    await agents.follow(c, course, () =>
      task.begin(async () => {
        await task.tell('started');
        await task.end({
          snapshot: summarise(request),
          revision: revision + 1,
          base_revision: revision,
          covered_through_block_id: request.legacyBlocks.at(-1)!.blockId,
        });
      }),
    );
    return c.json({
      operationId: task.operationId,
      usageGroupId: `usage_${randomUUID()}`,
      requestId: request.requestId,
      operationType: 'summary',
      status: 'accepted',
      ...course.planned.reply,
    });
  });

  api.get('/agent/files', (c) => {
    const isWanted = ({ fields }: Upload) => fields.localProjectId === c.req.query('localProjectId');
    return c.json({ files: memoryOf(c).codeUploads.all().filter(isWanted).map(fileItem) });
  });

  api.post('/agent/files', async (c) => {
    const { codeUploads, tasks } = memoryOf(c);
    const upload = await codeUploads.read(c, ['localProjectId', 'uploadType']);
    const { uploadType, taskId = '', interactionId, queryId, path } = upload.fields;
    if (uploadType === 'code_delivery') {
      if (!tasks.has(taskId)) refuse(404, 'There is no such task.');
      if (!interactionId || !queryId || !path) refuse(400, 'A delivery names its question and its path.');
    } else if (uploadType !== 'attachment') refuse(400, 'uploadType must be attachment or code_delivery.');
    codeUploads.keep(upload);
    return c.json(fileItem(upload));
  });

  api.delete('/agent/files/:id', (c) => {
    const { codeUploads } = memoryOf(c);
    codeUploads.remove(codeUploads.get(c.req.param('id')).id);
    return c.body(null, 204);
  });

  return api;
}
