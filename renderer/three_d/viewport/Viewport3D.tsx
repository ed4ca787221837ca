// A model, or several on a stage, well lit, with the tools to look at it from all sides.
import './viewport.css';
import { Box, Contrast, Grid3x3, type LucideIcon, Rotate3d, Sun } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { loadTexts, useTranslation } from '../../text';
import { IconButton, SelectBox, Spinner } from '../../ui';
import { LightingPopover } from './LightingPopover';
import { OrientationGizmo } from './OrientationGizmo';
import { ShadingMenu } from './ShadingMenu';
import { Viewport3DEngine } from './Viewport3DEngine';
import {
  CAMERA_VIEWS,
  type CameraView,
  DEFAULT_LIGHTING,
  DEFAULT_ROUGHNESS,
  DEFAULT_TOGGLES,
  type ModelKind,
  type OrientationAxis,
  type ShadingMode,
  type StagedModel,
  type Vector,
  type ViewportToggles,
} from './viewportOptions';

await loadTexts('threeD');

export interface Viewport3DProps {
  /** Which placeholder stands in for a model. */
  model?: ModelKind;
  modelUrl?: string;
  /** The files of one model share it: they are shown in one size. */
  layoutKey?: string | null;
  label?: string;
  /** Of the framed box, in pixels. */
  height?: number;
  /** Takes the parent's height, without a frame. */
  fill?: boolean;
  cameraViewSelect?: boolean;
  fallbackToMock?: boolean;
  onLoadError?(url: string): void;
  /** Shows these in place of the one model. */
  stagedAssets?: readonly StagedModel[];
  onStageLoadError?(assetId: string, url: string): void;
  onStageAssetSelect?(assetId: string): void;
  onStageAssetTransformChange?(assetId: string, change: { position: Vector }): void;
  /** Each new value brings everything on the stage into view. */
  fitStageKey?: unknown;
}

const TOGGLES: readonly { key: keyof ViewportToggles | 'shading' | 'light'; Icon: LucideIcon }[] = [
  { key: 'grid', Icon: Grid3x3 },
  { key: 'wireframe', Icon: Box },
  { key: 'shading', Icon: Contrast },
  { key: 'turntable', Icon: Rotate3d },
  { key: 'light', Icon: Sun },
];

const capitalised = (name: string) => name.charAt(0).toUpperCase() + name.slice(1);

export function Viewport3D(props: Viewport3DProps) {
  const { modelUrl, layoutKey = null, label = '3D preview', height = 340, fill = false, stagedAssets } = props;
  const { t } = useTranslation();
  const host = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  const shown = useRef<ShownModel>({ layoutKey: null });
  const [engine, setEngine] = useState<Viewport3DEngine | null>(null);
  const [unavailable, setUnavailable] = useState(false);
  const [failedUrl, setFailedUrl] = useState<string | null>(null);
  const [axes, setAxes] = useState<readonly OrientationAxis[]>([]);
  const [loading, setLoading] = useState(Boolean(modelUrl || stagedAssets?.length));
  /** The address that the view was asked for when it last came to rest. */
  const [settledUrl, setSettledUrl] = useState<string | null>(null);
  const [toggles, setToggles] = useState(DEFAULT_TOGGLES);
  const [lighting, setLighting] = useState(DEFAULT_LIGHTING);
  const [shading, setShading] = useState<ShadingMode>('pbr');
  const [roughness, setRoughness] = useState(DEFAULT_ROUGHNESS);
  const [open, setOpen] = useState({ shading: false, light: false });
  const [view, setView] = useState<CameraView>('front');

  useLayoutEffect(() => {
    latest.current = props;
  });

  useEffect(() => {
    const container = host.current;
    if (!container) return;
    const given = latest.current;
    shown.current = { model: given.model, modelUrl: given.modelUrl, layoutKey: given.layoutKey ?? null };
    let created: Viewport3DEngine;
    try {
      created = new Viewport3DEngine({
        container,
        model: given.model,
        modelUrl: given.stagedAssets ? undefined : given.modelUrl,
        layoutKey: given.layoutKey,
        fallbackToMock: given.fallbackToMock ?? false,
        onLoadingChange: (isLoading) => {
          setLoading(isLoading);
          // Another try, maybe under the same address.
          if (isLoading) setFailedUrl(null);
          else setSettledUrl(latest.current.modelUrl ?? null);
        },
        onLoadError: (url) => {
          setFailedUrl(url);
          latest.current.onLoadError?.(url);
        },
        onStageLoadError: (id, url) => latest.current.onStageLoadError?.(id, url),
        onStageAssetSelect: (id) => latest.current.onStageAssetSelect?.(id),
        onStageAssetTransformChange: (id, change) => latest.current.onStageAssetTransformChange?.(id, change),
      });
    } catch {
      setUnavailable(true);
      return;
    }
    created.setOrientationListener(setAxes);
    const observer = new ResizeObserver(() => created.resize(container.clientWidth, container.clientHeight));
    observer.observe(container);
    setEngine(created);
    return () => {
      observer.disconnect();
      created.setOrientationListener(null);
      created.dispose();
      setEngine(null);
    };
  }, []);

  useShownModels(engine, props, shown);
  useEffect(() => engine?.setGrid(toggles.grid), [engine, toggles.grid]);
  useEffect(() => engine?.setWireframe(toggles.wireframe), [engine, toggles.wireframe]);
  useEffect(() => engine?.setShading(shading), [engine, shading]);
  useEffect(() => engine?.setRoughness(roughness), [engine, roughness]);
  useEffect(() => engine?.setTurntable(toggles.turntable), [engine, toggles.turntable]);
  useEffect(() => engine?.setLighting(lighting), [engine, lighting]);

  const isWaiting =
    !unavailable && (loading || Boolean(layoutKey && !modelUrl) || Boolean(modelUrl && modelUrl !== settledUrl));
  const isPressed = (key: (typeof TOGGLES)[number]['key']) =>
    key === 'shading' || key === 'light' ? open[key] : toggles[key];
  const press = (key: (typeof TOGGLES)[number]['key']) => {
    if (key === 'shading' || key === 'light') setOpen({ ...open, [key]: !open[key] });
    else setToggles({ ...toggles, [key]: !toggles[key] });
  };

  return (
    <div className="viewport" data-fill={fill || undefined} style={fill ? undefined : { height }}>
      {unavailable ? (
        <p className="viewport__message">{t('viewport.webglUnavailable')}</p>
      ) : (
        <div ref={host} className="viewport__surface" />
      )}
      <div className="viewport__toolbar">
        <span className="truncate font-semibold">{label}</span>
        {TOGGLES.map(({ key, Icon }) => (
          <IconButton
            key={key}
            label={t(`viewport.${key}`)}
            icon={<Icon aria-hidden />}
            pressed={isPressed(key)}
            onClick={() => press(key)}
          />
        ))}
        {props.cameraViewSelect && (
          <SelectBox
            ariaLabel={t('viewport.cameraViewAria')}
            options={CAMERA_VIEWS.map((value) => ({ value, label: capitalised(value) }))}
            value={view}
            fitContent
            className="h-control-sm text-label"
            onChange={(next) => {
              setView(next);
              engine?.setCameraView(next);
            }}
          />
        )}
      </div>
      {failedUrl !== null && failedUrl === modelUrl && (
        <p role="alert" className="viewport__error">
          {t('viewport.loadFailed')}
        </p>
      )}
      {isWaiting && (
        <div role="status" className="viewport__loading">
          <Spinner label="" />
          {t('viewport.loadingModel')}
        </div>
      )}
      {!unavailable && (
        <OrientationGizmo
          axes={axes}
          onSnap={(id, sign) => engine?.snapToAxis(id, sign)}
          onReset={() => engine?.resetView()}
        />
      )}
      {open.shading && (
        <ShadingMenu
          mode={shading}
          roughness={roughness}
          onMode={setShading}
          onRoughness={setRoughness}
          onClose={() => setOpen({ ...open, shading: false })}
        />
      )}
      {open.light && (
        <LightingPopover
          lighting={lighting}
          onChange={setLighting}
          onClose={() => setOpen({ ...open, light: false })}
        />
      )}
    </div>
  );
}

interface ShownModel {
  model?: ModelKind;
  modelUrl?: string;
  layoutKey: string | null;
}

/**
 * Hands on what is to be shown, where it isn't what `shown` holds. The one model leaves before a stage is set, since its
 * address ends every stage.
 */
function useShownModels(
  engine: Viewport3DEngine | null,
  props: Viewport3DProps,
  shown: React.RefObject<ShownModel>,
): void {
  const { model, modelUrl, layoutKey = null, stagedAssets, fitStageKey } = props;
  const wasStaged = useRef(false);
  useLayoutEffect(() => {
    if (!engine) return;
    const before = shown.current;
    shown.current = { model, modelUrl, layoutKey };
    if (before.modelUrl !== modelUrl || before.layoutKey !== layoutKey) engine.setModelUrl(modelUrl, layoutKey);
    if (before.model !== model && model !== undefined) engine.setModel(model);
  }, [engine, model, modelUrl, layoutKey, shown]);
  useLayoutEffect(() => {
    if (!engine) return;
    if (stagedAssets) engine.setStage(stagedAssets);
    else if (wasStaged.current) engine.setStage(null);
    wasStaged.current = stagedAssets !== undefined;
  }, [engine, stagedAssets]);
  useEffect(() => {
    if (fitStageKey !== undefined && fitStageKey !== null) engine?.fitStage();
  }, [engine, fitStageKey]);
}
