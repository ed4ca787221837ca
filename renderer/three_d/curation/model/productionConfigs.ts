// What each library plugin shows and offers. Labels are keys of texts, or English with its texts in the catalogue.
import { type PluginTypeIn, rowOfPlugin } from '../../../core/plugins/pluginTypes';
import type { CurationKind } from '../../../projects/model/pluginDefinition';
import { desktopAssetPath } from '../../../ui';
import type { ControlGroupSpec } from '../../kit/controls/controlSpec';
import type { ReadinessItem } from '../../kit/pieces';

interface CurationInputSpec {
  reference?: boolean;
  prompt?: boolean;
  promptHelp?: string;
  styleFamily?: boolean;
  /** Each list that is there has its control; the first entry is chosen at the start. */
  styleProfiles?: readonly string[];
  complianceProfiles?: readonly string[];
  creationModes?: readonly string[];
  /** What the main button does, and the other one where there is one. */
  actions?: readonly string[];
  /** Where the plugin itself names no price. */
  creditCost?: number;
  helpers?: readonly string[];
  generationGroups?: readonly ControlGroupSpec[];
}

interface LibrarySubcategorySpec {
  id: string;
  label: string;
  cardLabel?: string;
  cards?: number;
}

interface LibraryCategorySpec {
  id: string;
  label: string;
  subs: readonly LibrarySubcategorySpec[];
}

export interface ProductionExportConfig {
  targets?: readonly string[];
  formats?: readonly string[];
  textureResolutions?: readonly string[];
  lods?: readonly string[];
  /** Whether the applied animation can go along. */
  animation?: boolean;
  presets?: readonly string[];
  readiness?: readonly ReadinessItem[];
}

interface TabFields {
  input: { input?: CurationInputSpec };
  characterPreset: { styleProfiles?: readonly string[]; complianceProfiles?: readonly string[] };
  library: { library?: readonly LibraryCategorySpec[] };
  browser: {
    search?: boolean;
    chips?: readonly string[];
    groups?: readonly { title: string; chips: readonly string[] }[];
    cards?: number;
    cardLabel?: string;
  };
  export: { export?: ProductionExportConfig };
  history: object;
  reference: object;
  prompt: object;
  pipeline: object;
}

/** A tab of a kind, or of any. */
export type ProductionTabSpec<Kind extends keyof TabFields = keyof TabFields> = {
  [K in Kind]: { id: string; label: string; kind: K } & TabFields[K];
}[Kind];

interface ProductionConfig {
  curationKind: CurationKind;
  /** What a new session begins with. */
  modelUrl?: string;
  viewportLabel: string;
  mainTabs: readonly ProductionTabSpec[];
  export: ProductionExportConfig;
}

const CREATION_MODES = ['Prompt Only', 'Prompt + Reference Image', 'Manual Start'];
const STYLE_PROFILES = ['Auto', 'ANI Modern', 'PBR Realistic', 'STL Casual'];
const COMPLIANCE_PROFILES = ['Safe', 'Adult Full'];
const EXPORTED_FILES = {
  formats: ['OBJ', 'FBX'],
  textureResolutions: ['Native', '2K', '1K'],
  lods: ['Native', 'LOD1', 'LOD2'],
};

/** [id, label, what its cards are called] */
const sub = (id: string, label: string, cardLabel: string) => ({ id, label, cardLabel });
const CHARACTER_LIBRARY: readonly LibraryCategorySpec[] = [
  { id: 'baseBody', label: 'Base Body', subs: [sub('type', 'Type', 'Body'), sub('skin', 'Skin', 'Skin')] },
  {
    id: 'hair',
    label: 'Hair',
    subs: [sub('complete', 'Complete', 'Hair'), sub('modular', 'Modular', 'Hair part')],
  },
  {
    id: 'makeup',
    label: 'Makeup',
    subs: [
      sub('preset', 'Preset', 'Look'),
      sub('face', 'Face', 'Face makeup'),
      sub('eyes', 'Eyes', 'Eye makeup'),
      sub('lips', 'Lips', 'Lip'),
      sub('brow', 'Brow', 'Brow mesh'),
      sub('lash', 'Lash', 'Lash mesh'),
    ],
  },
  {
    id: 'outfit',
    label: 'Outfit',
    subs: [
      sub('top', 'Top', 'Top'),
      sub('bottom', 'Bottom', 'Bottom'),
      sub('outer', 'Outer', 'Outer'),
      sub('full', 'Full', 'Outfit'),
    ],
  },
  {
    id: 'accessory',
    label: 'Accessory',
    subs: ['Head', 'Face', 'Hand', 'Back'].map((place) => sub(place.toLowerCase(), place, 'Accessory')),
  },
  {
    id: 'motion',
    label: 'Motion',
    subs: ['Idle', 'Walk', 'Action'].map((motion) => sub(motion.toLowerCase(), motion, 'Motion')),
  },
];

const CHARACTER: ProductionConfig = {
  curationKind: 'character',
  modelUrl: desktopAssetPath('models/character.fbx'),
  viewportLabel: 'Character viewport',
  mainTabs: [
    {
      id: 'input',
      label: 'production.tabInput',
      kind: 'input',
      input: {
        reference: true,
        prompt: true,
        promptHelp: 'Describe the character to curate from the QUORVEL 3D library.',
        styleFamily: true,
        styleProfiles: STYLE_PROFILES,
        complianceProfiles: COMPLIANCE_PROFILES,
        creationModes: CREATION_MODES,
        actions: ['Generate / Curate Candidate', 'Load Default Character / Manual Build'],
        creditCost: 25,
        helpers: [
          'Uses accessible local asset pool',
          'Library packs may need download first',
          'Outputs are provisional in reference build',
        ],
      },
    },
    {
      id: 'characterPreset',
      label: 'Character Preset',
      kind: 'characterPreset',
      styleProfiles: STYLE_PROFILES,
      complianceProfiles: COMPLIANCE_PROFILES,
    },
    { id: 'library', label: 'production.tabLibrary', kind: 'library', library: CHARACTER_LIBRARY },
  ],
  export: {
    targets: ['Unity', 'Godot', 'Unreal', 'Roblox', 'Blender'],
    ...EXPORTED_FILES,
    animation: true,
    presets: ['Default', 'Mobile', 'High Fidelity'],
    readiness: [
      { label: 'Required parts selected', state: 'warn' },
      { label: 'Texture set ready', state: 'pending' },
      { label: 'Bake required', state: 'pending' },
    ],
  },
};

/** Props and scenes ask for less than characters do. */
const simpleInput = (promptHelp: string, mainAction: string): ProductionTabSpec<'input'> => ({
  id: 'input',
  label: 'production.tabInput',
  kind: 'input',
  input: {
    reference: true,
    prompt: true,
    promptHelp,
    creationModes: CREATION_MODES,
    actions: [mainAction, 'Manual Build'],
    creditCost: 20,
    helpers: ['Uses accessible asset pool', 'Outputs are provisional'],
  },
});

const ENGINES = ['Unity', 'Godot', 'Unreal', 'Blender'];

const PROP: ProductionConfig = {
  curationKind: 'prop',
  viewportLabel: 'Prop viewport',
  mainTabs: [
    simpleInput('Describe the prop to curate from the QUORVEL 3D library.', 'Generate / Curate Candidate'),
    {
      id: 'library',
      label: 'production.tabLibrary',
      kind: 'browser',
      search: true,
      chips: ['All', 'Owned', 'New'],
      cards: 8,
      cardLabel: 'Prop',
    },
    {
      id: 'category',
      label: 'Category',
      kind: 'browser',
      chips: ['Weapon', 'Furniture', 'Nature', 'Container'],
      cards: 6,
      cardLabel: 'Prop',
    },
    {
      id: 'variant',
      label: 'Variant',
      kind: 'browser',
      chips: ['Clean', 'Worn', 'Damaged'],
      cards: 6,
      cardLabel: 'Variant',
    },
  ],
  export: {
    targets: ENGINES,
    ...EXPORTED_FILES,
    presets: ['Default', 'Mobile'],
    readiness: [
      { label: 'Mesh selected', state: 'warn' },
      { label: 'Material assigned', state: 'pending' },
    ],
  },
};

const ENVIRONMENT: ProductionConfig = {
  curationKind: 'environment',
  viewportLabel: 'Environment viewport',
  mainTabs: [
    simpleInput('Describe the scene to curate from the QUORVEL 3D library.', 'Generate / Curate Scene'),
    {
      id: 'biome',
      label: 'Biome',
      kind: 'browser',
      chips: ['Forest', 'Desert', 'Snow', 'Urban'],
      cards: 6,
      cardLabel: 'Biome',
    },
    {
      id: 'modules',
      label: 'Modules',
      kind: 'browser',
      search: true,
      chips: ['Floor', 'Wall', 'Roof', 'Prop'],
      cards: 8,
      cardLabel: 'Part',
    },
    {
      id: 'layout',
      label: 'Layout',
      kind: 'browser',
      chips: ['Candidate A', 'Candidate B', 'Candidate C'],
      cards: 4,
      cardLabel: 'Layout',
    },
  ],
  export: {
    targets: ENGINES,
    ...EXPORTED_FILES,
    presets: ['Default', 'Streaming'],
    readiness: [
      { label: 'Layout chosen', state: 'warn' },
      { label: 'Modular parts resolved', state: 'pending' },
    ],
  },
};

const CONFIGS: Readonly<Record<Exclude<PluginTypeIn<'three_d'>, 'three_d.ai_maker'>, ProductionConfig>> = {
  'three_d.character_curation': CHARACTER,
  'three_d.prop_curation': PROP,
  'three_d.environment_curation': ENVIRONMENT,
};

export const getProductionConfig = (pluginType: string): ProductionConfig =>
  rowOfPlugin(CONFIGS, pluginType) ?? CHARACTER;
