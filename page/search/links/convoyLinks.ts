// Links to issues of the Convoy service, which can be previewed beside the conversation if their host is trusted.
import { IPC_ASK_TRUST_CONVOY_HOST } from '@shared/channels';
import { parseConvoyIssuePath } from '@shared/convoyIssuePath';
import type { MouseEvent } from 'react';
import { ZERuv } from '@/framework/app/ZERuv';
import { getDesktopIpcBridge, isDesktopPowered } from '@/framework/desktop/desktopBridge';
import type { WebhookIssuePreviewParam } from '@/framework/registry/slots';

const CONVOY_PREVIEW_HOSTS: string[] = import.meta.env.BUILD_CONVOY_PREVIEW_HOSTS?.split(',') ?? [];
const CONVOY_PROMPT_TIMEOUT_MS = 30_000;

/** When the shell was asked about a link, for as long as it hasn't answered. */
const pendingConvoyPrompts = new Map<string, number>();

type OpenPreview = (target: WebhookIssuePreviewParam) => void;

function parseConvoyIssueLinkShape(link: string, base: string): WebhookIssuePreviewParam | undefined {
  const url = URL.parse(link, base);
  if (!url || url.username || url.password || !['http:', 'https:'].includes(url.protocol)) return undefined;
  const issue = parseConvoyIssuePath(url.pathname);
  return issue && { ...issue, sourceUrl: url.href };
}

/** The page's own host, the service's, and those of the build. A port is a part of the host. */
function isTrustedConvoyHost(address: string, base: string): boolean {
  const own = [base, ZERuv.apiClient.config.apiURL].map((each) => URL.parse(each)?.host);
  return [...own, ...CONVOY_PREVIEW_HOSTS.map((host) => host.trim().toLowerCase())].includes(new URL(address).host);
}

/** The issue that a link leads to, if its host is trusted. */
export function parseWebhookIssuePreviewTarget(link: string, base = location.href) {
  const target = parseConvoyIssueLinkShape(link, base);
  return target && isTrustedConvoyHost(target.sourceUrl, base) ? target : undefined;
}

/** For the clicks on a message's body. There is none while no feature draws such a preview. */
export function convoyPreviewClickHandler(openPreview: OpenPreview): ((event: MouseEvent) => void) | undefined {
  if (!ZERuv.endpoints.isFilled('chatWebhookIssuePreview')) return undefined;
  return (event) => {
    const anchor = isPlainActivation(event) && event.target instanceof Element && event.target.closest('a[href]');
    const target = anchor instanceof HTMLAnchorElement && parseConvoyIssueLinkShape(anchor.href, location.href);
    if (!target) return;
    const isTrusted = isTrustedConvoyHost(target.sourceUrl, location.href);
    // Only the shell can ask the user about a host; a browser follows the link.
    if (!isTrusted && !isDesktopPowered()) return;
    event.preventDefault();
    event.stopPropagation();
    if (isTrusted) openPreview(target);
    else void askTrustConvoyHost(target, openPreview);
  };
}

function isPlainActivation({ type, button, metaKey, ctrlKey, shiftKey, altKey }: MouseEvent): boolean {
  return button === (type === 'auxclick' ? 1 : 0) && !(metaKey || ctrlKey || shiftKey || altKey);
}

/** Repeated clicks don't stack questions, but one that is never answered doesn't block its link for good. */
async function askTrustConvoyHost(target: WebhookIssuePreviewParam, openPreview: OpenPreview): Promise<void> {
  const link = target.sourceUrl;
  const now = Date.now();
  const askedAt = pendingConvoyPrompts.get(link);
  if (askedAt !== undefined && now - askedAt <= CONVOY_PROMPT_TIMEOUT_MS) return;
  pendingConvoyPrompts.set(link, now);
  const decision = await getDesktopIpcBridge()
    ?.invoke(IPC_ASK_TRUST_CONVOY_HOST, link)
    .catch(() => undefined);
  if (pendingConvoyPrompts.get(link) === now) pendingConvoyPrompts.delete(link);
  if (decision?.mode === 'preview') openPreview(target);
}
