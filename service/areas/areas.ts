import type { Area } from '../http/api';
import { avatarRoutes } from './avatars';
import { channelRoutes } from './channels';
import { collectionRoutes } from './collections';
import { commonRoutes } from './common';
import { conversationRoutes } from './conversations';
import { fileRoutes } from './files';
import { friendRoutes } from './friends';
import { groupMemberRoutes } from './groupMembers';
import { groupRoutes } from './groups';
import { messageRoutes } from './messages';
import { signInRoutes } from './signIn';
import { spaceRoutes } from './spaces';
import { threadRoutes } from './threads';
import { userRoutes } from './users';

/** The areas of the REST interface. A new one is a file in this folder and a line here. */
export const AREAS: Area[] = [
  avatarRoutes,
  channelRoutes,
  collectionRoutes,
  commonRoutes,
  conversationRoutes,
  fileRoutes,
  friendRoutes,
  groupMemberRoutes,
  groupRoutes,
  messageRoutes,
  signInRoutes,
  spaceRoutes,
  threadRoutes,
  userRoutes,
];
