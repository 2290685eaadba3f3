/** The well-known sids and sid prefixes. */
export const EndpointID = {
  loginWidget: 'loginWidget',
  homeWidget: 'homeWidget',
  routePrefix: 'route:',
  menusPrefix: 'menus:',
  conversationListItem: 'conversationList.item',
  showConversation: 'showConversation',
  clearChannelMessages: 'clearChannelMessages',
  emojiService: 'emojiService',
  messageNotify: 'messageNotify',
  userInfoPanel: 'userInfoPanel',
  userInfoRouter: 'userInfoRouter',
  botDetail: 'botDetail',
  convoyPreviewClickHandler: 'convoyPreviewClickHandler',
  docsConvertMarkdown: 'docs.convertMarkdown',
  docsOpenDocument: 'docs.openDocument',
} as const;

/**
 * The names under which the registry lists endpoints. Points with a single contribution, such as
 * `globalSearch`, use the name as their sid as well, so these values share one namespace with
 * `EndpointID` and with the ids that contributors choose. An endpoint registered under the sid
 * 'globalSearch' would therefore take the place of that point's contribution.
 * `EndpointCommon.isFilled` accepts the keys and looks up the values, so a new point that it
 * should answer for must be registered under its value here as sid.
 */
export const EndpointCategory = {
  routes: 'routes',
  menus: 'menus',
  channelSetting: 'channelSetting',
  userInfo: 'userInfo',
  channelManage: 'channelManage',
  contactsHeader: 'contactsHeader',
  messageContextMenus: 'messageContextMenus',
  friendApplyDataChange: 'friendApplyDataChange',
  chatMenusPopover: 'chatMenusPopover',
  chatToolbars: 'chatToolbars',
  channelHeaderRightItems: 'channelHeaderRightItems',
  organizational: 'organizational',
  organizationalLayer: 'organizationalLayer',
  channelSettingPanel: 'channelSettingPanel',
  channelSearchPanel: 'channelSearchPanel',
  filePreviewPane: 'filePreviewPane',
  channelWebhookPanel: 'channelWebhookPanel',
  globalSearch: 'globalSearch',
  chatSummaryPanel: 'chatSummaryPanel',
  chatWebhookIssuePreview: 'chatWebhookIssuePreview',
} as const;

/** The sections of a channel's settings and their sorts, in the order in which they are to be registered. @public */
export const CHANNEL_SETTING_SECTIONS = {
  'channel.subscribers': 0,
  'channel.base.setting': 1000,
  'channel.base.setting2': 3000,
  'channel.base.setting3': 4000,
  'channel.base.setting6': 90_000,
  'thread.overview': 500,
  'thread.actions': 90_000,
} as const;
