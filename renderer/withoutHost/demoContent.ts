// The projects that a plain browser shows.
import { parseAsset } from '../projects/model/asset';
import { parseFolder } from '../projects/model/folder';
import { parseProject } from '../projects/model/project';
import { parseQueueJob } from '../projects/model/queueJob';
import { parseWorkChannel } from '../projects/model/workChannel';

const schemaVersion = 1;

const audit = (createdAt: string, updatedAt = createdAt) => ({ createdAt, updatedAt });

const SKYFORGE = { schemaVersion, projectId: 'prj_skyforge' };
const PIXELQUEST = { schemaVersion, projectId: 'prj_pixelquest' };

export const DEMO_PROJECTS = [
  {
    schemaVersion,
    id: SKYFORGE.projectId,
    name: 'Skyforge',
    description: 'A stylized fantasy action game asset project.',
    status: 'active',
    coverKey: 'cover_skyforge',
    settings: { defaultExportAdapter: 'gltf_bundle' },
    audit: audit('2026-05-01T09:00:00.000Z', '2026-06-18T14:20:00.000Z'),
  },
  {
    schemaVersion,
    id: PIXELQUEST.projectId,
    name: 'PixelQuest',
    description: 'A retro 2D pixel-art adventure.',
    status: 'active',
    coverKey: 'cover_pixelquest',
    settings: {},
    audit: audit('2026-04-12T11:30:00.000Z', '2026-06-10T08:05:00.000Z'),
  },
].map(parseProject);

export const DEMO_FOLDERS = [
  {
    ...SKYFORGE,
    id: 'fld_characters',
    parentFolderId: null,
    name: 'Characters',
    color: '#7C5CFF',
    audit: audit('2026-05-02T09:00:00.000Z'),
  },
  {
    ...SKYFORGE,
    id: 'fld_environment',
    parentFolderId: null,
    name: 'Environment',
    color: '#37C2A6',
    audit: audit('2026-05-02T09:05:00.000Z'),
  },
].map(parseFolder);

export const DEMO_WORK_CHANNELS = [
  {
    ...SKYFORGE,
    id: 'wc_hero_concept',
    folderId: 'fld_characters',
    name: 'Hero Concept Art',
    category: 'image',
    pluginType: 'image.artwork',
    inputMode: 'prompt_with_reference',
    status: 'active',
    runRecords: [
      {
        id: 'run_hero_1',
        status: 'completed',
        startedAt: '2026-06-17T09:10:00.000Z',
        finishedAt: '2026-06-17T09:12:00.000Z',
        params: { prompt: 'stylized fantasy hero, front view' },
        producedArtifactIds: ['art_hero_a', 'art_hero_b'],
      },
      {
        id: 'run_hero_2',
        status: 'completed',
        startedAt: '2026-06-18T14:18:00.000Z',
        finishedAt: '2026-06-18T14:20:00.000Z',
        params: { prompt: 'hero portrait, dramatic lighting' },
        producedArtifactIds: ['art_hero_c'],
      },
    ],
    selectedArtifactIds: ['art_hero_c'],
    audit: audit('2026-05-03T10:00:00.000Z', '2026-06-18T14:20:00.000Z'),
  },
  {
    ...SKYFORGE,
    id: 'wc_hero_3d',
    folderId: 'fld_characters',
    name: 'Hero 3D Model',
    category: 'three_d',
    pluginType: 'three_d.ai_maker',
    inputMode: 'prompt_with_reference',
    status: 'draft',
    audit: audit('2026-05-05T13:00:00.000Z'),
  },
  {
    ...SKYFORGE,
    id: 'wc_game_design',
    folderId: null,
    name: 'Game Design Doc',
    category: 'planning',
    pluginType: 'planning.game_planning',
    inputMode: 'document',
    status: 'active',
    audit: audit('2026-05-01T09:30:00.000Z'),
  },
  {
    ...PIXELQUEST,
    id: 'wc_player_sprites',
    folderId: null,
    name: 'Player Sprites',
    category: 'sprite',
    pluginType: 'sprite.sprite',
    inputMode: 'source_image_with_prompt',
    status: 'active',
    audit: audit('2026-04-13T10:00:00.000Z'),
  },
].map(parseWorkChannel);

export const DEMO_ASSETS = [
  {
    ...SKYFORGE,
    id: 'ast_hero_portrait',
    name: 'Hero Portrait v2',
    kind: 'image',
    originPluginType: 'image.artwork',
    tags: ['hero', 'concept'],
    metadata: { width: 1024, height: 1024 },
    audit: audit('2026-06-01T12:00:00.000Z'),
  },
].map(parseAsset);

export const DEMO_JOBS = [
  {
    ...SKYFORGE,
    id: 'job_concept_gen',
    pluginType: 'image.concept_art',
    job: { kind: 'generation', prompt: 'armored fantasy hero, front view' },
    status: 'running',
    progress: 42,
    label: 'Generating concept images',
    audit: audit('2026-06-18T14:18:00.000Z', '2026-06-18T14:20:00.000Z'),
  },
  {
    ...SKYFORGE,
    id: 'job_export_pack',
    job: { kind: 'export', exportAdapter: 'gltf_bundle' },
    status: 'succeeded',
    progress: 100,
    label: 'Export glTF bundle',
    audit: audit('2026-06-17T10:00:00.000Z', '2026-06-17T10:03:00.000Z'),
  },
].map(parseQueueJob);
