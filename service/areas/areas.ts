import type { Area } from '../http/api';
import { agentCardRoutes } from './agentCards';
import { appBotRoutes } from './appBots';
import { avatarRoutes } from './avatars';
import { botSettingRoutes } from './botSettings';
import { botRoutes } from './bots';
import { channelRoutes } from './channels';
import { collectionRoutes } from './collections';
import { commonRoutes } from './common';
import { conversationRoutes } from './conversations';
import { desktopUpdateRoutes } from './desktopUpdates';
import { documentRoutes } from './documents';
import { fileRoutes } from './files';
import { friendRoutes } from './friends';
import { groupMemberRoutes } from './groupMembers';
import { groupRoutes } from './groups';
import { invitationPageRoutes } from './invitationPages';
import { messageRoutes } from './messages';
import { personaRoutes } from './personas';
import { phoneAppRoutes } from './phoneApps';
import { pinRoutes } from './pins';
import { productPageRoutes } from './productPages';
import { qrSignInRoutes } from './qrSignIn';
import { registrationRoutes } from './registration';
import { searchRoutes } from './search';
import { sidebarRoutes } from './sidebar';
import { signInRoutes } from './signIn';
import { singleSignOnRoutes } from './singleSignOn';
import { spaceRoutes } from './spaces';
import { storedSecretRoutes } from './storedSecrets';
import { threadRoutes } from './threads';
import { userRoutes } from './users';
import { voiceRoutes } from './voice';
import { webhookRoutes } from './webhooks';

/** The areas of the REST interface. A new one is a file in this folder and a line here. */
export const AREAS: Area[] = [
  agentCardRoutes,
  appBotRoutes,
  avatarRoutes,
  botRoutes,
  botSettingRoutes,
  channelRoutes,
  collectionRoutes,
  commonRoutes,
  conversationRoutes,
  documentRoutes,
  fileRoutes,
  friendRoutes,
  groupMemberRoutes,
  groupRoutes,
  invitationPageRoutes,
  messageRoutes,
  personaRoutes,
  phoneAppRoutes,
  desktopUpdateRoutes,
  productPageRoutes,
  qrSignInRoutes,
  registrationRoutes,
  pinRoutes,
  searchRoutes,
  sidebarRoutes,
  signInRoutes,
  singleSignOnRoutes,
  spaceRoutes,
  storedSecretRoutes,
  threadRoutes,
  userRoutes,
  voiceRoutes,
  webhookRoutes,
];
