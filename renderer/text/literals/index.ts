/*
 * Joins the literal rows of the features into two flat lists, one for texts that screens write in
 * English and one for Korean. Both are built once, when the module loads, and a feature without
 * one of the lists adds nothing to it. The third list holds dotted keys instead of rows, so the
 * wording of those texts stays in the catalogue alone: 'close' in the first group becomes
 * 'media.close'.
 */
import { account } from './account';
import { agents } from './agents';
import { code } from './code';
import { media } from './media';
import { projects } from './projects';
import { publicPages } from './publicPages';
import type { FeatureLiterals } from './rows';
import { shell } from './shell';
import { sprite } from './sprite';
import { threeD } from './threeD';

/**
 * The order carries meaning, because flatMap keeps it and the later of two English rows with the
 * same Korean text wins: a row of `threeD` goes before one of `shell`. Moving an entry can
 * therefore change what such a Korean text is translated to. A new feature has to be added here as
 * well as imported, or its rows reach neither list.
 */
const features: readonly FeatureLiterals[] = [
  shell,
  publicPages,
  account,
  projects,
  media,
  agents,
  code,
  sprite,
  threeD,
];

/** Texts that screens write in English. Where two of them share a Korean text, the later one answers for it. */
export const englishLiterals = features.flatMap(({ english = [] }) => english);

/** Texts that screens write in Korean. */
export const koreanLiterals = features.flatMap(({ korean = [] }) => korean);

/** Keyed texts whose Korean wording screens write in place as well. */
export const sharedWithCatalog = [
  ...[
    'emotionWhisper',
    'custom',
    'emotionDefault',
    'optVoiceCalmFemale',
    'optVoiceCalmMale',
    'optVoiceYoungFemale',
    'optVoiceYoungMale',
    'optLangEn',
    'optLangJa',
    'optSpeedSlow',
    'optSpeedNormal',
    'optSpeedFast',
    'dropdownVoice',
    'dropdownLanguage',
    'dropdownSpeed',
    'generating',
    'downloadSelected',
    'deleteSelected',
    'uploadImage',
    'close',
    'sortNewest',
    'sortOldest',
    'requiredTitle',
    'generate',
    'copy',
    'reuse',
    'output',
    'selectAll',
    'transparentBackground',
  ].map((key) => `media.${key}`),
  ...[
    'withdrawReasons.ETC',
    'withdrawReason',
    'colCategory',
    'changePassword',
    'email',
    'accountSettings',
    'change',
    'withdraw',
    'period1',
    'period3',
    'period6',
    'security',
    'subscription',
  ].map((key) => `account.${key}`),
  ...[
    'loadMore',
    'cancelSubscription',
    'paymentHistory',
    'productType',
    'productName',
    'amount',
    'paymentDate',
    'annual',
    'monthly',
    'changeCard',
  ].map((key) => `billing.${key}`),
  ...[
    'threeDHelpTitle',
    'historyEvents',
    'format',
    'tabAnimation',
    'faceCount',
    'rigType',
    'generatePbr',
    'prompt',
    'historyKindInput',
  ].map((key) => `production.${key}`),
  ...['signIn', 'password', 'confirmPassword', 'privacyPolicy', 'termsOfService', 'currentPassword', 'newPassword'].map(
    (key) => `auth.${key}`,
  ),
  ...['save', 'cancel', 'confirm', 'continue', 'sort'].map((key) => `common.${key}`),
  ...['emptyTitle', 'reviewResponse', 'deleteDocument', 'downloadFile'].map((key) => `agent.${key}`),
  ...['pause', 'play', 'search', 'preview'].map((key) => `animationWs.${key}`),
  'code.delete',
  'code.rename',
  'library.verify',
  'library.categorySound',
  'newProject.nameLabel',
  'newProject.descLabel',
  'viewport.wireframe',
  'profile.signOut',
  'projects.title',
  'settings.title',
  'projectSettings.deleteProject',
  'actions.projectSettings',
  'outputKind.image',
  'queue.runningSpinner',
  'bakeStatus.failed',
];
