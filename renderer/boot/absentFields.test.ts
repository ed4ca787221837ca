// @vitest-environment node
import { expect, it } from 'vitest';
import type { ZodType } from 'zod';
import { MemberSnapshot } from '../account/auth/member';
import { SubscriptionOverview } from '../account/billing/subscription';
import { readNoticeBody } from '../account/public/noticeBody';
import { parsePluginStreamEvent } from '../core/pluginStreamEvent';
import { CatalogPlugin } from '../plugins/catalog/catalogPlugin';
import {
  CurationAnalysis,
  PluginRequestAccepted,
  PluginStreamEventData,
  SoundCurationAnalysis,
  SpriteCurationRequest,
} from '../plugins/generation/serviceReplies';
import { AnimationPresetCatalog, RigCatalog, ThreeDHistoryItem } from '../plugins/threeD/threeDRecords';
import { ProjectHistoryPage } from '../projects/model/projectHistory';
import { CreatedServerProject, ServerProjectTree } from '../projects/model/serverProjects';

/**
 * Leaves out `preferredLocale`, the field that this reply's row names to be set to null.
 */
const member = {
  email: 'ada@studio.test',
  nickname: 'Ada',
  profileImageUrl: '',
  customerKey: '',
  hasEmailConfirmed: true,
  hasChangePassword: false,
};
/**
 * The nulls of the inner fields are written here, because the test sets only fields at the top
 * level of a reply.
 */
const question = {
  questionId: 'q',
  question: 'Which?',
  options: [{ id: 'a', label: 'A', description: null }],
  customInput: { id: 'own', label: null },
};
/**
 * The row of the history adds four more fields to this item, all of them null.
 */
const historyItem = {
  id: 1,
  categoryCode: 'SOUND_GENERATION',
  status: 'completed',
  content: {},
  createdAt: '2026-01-01',
};
/**
 * Has neither `purpose` nor `rigTypes`; the test adds both as null.
 */
const rig = { id: 1, provider: 'p', versionKey: 'v1', displayName: 'One', status: 'ACTIVE' };

/** Each reply with every field that the service may leave out. */
const REPLIES: [string, ZodType, object, ...string[]][] = [
  ['a member', MemberSnapshot.shape.member, member, 'preferredLocale'],
  ['its overview', SubscriptionOverview, { planType: 'PRO' }, 'status', 'monthlyCredit', 'permanentBalance'],
  [
    'a plugin',
    CatalogPlugin,
    { id: 1, pluginKey: 'sfx', creditPrice: { billingType: 'FIXED', credit: '3', items: null } },
    ...['title', 'description', 'iconUrl', 'bannerUrl', 'category', 'sortNum'],
  ],
  ['a new project', CreatedServerProject, { id: 1, name: 'Sky', createdAt: '', updatedAt: '' }, 'description'],
  ['the projects', ServerProjectTree, { projects: [{ id: 1, name: null, workChannels: null, projects: null }] }],
  ['a project without anything', ServerProjectTree, {}, 'projects'],
  [
    'a history',
    ProjectHistoryPage,
    { items: [{ ...historyItem, pluginKey: null, pluginTitle: null, role: null, workChannelId: null }] },
    ...['nextCursor', 'hasNext'],
  ],
  ['an empty history', ProjectHistoryPage, {}, 'items'],
  [
    'an accepted request',
    PluginRequestAccepted,
    { workChannelId: 1 },
    ...['asyncJobId', 'predictionId', 'status', 'content'],
  ],
  ['a result', PluginStreamEventData, {}, 'result', 'apng', 'text', 'chunk', 'documents'],
  [
    'questions',
    SpriteCurationRequest,
    { type: 'curation_request', interactionId: 'i', expiresAt: '', questions: [question] },
  ],
  ['an analysis', CurationAnalysis, {}, 'curationType', 'detectedIntent', 'fields', 'options'],
  ['an analysis of sounds', SoundCurationAnalysis, {}, 'curationType', 'fields', 'questions', 'options'],
  ['a model', ThreeDHistoryItem, { work_channel_message_id: 7, createdAt: '', content: {} }, 'id'],
  ['rigs', RigCatalog, rig, 'purpose', 'rigTypes'],
  ['animations', AnimationPresetCatalog, { categories: [{ category: 'walk', presets: null }] }],
];

// The names after the reply are gathered into `optional`. A row without names compares a reply
// with itself, so it proves only that the nulls already inside it can be read.
it.each(REPLIES)('reads null in %s like a field that is not there', (_name, schema, reply, ...optional) => {
  // For the member, `optional` is ['preferredLocale'], which gives the same member with
  // `preferredLocale: null`. The nulls are spread last and would win over a value in the reply.
  const withNulls = { ...reply, ...Object.fromEntries(optional.map((field) => [field, null])) };
  // A schema that refuses null throws here. One that lets it through as null fails the comparison,
  // while `toEqual` treats a field that is undefined like one that is missing.
  expect(schema.parse(withNulls)).toEqual(schema.parse(reply));
});

// These two readers are plain functions instead of schemas, so they cannot be rows of the table
// above.
it('reads null in an event and in the text of a notice', () => {
  const event = { status: 'streaming', work_channel_id: 1, plugin_type: null, plugin_name: null, data: null };
  // Only the two filled fields are compared; what the three nulls turn into is left open.
  expect(parsePluginStreamEvent(JSON.stringify(event))).toMatchObject({ status: 'streaming', work_channel_id: 1 });
  // Has null at both levels: in the paragraph's own text and marks, and in the marks of the text
  // inside it.
  const paragraph = {
    type: 'paragraph',
    text: null,
    marks: null,
    content: [{ type: 'text', text: 'Hi', marks: null }],
  };
  // Searching the result as JSON asks only that the words survive, wherever the reader puts them.
  expect(JSON.stringify(readNoticeBody({ type: 'doc', text: null, content: [paragraph] }))).toContain('Hi');
});
