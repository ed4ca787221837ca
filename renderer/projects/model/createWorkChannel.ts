/*
 * Checks a request for a new work channel against the plugin catalogue, then builds the record and
 * saves it. Each check throws before anything is stored.
 */
import type { AppServices } from '../../core/services';
import { createWorkChannelRecord, type NewWorkChannel, type WorkChannel } from './workChannel';

/** Adds a work channel for a plugin that the catalogue offers. */
export async function createWorkChannel(
  { plugins, workChannels }: Pick<AppServices, 'plugins' | 'workChannels'>,
  { pluginType, inputMode, ...given }: Omit<NewWorkChannel, 'category'>,
): Promise<WorkChannel> {
  // A name of spaces only counts as empty, and the trimmed name is the one saved.
  const name = given.name.trim();
  if (name === '') throw new Error('WorkChannel name is required.');
  const plugin = await plugins.getByPluginType(pluginType);
  if (!plugin) throw new Error(`Unknown plugin type: ${pluginType}`);
  const { displayName, availability, manifest } = plugin;
  // Only 'disabled' stops the creation; other values of the availability pass.
  if (availability === 'disabled') throw new Error(`${displayName} is not available on this server.`);
  if (!manifest.supportedInputModes.includes(inputMode)) {
    throw new Error(`Input mode "${inputMode}" is not supported by ${displayName}.`);
  }
  // Callers can't give a category, so it can't contradict the plugin's.
  const { category } = plugin;
  return workChannels.save(
    createWorkChannelRecord({ ...given, name, category, pluginType: plugin.pluginType, inputMode }),
  );
}
