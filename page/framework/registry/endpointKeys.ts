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
  docsConvertMarkdown: 'docs.convertMarkdown',
  docsOpenDocument: 'docs.openDocument',
} as const;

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
  chatSummaryPanel: 'chatSummaryPanel',
  chatWebhookIssuePreview: 'chatWebhookIssuePreview',
} as const;
