// Draws the controls that configurations name. Most of them keep their state to themselves.
import { type ComponentType, useState } from 'react';
import { CreditCostLabel } from '../../../plugins/workspace-kit/GenerateButton';
import { useTranslation } from '../../../text';
import { Badge, Button, mapInOrder, RangeInput, TextInput } from '../../../ui';
import { useConfigLabel } from '../configLabels';
import { Field, SegmentedField } from '../Field';
import { PlaceholderPicture } from '../PlaceholderPicture';
import { LabelledSelect, ReadinessList, SwitchRow } from '../pieces';
import { ColorWheel } from './ColorWheel';
import type { ControlGroupSpec, ControlReports, ControlSpec } from './controlSpec';
import { NumericSliderField } from './NumericSliderField';

type Kind = ControlSpec['kind'];
type ControlProps<K extends Kind = Kind> = ControlReports & { spec: Extract<ControlSpec, { kind: K }> };

function SliderControl({ spec, onSliderCommit }: ControlProps<'slider'>) {
  const { label, unit } = spec;
  const name = useConfigLabel()(label);
  const [value, setValue] = useState(spec.value ?? 50);
  const finish = (last: number) => onSliderCommit?.(label, last, { final: true });
  return (
    <div className="production-field">
      <div className="production-between">
        <span className="production-field__label">{name}</span>
        <NumericSliderField
          value={value}
          unit={unit}
          min={0}
          max={100}
          step={1}
          decimals={0}
          ariaLabel={`${name} value`}
          onCommit={(next) => {
            setValue(next);
            finish(next);
          }}
        />
      </div>
      <RangeInput
        aria-label={name}
        min={0}
        max={100}
        value={value}
        onChange={({ target }) => {
          setValue(target.valueAsNumber);
          onSliderCommit?.(label, target.valueAsNumber);
        }}
        onPointerUp={({ currentTarget }) => finish(currentTarget.valueAsNumber)}
        onKeyUp={({ key }) => {
          if (key === 'Enter' || key === ' ') finish(value);
        }}
      />
    </div>
  );
}

function SegmentedControl({ spec: { label, options } }: ControlProps<'segmented'>) {
  const translate = useConfigLabel();
  const [value, setValue] = useState(options[0] ?? '');
  return (
    <SegmentedField
      label={translate(label)}
      options={options.map((option) => ({ value: option, label: translate(option) }))}
      value={value}
      onChange={setValue}
    />
  );
}

function SelectControl({ spec: { label, options } }: ControlProps<'select'>) {
  const [value, setValue] = useState(options[0] ?? '');
  return <LabelledSelect label={useConfigLabel()(label)} options={options} value={value} onChange={setValue} />;
}

function ChipsControl({ spec: { label, options } }: ControlProps<'chips'>) {
  const translate = useConfigLabel();
  const [on, setOn] = useState<readonly string[]>(options.slice(0, 1));
  const toggle = (option: string) =>
    setOn(on.includes(option) ? on.filter((other) => other !== option) : [...on, option]);
  return (
    <Field label={translate(label)}>
      <div className="production-pills">
        {options.map((option) => (
          <button key={option} type="button" aria-pressed={on.includes(option)} onClick={() => toggle(option)}>
            {translate(option)}
          </button>
        ))}
      </div>
    </Field>
  );
}

function MaterialsControl({ spec: { label, options } }: ControlProps<'materials'>) {
  const translate = useConfigLabel();
  const [value, setValue] = useState(options[0]);
  return (
    <Field label={translate(label)}>
      <div className="production-pills">
        {options.map((option) => (
          <button key={option} type="button" aria-pressed={option === value} onClick={() => setValue(option)}>
            <i aria-hidden className="production-metal" />
            {translate(option)}
          </button>
        ))}
      </div>
    </Field>
  );
}

function SwatchesControl({ spec: { label, colors } }: ControlProps<'swatches'>) {
  const [value, setValue] = useState(colors[0]);
  return (
    <Field label={useConfigLabel()(label)}>
      <div className="flex flex-wrap gap-2">
        {colors.map((color) => (
          <button
            key={color}
            type="button"
            className="production-swatch"
            aria-label={color}
            aria-pressed={color === value}
            style={{ background: color }}
            onClick={() => setValue(color)}
          />
        ))}
      </div>
    </Field>
  );
}

function ColorWheelControl({ spec: { label, ...color } }: ControlProps<'colorwheel'>) {
  return (
    <Field label={useConfigLabel()(label)}>
      <ColorWheel {...color} />
    </Field>
  );
}

function TextureListControl({ spec: { label, items } }: ControlProps<'texturelist'>) {
  const translate = useConfigLabel();
  return (
    <div className="production-field">
      {label && <span className="production-field__label">{translate(label)}</span>}
      <ul className="production-list">
        {items.map(({ name, meta }) => (
          <li key={name}>
            <span aria-hidden>▤</span>
            <span className="flex-1 truncate">{name}</span>
            {meta && <span className="text-caption text-subtle">{meta}</span>}
          </li>
        ))}
      </ul>
    </div>
  );
}

function PresetsControl({ spec: { label, options } }: ControlProps<'presets'>) {
  const translate = useConfigLabel();
  return (
    <Field label={translate(label)}>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(92px,1fr))] gap-2">
        {options.map((option) => (
          <li key={option} className="production-card">
            <PlaceholderPicture />
            <span>{translate(option)}</span>
          </li>
        ))}
      </ul>
    </Field>
  );
}

function NumberControl({ spec: { label, placeholder = '0', unit } }: ControlProps<'number'>) {
  const name = useConfigLabel()(label);
  return (
    <Field label={name}>
      <span className="flex items-center gap-2">
        <TextInput size="sm" className="w-24" aria-label={name} placeholder={placeholder} />
        {unit && <span className="text-caption text-subtle">{unit}</span>}
      </span>
    </Field>
  );
}

function ToggleControl({ spec }: ControlProps<'toggle'>) {
  const [on, setOn] = useState(spec.on ?? false);
  return <SwitchRow label={useConfigLabel()(spec.label)} checked={on} onChange={setOn} />;
}

function ActionControl({ spec: { label, primary, creditCost }, onAction }: ControlProps<'action'>) {
  const content = <CreditCostLabel creditCost={creditCost}>{useConfigLabel()(label)}</CreditCostLabel>;
  if (!onAction) return <div className="production-box">{content}</div>;
  return (
    <Button className="w-full" variant={primary ? undefined : 'subtle'} onClick={() => onAction(label)}>
      {content}
    </Button>
  );
}

function UploadControl({ spec: { label, hint } }: ControlProps<'upload'>) {
  const translate = useConfigLabel();
  return (
    <Field label={translate(label)}>
      <div className="production-box" data-empty>
        <span aria-hidden>⬆</span>
        {translate('production.uploadTexturePattern')}
        <small>{translate(hint ?? 'production.mockNoUpload')}</small>
      </div>
    </Field>
  );
}

function HintControl({ spec: { text } }: ControlProps<'hint'>) {
  return <p className="production-hint">{useConfigLabel()(text)}</p>;
}

const ReadinessControl = ({ spec: { items } }: ControlProps<'readiness'>) => <ReadinessList items={items} />;

const AVAILABILITY = {
  available: { text: 'production.availInPool', tone: 'success' },
  compatible: { text: 'production.availCompatible', tone: 'success' },
  verify: { text: 'production.availVerify', tone: 'warning' },
  restricted: { text: 'production.availRestricted', tone: 'danger' },
} as const;

function AvailabilityControl({ spec: { state } }: ControlProps<'availability'>) {
  const { t } = useTranslation();
  const { text, tone } = AVAILABILITY[state] ?? AVAILABILITY.available;
  return (
    <div>
      <Badge tone={tone} className="max-w-full">
        {t(text)}
      </Badge>
    </div>
  );
}

const CONTROLS: { [K in Kind]: ComponentType<ControlProps<K>> } = {
  slider: SliderControl,
  segmented: SegmentedControl,
  select: SelectControl,
  chips: ChipsControl,
  swatches: SwatchesControl,
  colorwheel: ColorWheelControl,
  materials: MaterialsControl,
  texturelist: TextureListControl,
  presets: PresetsControl,
  number: NumberControl,
  toggle: ToggleControl,
  action: ActionControl,
  upload: UploadControl,
  hint: HintControl,
  readiness: ReadinessControl,
  availability: AvailabilityControl,
};

/** One control; nothing for a kind that doesn't exist. */
export function ControlRenderer(props: ControlProps) {
  const Control = CONTROLS[props.spec.kind] as ComponentType<ControlProps> | undefined;
  return Control ? <Control {...props} /> : null;
}

interface ControlGroupProps extends ControlReports {
  group: ControlGroupSpec;
  hideTitle?: boolean;
}

export function ControlGroup({ group: { title, controls }, hideTitle = false, ...reports }: ControlGroupProps) {
  const translate = useConfigLabel();
  return (
    // Another group's controls don't take over the state of these.
    <section key={title} className="production-group">
      {title && !hideTitle && <h3 className="text-label font-semibold">{translate(title)}</h3>}
      {mapInOrder(controls, (spec) => (
        <ControlRenderer spec={spec} {...reports} />
      ))}
    </section>
  );
}
