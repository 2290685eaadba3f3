// What the framework holds for higher layers without knowing them. Each layer completes its interface:
//
//     declare module '@/framework/registry/slots' {
//       interface ChannelDataSource extends RestChannelDataSource {}
//     }
//
// biome-ignore-all lint/suspicious/noEmptyInterface: only an interface can be completed from another file
import type { Contacts } from './contacts';

export interface CommonDataSource {
  /** The addresses of the IM server for the signed-in user. */
  imConnectAddrs(): Promise<string[]>;
  /** The contacts that changed since the version; in a space, its members. */
  contactsSync(version: string): Promise<Contacts[]>;
  getImageURL(path: string): string;
}

export interface ChannelDataSource {}

export interface ConversationProvider {}

export interface EmojiService {}

/** The application-wide host of user information, alerts, the global modal and the forward picker. */
export interface OverlayHost {}

/** What an open conversation offers to its toolbar and to the menus of its messages. */
export interface ConversationContext {}

/** Shows a conversation as part of a workspace group. */
export interface WorkspaceEmbedding {}

/** The page of a settings-like panel that a section is built for. */
export interface SectionContext {}

/** What the chat page tells the search within a conversation. */
export interface ChannelSearchPanelParam {}

/** What the chat page tells the preview of a file. */
export interface FilePreviewPaneParam {}

/** What the chat page tells the search of everything. */
export interface GlobalSearchParam {}

/** The issue that a link in a message leads to. */
export interface WebhookIssuePreviewParam {
  workspaceSlug: string;
  issueIdentifier: string;
  /** The whole link. */
  sourceUrl: string;
}

/** The file message that a drive hook is asked about. */
export interface DriveSource {
  im_group_no: string;
  im_channel_type: number;
  im_msg_id: string;
}

/** The copy of a message's file in the drive. */
export interface DriveFile {
  file_id: string | number;
  space_id: string;
  parent_id?: string | number;
}
