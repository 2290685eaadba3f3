function escapeForwardTitle(title: string): string {
  return title.replace(/[\r\n]+/g, ' ').replace(/[\\`*_{}[\]()#+\-.!<>|~]/g, '\\$&');
}

function escapeForwardLinkDestination(link: string): string {
  return link.replace(/[\r\n]/g, '').replace(/[\\<>]/g, encodeURIComponent);
}

/** The address is shown as it is, except for what would end the link's text and let another link begin. */
function escapeForwardLinkText(link: string): string {
  return link.replace(/[\r\n]/g, '').replace(/[\\[\]]/g, '\\$&');
}

/** The document's title in bold, and a link below it. */
export function buildForwardMessageText(title: string, link: string): string {
  return `**${escapeForwardTitle(title)}**\n[${escapeForwardLinkText(link)}](<${escapeForwardLinkDestination(link)}>)`;
}
