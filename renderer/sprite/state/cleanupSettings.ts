/*
 * Describes the settings of three cleanups, de-aliasing, color key and alpha fix, together with
 * the frames they are meant for and whether a preview is shown. Each cleanup has its own switch,
 * intensity and response curve, so one can be changed without touching the others. The defaults
 * come from a function that puts the three groups together.
 */
import { defaultColorKeyCurve, defaultDeAliasCurve, presetCurve, type ResponseCurve } from '../document/responseCurve';
import type { Point } from '../document/spriteProject';

export interface DeAliasSettings {
  enabled: boolean;
  mode: 'grid' | 'neighbor';
  /** 0: detected. */
  gridScale: number;
  sampling: 'mode' | 'median';
  edgeContrast: number;
  intensity: number;
  curve: ResponseCurve;
}

export interface ColorKeySettings {
  enabled: boolean;
  color: string;
  hueRange: number;
  satRange: number;
  valRange: number;
  contiguous: boolean;
  /** Where the flood fill of a contiguous key begins. */
  seed: Point | null;
  /** The next click on the canvas picks the colour. */
  picking: boolean;
  intensity: number;
  curve: ResponseCurve;
}

export interface AlphaFixSettings {
  enabled: boolean;
  cut: number;
  solid: number;
  forceColor: boolean;
  colorSource: 'neighbor' | 'fixed';
  color: string;
  intensity: number;
  curve: ResponseCurve;
}

export interface CleanupSettings {
  deAlias: DeAliasSettings;
  colorKey: ColorKeySettings;
  alphaFix: AlphaFixSettings;
  scope: 'current' | 'selected' | 'all';
  preview: boolean;
}

/**
 * A function and not a constant, so that each caller gets new objects and can't change another's
 * defaults. All three cleanups start switched off, though the preview is on.
 */
export const defaultCleanupSettings = (): CleanupSettings => ({
  deAlias: {
    enabled: false,
    mode: 'neighbor',
    gridScale: 0,
    sampling: 'mode',
    edgeContrast: 40,
    intensity: 1,
    curve: defaultDeAliasCurve(),
  },
  colorKey: {
    enabled: false,
    color: '#00ff00',
    hueRange: 12,
    satRange: 0.2,
    valRange: 0.2,
    contiguous: false,
    seed: null,
    picking: false,
    intensity: 1,
    curve: defaultColorKeyCurve(),
  },
  alphaFix: {
    enabled: false,
    cut: 0.25,
    solid: 0.75,
    forceColor: false,
    colorSource: 'neighbor',
    color: '#000000',
    intensity: 1,
    curve: presetCurve('hard'),
  },
  scope: 'current',
  preview: true,
});
