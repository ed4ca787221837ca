// The code folders and layouts of this run of the application. They are created with the workbench, and outlive it.
import { AccountPlaces } from '../../core/accountPlaces';
import type { AppServices } from '../../core/services';
import type { CodeWorkspaceScope } from '../model/codeServices';
import { OpenCodeFolder, type OpenFolderPlace } from './openCodeFolder';
import { WorkbenchLayout } from './workbenchLayout';

export const codeFolders = new AccountPlaces<{ place: OpenFolderPlace; services: AppServices }, OpenCodeFolder>(
  ({ place: { projectId, pluginType, rootPath } }) => JSON.stringify([projectId, pluginType, rootPath]),
  ({ place, services }) => new OpenCodeFolder(place, services),
);

/** One for each workbench, whichever folder it shows. */
export const codeLayouts = new AccountPlaces<{ scope: CodeWorkspaceScope; services: AppServices }, WorkbenchLayout>(
  ({ scope: { projectId, pluginType } }) => JSON.stringify([projectId, pluginType]),
  ({ scope, services }) => new WorkbenchLayout(services.codeWorkspaceState, scope),
);
