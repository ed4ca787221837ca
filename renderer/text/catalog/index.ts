import { account } from './account';
import { actions } from './actions';
import { activity } from './activity';
import { agent } from './agent';
import { animationWs } from './animationWs';
import { auth } from './auth';
import { availability } from './availability';
import { bake } from './bake';
import { bakeStatus } from './bakeStatus';
import { billing } from './billing';
import { categories } from './categories';
import { categoryBlurb } from './categoryBlurb';
import { channelStatus } from './channelStatus';
import { checkoutTitle } from './checkoutTitle';
import { code } from './code';
import { common } from './common';
import { conversationHistory } from './conversationHistory';
import { exportAdapter } from './exportAdapter';
import { exports } from './exports';
import { folderCard } from './folderCard';
import { home } from './home';
import { importProject } from './importProject';
import { inputMode } from './inputMode';
import { inputModeDesc } from './inputModeDesc';
import { library } from './library';
import { localPlugins } from './localPlugins';
import { media } from './media';
import { nav } from './nav';
import { newChannel } from './newChannel';
import { newFolder } from './newFolder';
import { newProject } from './newProject';
import { outputKind } from './outputKind';
import { overview } from './overview';
import { production } from './production';
import { profile } from './profile';
import { projectCard } from './projectCard';
import { projectCover } from './projectCover';
import { projectDetail } from './projectDetail';
import { projectPlugins } from './projectPlugins';
import { projectSettings } from './projectSettings';
import { projectStatus } from './projectStatus';
import { projects } from './projects';
import { projectTabs } from './projectTabs';
import { quantity } from './quantity';
import { queue } from './queue';
import { queueStatus } from './queueStatus';
import { recents } from './recents';
import type { TextRows } from './rows';
import { settings } from './settings';
import { sort } from './sort';
import { spriteEditor } from './spriteEditor';
import { starred } from './starred';
import { viewport } from './viewport';
import { workspace } from './workspace';

/** All keyed texts of the interface: a text's key is its group, a dot and its name there. */
export const catalogRows: TextRows = {
  quantity,
  checkoutTitle,
  conversationHistory,
  billing,
  common,
  projectCover,
  nav,
  projectTabs,
  profile,
  activity,
  settings,
  auth,
  home,
  projectCard,
  projectStatus,
  channelStatus,
  queueStatus,
  bakeStatus,
  categories,
  sort,
  projects,
  recents,
  starred,
  library,
  availability,
  queue,
  exports,
  projectDetail,
  projectPlugins,
  overview,
  projectSettings,
  newChannel,
  actions,
  folderCard,
  inputMode,
  inputModeDesc,
  outputKind,
  exportAdapter,
  categoryBlurb,
  localPlugins,
  spriteEditor,
  workspace,
  bake,
  media,
  production,
  code,
  agent,
  animationWs,
  viewport,
  newProject,
  newFolder,
  importProject,
  account,
};
