import type { Area } from '../http/api';
import { avatarRoutes } from './avatars';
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
import { qrSignInRoutes } from './qrSignIn';
import { registrationRoutes } from './registration';
import { sidebarRoutes } from './sidebar';
import { signInRoutes } from './signIn';
import { singleSignOnRoutes } from './singleSignOn';
import { spaceRoutes } from './spaces';
import { threadRoutes } from './threads';
import { userRoutes } from './users';

/** The areas of the REST interface. A new one is a file in this folder and a line here. */
export const AREAS: Area[] = [
  avatarRoutes,
  botRoutes,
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
  qrSignInRoutes,
  registrationRoutes,
  pinRoutes,
  sidebarRoutes,
  signInRoutes,
  singleSignOnRoutes,
  spaceRoutes,
  threadRoutes,
  userRoutes,
];
