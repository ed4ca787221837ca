import type { PluginCatalog } from '../../projects/model/pluginCatalog';
import type { PluginDefinition } from '../../projects/model/pluginDefinition';
import { definePlugin } from './definePlugin';

/** The plugins that work without the server. */
const BUILTIN_PLUGINS: readonly PluginDefinition[] = [
  definePlugin({
    pluginType: 'code.godot',
    displayName: 'Code Editor',
    shortDescription: 'Edit project files with AI assistance and local project context.',
    availability: 'available',
    outputs: [{ key: 'source', label: 'Source', kind: 'code', required: true, multiple: true }],
    manifest: {
      pluginKind: 'authoring',
      supportedInputModes: ['existing_project_context', 'prompt_only'],
      workspaceLayoutType: 'CodeEditorWorkspace',
      supportedExportAdapters: ['source_bundle', 'raw_files'],
    },
  }),
  definePlugin({
    pluginType: 'sprite.sprite_editor',
    displayName: 'Sprite Editor',
    shortDescription: 'Edit APNG/GIF animations frame by frame and export sprite sheets.',
    availability: 'available',
    outputs: [
      { key: 'atlas', label: 'Sprite Sheet', kind: 'spritesheet', required: true, multiple: false },
      { key: 'animation', label: 'Animation', kind: 'image', required: true, multiple: false },
    ],
    manifest: {
      pluginKind: 'authoring',
      supportedInputModes: ['existing_asset', 'manual_start'],
      workspaceLayoutType: 'SpriteEditorWorkspace',
      supportedExportAdapters: ['sprite_atlas', 'image_pack', 'raw_files'],
    },
  }),
];

export class BuiltinPluginRepository implements PluginCatalog {
  async list(): Promise<PluginDefinition[]> {
    return [...BUILTIN_PLUGINS];
  }

  async getByPluginType(pluginType: string): Promise<PluginDefinition | null> {
    return BUILTIN_PLUGINS.find((plugin) => plugin.pluginType === pluginType) ?? null;
  }
}
