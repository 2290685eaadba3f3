/*
 * Carries out one forward of a document: it may grant access first, then sends a card or a text
 * with a link, and ends with one toast. `requireActive` stands after the waits, so a forward that
 * has lost its source or space goes no further. The outcome of the grant is carried past the
 * sending and joined with its counts, from which `announce` chooses the message. A grant that
 * fails doesn't hold back the document.
 */
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed, type Complain } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { t } from '@/framework/text/i18n';
import { interpretForwardResult, shouldEmitDocForwarded } from '@/im/services/forwardReport';
import { ForwardService } from '@/im/services/forwardService';
import type { DocForwardRequest, DocForwardResult } from '@/im/services/overlayHost';
import { isConversationDisbanded } from '@/imClient/cache/groupDisband';
import { type MessageContent, PlainTextContent } from '@/imClient/contents';
import type { Channel } from '@/imClient/records';
import { DocumentShareCardContent } from '@/messages/documents/documentShareCardContent';
import type { GrantPayload } from '../grant/grantPayload';
import { buildForwardMessageText } from './forwardLink';
import { grantUids } from './grantUids';

type GrantOutcome = Pick<DocForwardResult, 'grantFailures' | 'grantRejections'>;

/**
 * Grants access if that is wanted, sends the document, and tells the user how it went. When its source, its space or
 * the user's wish is gone meanwhile, it stops at the next step and rejects without a toast.
 */
export async function runDocForward(
  chosen: Channel[],
  grant: GrantPayload | undefined,
  request: DocForwardRequest,
  isCancelled: () => boolean,
): Promise<DocForwardResult> {
  const im = currentImRuntime();
  const spaceId = ZERuv.shared.currentSpaceId;
  // A request without `isActive` counts as active, since undefined isn't false.
  const isGone = () => isCancelled() || ZERuv.shared.currentSpaceId !== spaceId || request.isActive?.() === false;
  function requireActive(reason: string): void {
    if (isGone()) throw new Error(reason);
  }

  async function grantAccess(targets: Channel[]): Promise<GrantOutcome> {
    // An empty outcome means that there is nothing to report: no grant was wanted, nobody was left
    // to receive it, or its failure has been told already.
    if (!grant || !request.grantAccess) return {};
    const uids = await grantUids(grant, targets, chosen);
    if (uids.length === 0) return {};
    // Collecting the uids may wait for member lists, so the check is made again right before
    // access is given.
    requireActive('Forward source invalidated before grant execution');
    const complain = beginDeed('base.forwardModal.grant.grantFailed');
    try {
      const { failed, failures, rejected } = await request.grantAccess(uids, grant.role);
      // A key is present only if there is something to tell: with `failed` at 0 the failures are
      // left out, and so is an empty list of rejections.
      return { ...(failed > 0 && { grantFailures: failures }), ...(rejected?.length && { grantRejections: rejected }) };
    } catch (error) {
      // If the forward is gone, the error ends it without a toast. Otherwise the user gets a
      // warning and the sending follows.
      if (isGone()) throw error;
      complain(undefined, { tone: 'warning' });
      return {};
    }
  }

  async function send() {
    // The service takes a sender's failure for a failed send and goes on, so the first one is kept for its end.
    let ended: { error: unknown } | undefined;
    // The service is given all chosen channels, the disbanded ones too; only the grant leaves
    // those out.
    const report = await ForwardService.send(chosen, () => contentOf(request, grant), {
      spaceId,
      async sender(content, channel, setting) {
        try {
          requireActive('Forward source is no longer active');
          // `beforeSend` runs before each message until something fails. It may take a while,
          // hence the same check on both sides of it.
          if (!ended) await request.beforeSend?.();
          requireActive('Forward source is no longer active');
        } catch (error) {
          // The first error is kept, and each later channel fails with it unsent. The wrapping
          // object makes even a thrown undefined count.
          ended ??= { error };
        }
        if (ended) throw ended.error;
        return im.chatManager.send(content, channel, setting);
      },
    });
    if (ended) throw ended.error;
    return interpretForwardResult(report);
  }

  requireActive('Forward source is no longer active');
  const complain = beginDeed('base.forwardModal.grant.sendFailed');
  const targets = chosen.filter((channel) => !isConversationDisbanded(im, channel));
  // If all three chosen channels are disbanded, nothing is granted or sent, and the result is 0
  // sent and 3 failed rather than a rejection.
  if (targets.length === 0) {
    complain();
    return { sent: 0, failed: chosen.length };
  }
  const granted = await grantAccess(targets);
  requireActive('Forward source invalidated after grant');
  const { kind, failed, total } = await send();
  // Messages may have gone out by now; a rejection here only withholds the result, the tracking
  // and the toast.
  requireActive('Forward invalidated during send');

  if (shouldEmitDocForwarded(request.shareAsCard, kind)) Zoz.shared.track('document_forwarded');
  // Of 5 in total with 2 failed, 3 count as sent.
  const result = { sent: total - failed, failed, ...granted };
  announce(result, complain);
  return result;
}

/**
 * The card names the role of the grant, else the request's default, else 'reader'. That role is
 * what was asked for, even if granting it failed.
 */
function contentOf(request: DocForwardRequest, grant: GrantPayload | undefined): MessageContent {
  if (!request.shareAsCard) return new PlainTextContent(buildForwardMessageText(request.messageTitle, request.link));
  return Object.assign(new DocumentShareCardContent(), {
    docId: request.docId ?? '',
    spaceId: request.spaceId ?? '',
    kind: request.kind ?? 'doc',
    title: request.messageTitle,
    ownerName: request.ownerName ?? '',
    updatedAt: request.updatedAt ?? '',
    url: request.link,
    permission: grant?.role ?? request.defaultRole ?? 'reader',
  });
}

/**
 * Only the gravest outcome is told. With 3 sent, 1 failed and 2 rejected grants, the user reads
 * that 1 of 4 failed and nothing about the grants.
 */
function announce({ sent, failed, grantFailures, grantRejections }: DocForwardResult, complain: Complain): void {
  if (sent === 0) {
    complain();
  } else if (failed > 0) {
    complain(t('base.forwardModal.grant.partialSendFailed', { values: { failed, total: sent + failed } }));
  } else if (grantRejections?.length) {
    complain(t('base.forwardModal.grant.grantRejected', { values: { failed: grantRejections.length } }), {
      tone: 'warning',
    });
  } else if (grantFailures?.length) {
    complain(t('base.forwardModal.grant.partialGrantFailed', { values: { failed: grantFailures.length } }), {
      tone: 'warning',
    });
  } else {
    toast.success(t('base.forwardModal.grant.forwarded'));
  }
}
