import { type SelectOption, StringSelectBox } from '../../ui';

interface FilterStatus {
  value: string;
  label: string;
  count?: number;
}

interface StatusPluginFilterProps {
  statuses: readonly FilterStatus[];
  status: string;
  onStatusChange: (value: string) => void;
  plugins: readonly SelectOption<string>[];
  plugin: string;
  onPluginChange: (value: string) => void;
  statusLabel: string;
  pluginLabel: string;
  allPluginsLabel: string;
}

export function StatusPluginFilter({
  statuses,
  status,
  onStatusChange,
  plugins,
  plugin,
  onPluginChange,
  statusLabel,
  pluginLabel,
  allPluginsLabel,
}: StatusPluginFilterProps) {
  return (
    <div className="flex flex-wrap items-center justify-between gap-3">
      <fieldset className="quorvel-chips" aria-label={statusLabel}>
        {statuses.map(({ value, label, count }) => (
          <button key={value} type="button" aria-pressed={value === status} onClick={() => onStatusChange(value)}>
            {label} {count !== undefined && <span className="ml-0.5 opacity-80 tabular-nums">{count}</span>}
          </button>
        ))}
      </fieldset>
      {/* biome-ignore lint/a11y/noLabelWithoutControl: the select box's button is the control. */}
      <label className="flex items-center gap-2">
        <span className="text-label text-muted">{pluginLabel}</span>
        <StringSelectBox
          ariaLabel={pluginLabel}
          options={[{ value: 'all', label: allPluginsLabel }, ...plugins]}
          value={plugin}
          onChange={onPluginChange}
          className="max-w-56 min-w-32"
          fitContent
        />
      </label>
    </div>
  );
}
