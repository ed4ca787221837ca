// Reads what the code agent hands over in a turn. Nothing here throws: an item that can't be understood is none.
import type { AgentPatch, PatchChange } from './agentPatch';
import type { CodeQuery, HistoryQuery } from './codeQueries';
import { asFields, type Fields, listOf, numberOf, present, readEach, textOf } from './fields';
import type { AgentAnswer, AgentResponseItem, AgentSettlement, AgentTurnMeta, CurationQuestion } from './responseItems';

export function parseResponseItem(value: unknown): AgentResponseItem | null {
  const item = asFields(value);
  const data = item && asFields(item.data);
  if (!data) return null;
  const responseType = textOf(item, 'responseType', 'response_type');
  if (responseType === 'answer') return parseAnswerItem(item, data);
  const interactionId = textOf(item, 'interactionId', 'interaction_id');
  if (!interactionId) return null;
  const asked = { interactionId, ...turnOf(item) };
  switch (responseType) {
    case 'code_request': {
      const queries = readEach(listOf(data, 'queries'), parseCodeQuery);
      return { ...asked, responseType, nextAction: 'wait_code_data', queries };
    }
    case 'history_request': {
      const queries = readEach(listOf(data, 'queries'), parseHistoryQuery);
      return { ...asked, responseType, nextAction: 'wait_history_data', queries };
    }
    case 'curation_request': {
      const questions = readEach(listOf(data, 'questions'), parseQuestion);
      const summary = textOf(data, 'summary') ?? '';
      return { ...asked, responseType, nextAction: 'wait_curation', summary, questions };
    }
    default:
      return null;
  }
}

const DELIVERIES = ['file', 'path', 'excerpt'] as const;

function parseCodeQuery(fields: Fields): CodeQuery | null {
  const queryId = textOf(fields, 'queryId', 'query_id');
  const path = textOf(fields, 'path');
  if (!queryId || !path) return null;
  return {
    queryId,
    path,
    ...('query' in fields && { query: textOf(fields, 'query') }),
    ...present<Pick<CodeQuery, 'kind' | 'maxResults' | 'delivery' | 'startLine' | 'endLine'>>({
      kind: textOf(fields, 'kind'),
      maxResults: numberOf(fields, 'maxResults', 'max_results'),
      delivery: DELIVERIES.find((delivery) => delivery === fields.delivery),
      startLine: numberOf(fields, 'startLine', 'start_line'),
      endLine: numberOf(fields, 'endLine', 'end_line'),
    }),
  };
}

function parseHistoryQuery(fields: Fields): HistoryQuery | null {
  const queryId = textOf(fields, 'queryId', 'query_id');
  return queryId ? present<HistoryQuery>({ queryId, query: textOf(fields, 'query') }) : null;
}

function parseQuestion(fields: Fields): CurationQuestion | null {
  const questionId = textOf(fields, 'questionId', 'question_id');
  const question = textOf(fields, 'question');
  if (!questionId || !question) return null;
  const labelled = (option: Fields) => {
    const [id, label] = [textOf(option, 'id'), textOf(option, 'label')];
    return id && label ? { id, label } : null;
  };
  const custom = asFields(fields.customInput) ?? asFields(fields.custom_input);
  const customInput = custom && labelled(custom);
  return {
    questionId,
    question,
    options: readEach(listOf(fields, 'options'), (option) => {
      const known = labelled(option);
      const description = textOf(option, 'description');
      return known && { ...known, ...(description && { description }) };
    }),
    ...(customInput && { customInput }),
    required: fields.required === true,
  };
}

function parseAnswerItem(item: Fields, data: Fields): AgentAnswer | null {
  const responseId = textOf(item, 'responseId', 'response_id');
  const answerKind = textOf(item, 'answerKind', 'answer_kind');
  if (!responseId || (answerKind !== 'text' && answerKind !== 'patch')) return null;
  const settlement = parseSettlement(item.settlement);
  return {
    responseType: 'answer',
    answerKind,
    responseId,
    nextAction: textOf(item, 'nextAction', 'next_action') === 'review_patch' ? 'review_patch' : 'complete',
    displayText: textOf(data, 'displayText', 'display_text') ?? '',
    summary: textOf(data, 'summary') ?? '',
    patch: parseAgentPatch(data.patch),
    ...(settlement && { settlement }),
    sources: listOf(data, 'sources') ?? [],
    attachmentRefs: listOf(data, 'attachmentRefs', 'attachment_refs') ?? [],
    ...turnOf(item),
  };
}

/** All of it or nothing: half a patch would leave the code broken. */
export function parseAgentPatch(value: unknown): AgentPatch | null {
  const patch = asFields(value);
  if (!patch) return null;
  const baseGraphVersion = numberOf(patch, 'baseGraphVersion', 'base_graph_version');
  const proposed = listOf(patch, 'changes');
  const checks = listOf(patch, 'validation');
  if (baseGraphVersion === null || baseGraphVersion < 0 || !Number.isInteger(baseGraphVersion)) return null;
  if (!proposed || !checks) return null;
  const changes = readEach(proposed, parseChange);
  const validation = readEach(checks, (check) => {
    const [kind, target] = [textOf(check, 'kind'), textOf(check, 'target')];
    return kind && target ? { kind, target } : null;
  });
  const isWhole = changes.length === proposed.length && validation.length === checks.length;
  return isWhole ? { baseGraphVersion, changes, validation } : null;
}

const OPERATIONS = new Map([
  ['create', 'create'],
  ['update', 'update'],
  ['modify', 'update'],
  ['delete', 'delete'],
]);

function parseChange(fields: Fields): PatchChange | null {
  const path = textOf(fields, 'path');
  const operation = OPERATIONS.get(textOf(fields, 'operation') ?? '');
  const unifiedDiff = textOf(fields, 'unifiedDiff', 'unified_diff');
  return path && operation && unifiedDiff ? { path, operation, reason: '', unifiedDiff } : null;
}

function parseSettlement(value: unknown): AgentSettlement | null {
  const fields = asFields(value);
  return (
    fields &&
    settlementOf({
      openaiResponseId: textOf(fields, 'openaiResponseId', 'openai_response_id'),
      model: textOf(fields, 'model'),
      deductedCredit: textOf(fields, 'deductedCredit', 'deducted_credit'),
    })
  );
}

/** The end of a turn tells what it has cost in the service's own spelling. */
export function settlementFromEventData(data: Fields): AgentSettlement | null {
  return settlementOf({
    openaiResponseId: textOf(data, 'openai_response_id', 'openaiResponseId'),
    model: textOf(data, 'model'),
    deductedCredit: textOf(data, 'deducted_credit', 'deductedCredit'),
  });
}

function settlementOf(given: { [Name in keyof AgentSettlement]: string | null }): AgentSettlement | null {
  const { openaiResponseId, model, deductedCredit } = given;
  return openaiResponseId && model && deductedCredit ? { openaiResponseId, model, deductedCredit } : null;
}

function turnOf(item: Fields): { turn?: AgentTurnMeta } {
  const turn = asFields(item.turn);
  if (!turn) return {};
  return {
    turn: {
      route: textOf(turn, 'route'),
      role: textOf(turn, 'role'),
      engineAction: textOf(turn, 'engineAction', 'engine_action'),
      effectiveEngine: textOf(turn, 'effectiveEngine', 'effective_engine'),
      engineState: textOf(turn, 'engineState', 'engine_state'),
      source: textOf(turn, 'source'),
      reasonCode: textOf(turn, 'reasonCode', 'reason_code'),
      webSearchMode: textOf(turn, 'webSearchMode', 'web_search_mode'),
      confidence: numberOf(turn, 'confidence'),
    },
  };
}
