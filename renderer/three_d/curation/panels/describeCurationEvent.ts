/*
 * Turns an event of a curation session into the data of one history tile. describeCurationEvent
 * fills in what is worked out alike for every kind, while describe switches on the kind to supply
 * the title, badge and tone.
 */
import type { CurationEvent } from '../../../projects/model/curationSession';
import { formatShortDate, type useTranslation } from '../../../text';
import type { BadgeProps } from '../../../ui';
import { assetName } from './assetName';

/**
 * No event has the kind 'snapshot'; it is added so that a row can carry an icon for a snapshot as
 * well.
 */
export type HistoryIcon = CurationEvent['kind'] | 'snapshot';

/** One tile of the history. */
export interface CurationHistoryRow {
  icon: HistoryIcon;
  /** What it is, in the language of the interface. */
  kind: string;
  title: string;
  meta: string;
  badge: string;
  tone: BadgeProps['tone'];
}

type Described = Omit<CurationHistoryRow, 'icon' | 'kind' | 'meta'>;

export function describeCurationEvent(
  event: CurationEvent,
  t: ReturnType<typeof useTranslation>['t'],
): CurationHistoryRow {
  return {
    icon: event.kind,
    kind: t(KINDS[event.kind]),
    meta: formatShortDate(event.createdAt),
    ...describe(event, t),
  };
}

/**
 * The Record type makes the compiler ask for a text key when a new event kind is added.
 */
const KINDS: Record<CurationEvent['kind'], string> = {
  input: 'production.historyKindInput',
  curation: 'production.historyKindCurate',
  candidates: 'production.historyKindCandidates',
  run: 'production.historyKindRun',
  selected: 'production.historyKindSelected',
  bake: 'production.historyKindBake',
  export: 'production.historyKindExport',
};

function describe(event: CurationEvent, t: ReturnType<typeof useTranslation>['t']): Described {
  switch (event.kind) {
    case 'input':
      // The || matters: a prompt of blanks is trimmed to an empty string, which ?? would keep as
      // the title.
      return { title: event.prompt?.trim() || t('production.historyTitleInput'), badge: 'input', tone: 'info' };
    case 'curation': {
      const title = t('production.historyTitleKeywords', { count: event.keywords.length });
      return { title, badge: 'curated', tone: 'info' };
    }
    case 'candidates':
      // A search for hair with 3 results reads "hair · 3".
      return { title: `${event.slot ?? 'slot'} · ${event.count}`, badge: 'candidates', tone: 'info' };
    case 'run': {
      // Any status but 'completed' gets the info tone, and the badge shows the status as stored.
      const tone = event.status === 'completed' ? 'success' : 'info';
      return { title: t('production.historyTitleAssembly'), badge: event.status, tone };
    }
    case 'selected':
      // For the slot hair and lib_hair_male_pbr the title is "hair: male pbr".
      return { title: `${event.slot}: ${assetName(event.assetId)}`, badge: 'kept', tone: 'success' };
    case 'bake': {
      // Without a bake kind the text is filled with nothing, and trim removes a blank that this
      // leaves at either end.
      const title = t('production.historyTitleBake', { kind: event.bakeKind ?? '' }).trim();
      return { title, badge: event.status, tone: 'info' };
    }
    case 'export': {
      const title = t('production.historyTitleExport', { target: event.target });
      return { title, badge: event.status, tone: 'success' };
    }
  }
}
