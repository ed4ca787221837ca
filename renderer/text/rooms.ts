// Which texts come with which room of the application: those of `application` with the first load, the others when a
// workspace asks for them.
import { account } from './catalog/account';
import { actions } from './catalog/actions';
import { activity } from './catalog/activity';
import { agent } from './catalog/agent';
import { animationWs } from './catalog/animationWs';
import { auth } from './catalog/auth';
import { availability } from './catalog/availability';
import { bake } from './catalog/bake';
import { bakeStatus } from './catalog/bakeStatus';
import { billing } from './catalog/billing';
import { categories } from './catalog/categories';
import { categoryBlurb } from './catalog/categoryBlurb';
import { channelStatus } from './catalog/channelStatus';
import { checkoutTitle } from './catalog/checkoutTitle';
import { code } from './catalog/code';
import { common } from './catalog/common';
import { conversationHistory } from './catalog/conversationHistory';
import { exportAdapter } from './catalog/exportAdapter';
import { exports } from './catalog/exports';
import { folderCard } from './catalog/folderCard';
import { home } from './catalog/home';
import { importProject } from './catalog/importProject';
import { inputMode } from './catalog/inputMode';
import { inputModeDesc } from './catalog/inputModeDesc';
import { library } from './catalog/library';
import { localPlugins } from './catalog/localPlugins';
import { media } from './catalog/media';
import { nav } from './catalog/nav';
import { newChannel } from './catalog/newChannel';
import { newFolder } from './catalog/newFolder';
import { newProject } from './catalog/newProject';
import { outputKind } from './catalog/outputKind';
import { overview } from './catalog/overview';
import { production } from './catalog/production';
import { profile } from './catalog/profile';
import { projectCard } from './catalog/projectCard';
import { projectCover } from './catalog/projectCover';
import { projectDetail } from './catalog/projectDetail';
import { projectPlugins } from './catalog/projectPlugins';
import { projectSettings } from './catalog/projectSettings';
import { projectStatus } from './catalog/projectStatus';
import { projects } from './catalog/projects';
import { projectTabs } from './catalog/projectTabs';
import { quantity } from './catalog/quantity';
import { queue } from './catalog/queue';
import { queueStatus } from './catalog/queueStatus';
import { recents } from './catalog/recents';
import type { TextRows } from './catalog/rows';
import { settings } from './catalog/settings';
import { sort } from './catalog/sort';
import { spriteEditor } from './catalog/spriteEditor';
import { starred } from './catalog/starred';
import { unsavedWork } from './catalog/unsavedWork';
import { viewport } from './catalog/viewport';
import { workspace } from './catalog/workspace';
import { account as accountLiterals } from './literals/account';
import { agents as agentLiterals } from './literals/agents';
import { code as codeLiterals } from './literals/code';
import { media as mediaLiterals } from './literals/media';
import { projects as projectLiterals } from './literals/projects';
import { publicPages as publicPageLiterals } from './literals/publicPages';
import type { FeatureLiterals } from './literals/rows';
import { shell as shellLiterals } from './literals/shell';
import { sprite as spriteLiterals } from './literals/sprite';
import { threeD as threeDLiterals } from './literals/threeD';

interface RoomRows {
  /** By group: a text's key is its group, a dot and its name there. Rooms may share a group. */
  keyed: TextRows;
  /** Texts that screens write in place. */
  literals: readonly FeatureLiterals[];
}

/** Saving a file of the project, which several rooms offer. */
const { savedLocally, destination, thisWorkChannelFolder, localProjectsOnly, chooseFolder, browse, noFolderSelected } =
  production;
const saving = {
  savedLocally,
  destination,
  thisWorkChannelFolder,
  localProjectsOnly,
  chooseFolder,
  browse,
  noFolderSelected,
};

/** How a generation may end or wait, also where its workspace isn't open: in the queue, in a conversation. */
const { resultUnconfirmed, requestUnanswered, endedWithoutResult } = media;

export const textRooms = {
  application: {
    keyed: {
      media: { resultUnconfirmed, requestUnanswered, endedWithoutResult },
      quantity,
      billing,
      common,
      projectCover,
      nav,
      settings,
      auth,
      home,
      projectCard,
      queueStatus,
      categories,
      sort,
      projects,
      recents,
      library,
      queue,
      projectDetail,
      projectPlugins,
      projectSettings,
      actions,
      localPlugins,
      workspace,
      newProject,
      importProject,
      account,
      ...unsavedWork,
    },
    literals: [shellLiterals, publicPageLiterals, accountLiterals, projectLiterals],
  },
  /** Pictures, sprites, icons and sounds that the service makes. */
  media: {
    keyed: {
      media,
      production: { savedLocally: production.savedLocally },
      spriteEditor: { openFailed: spriteEditor.openFailed },
    },
    literals: [mediaLiterals],
  },
  agents: { keyed: { agent, conversationHistory, production: saving }, literals: [agentLiterals] },
  code: { keyed: { code }, literals: [codeLiterals] },
  sprite: { keyed: { spriteEditor }, literals: [spriteLiterals] },
  threeD: { keyed: { production, animationWs, viewport, bake }, literals: [threeDLiterals] },
  /** What no screen shows now. Nobody loads it. */
  spare: {
    keyed: {
      projectTabs,
      profile,
      activity,
      projectStatus,
      channelStatus,
      bakeStatus,
      starred,
      availability,
      exports,
      overview,
      newChannel,
      folderCard,
      inputMode,
      inputModeDesc,
      outputKind,
      exportAdapter,
      categoryBlurb,
      newFolder,
      checkoutTitle,
    },
    literals: [],
  },
} as const satisfies Record<string, RoomRows>;

export type TextRoom = keyof typeof textRooms;
