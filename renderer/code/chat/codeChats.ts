import { type ChatContext, chatScopeKey } from '../../agents/sessions/chatSession';
import { AccountPlaces } from '../../core/accountPlaces';
import type { AppServices } from '../../core/services';
import { CodeChat } from './codeChat';

interface Place {
  context: ChatContext;
  services: Pick<AppServices, 'chatSessions' | 'codeAgent' | 'unifiedCodeAgent'>;
}

/** The code chats of this run of the application. They are created with the workbench, and outlive it. */
export const codeChats = new AccountPlaces<Place, CodeChat>(
  ({ context }) => chatScopeKey(context),
  ({ context, services }) => new CodeChat(services, context),
);
