import {
  Check,
  Combine,
  Layers,
  LayoutGrid,
  type LucideIcon,
  Package,
  Play,
  Tags,
  TextCursorInput,
} from 'lucide-react';
import type { ProjectPluginContext } from '../../../plugins/workspaces/projectPluginContext';
import { formatShortDate, inputModeLabel, useTranslation, useUiText } from '../../../text';
import { Badge } from '../../../ui';
import { Field } from '../../kit/Field';
import { LeftPanelBody } from '../../kit/LeftPanelBody';
import { ChipRow } from '../../kit/pieces';
import { sortCurationEvents } from '../session/curationRecord';
import type { CurationWork } from '../session/useCurationSession';
import { attempt } from './attempt';
import { type CurationHistoryRow, describeCurationEvent, type HistoryIcon } from './describeCurationEvent';

const ICONS: Record<HistoryIcon, LucideIcon> = {
  input: TextCursorInput,
  curation: Tags,
  candidates: LayoutGrid,
  run: Play,
  selected: Check,
  bake: Combine,
  export: Package,
  snapshot: Layers,
};

interface CurationHistoryTabProps {
  channel: ProjectPluginContext;
  curation: CurationWork;
}

/** What was done, and the way back to it. */
export function CurationHistoryTab({ channel, curation }: CurationHistoryTabProps) {
  const { t } = useTranslation();
  const text = useUiText();
  const { session, snapshots, busy } = curation;
  const events = session ? sortCurationEvents(session) : [];
  const begun = channel.legacyAudit?.createdAt ?? session?.audit.createdAt;
  return (
    <LeftPanelBody>
      {snapshots.length > 0 && (
        <Field label={t('production.historySnapshots')}>
          <ul className="curation-cards">
            {snapshots.map(({ id, label, createdAt, selections }) => (
              <li key={id}>
                <button
                  type="button"
                  className="w-full text-left"
                  title={t('production.historyRestore')}
                  disabled={busy}
                  onClick={() => attempt(curation.restore(id))}
                >
                  <CurationEventRow
                    row={{
                      icon: 'snapshot',
                      kind: t('production.historyKindSnapshot'),
                      title: label,
                      meta: `${formatShortDate(createdAt)} · ${Object.keys(selections).length} slot(s)`,
                      badge: t('production.historyRestore'),
                      tone: 'info',
                    }}
                  />
                </button>
              </li>
            ))}
          </ul>
          <p className="production-hint">
            {text(
              'Curation edits are kept as in-session snapshots; click one to restore your selections. Nothing is saved to disk until you Save/Download.',
            )}
          </p>
        </Field>
      )}
      <ChipRow chips={['All', 'Generations', 'Bakes', 'Exports']} />
      <ul className="curation-cards">
        {events.map((event) => (
          <li key={event.id}>
            <CurationEventRow row={describeCurationEvent(event, t)} />
          </li>
        ))}
        {events.length === 0 && (
          <li>
            <CurationEventRow
              row={{
                icon: 'input',
                kind: t('production.historyKindInput'),
                title: inputModeLabel(channel.inputMode),
                meta: begun ? `Created ${formatShortDate(begun)}` : '',
                badge: 'new',
                tone: 'info',
              }}
            />
          </li>
        )}
      </ul>
      <p className="production-hint">
        {text('Project plugin history (mock). Records are appended as you curate; thumbnails are placeholders.')}
      </p>
    </LeftPanelBody>
  );
}

function CurationEventRow({ row: { icon, kind, title, meta, badge, tone } }: { row: CurationHistoryRow }) {
  const Icon = ICONS[icon];
  return (
    <span className="curation-event">
      <span className="curation-event__picture">
        <i>{kind}</i>
        <Icon aria-hidden />
        <Badge tone={tone} className="max-w-full">
          {badge}
        </Badge>
      </span>
      <b title={title}>{title}</b>
      <small>{meta}</small>
    </span>
  );
}
