/*
 * Holds what the overlays show, as one field per kind, and notifies the listener on every change
 * so that a view can redraw from the fields. Showing sets a field and hiding sets it to undefined;
 * the conversation picker is left to `ForwardOperations`, which notifies through the same
 * listener. A profile is the one overlay that first waits for an answer, so hiding it and
 * unmounting also drop that question.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import type { UserInfoTarget } from '@/framework/registry/endpointCommon';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isIncomingWebhookSender } from '@/im/channels/incomingWebhook';
import type { AlertOptions, GlobalModalOptions, OverlayOperations } from '@/im/services/overlayHost';
import type { Channel } from '@/imClient/records';
import { ForwardOperations } from './ForwardOperations';

export interface OrgInvitation {
  orgId: string;
  inviterUid: string;
  code: string;
}

/** Which overlays are open. Each is absent while it is closed. */
export class OverlayHostVM extends ProviderListener implements OverlayOperations {
  readonly forwards = new ForwardOperations(() => this.notifyListener());
  /**
   * Has to stand below `forwards`, since fields are initialised in order and this one reads it.
   */
  readonly showConversationSelect = this.forwards.begin;
  readonly #latestProfile = new LatestAnswer();
  profile?: { target: UserInfoTarget; isBot: boolean };
  alert?: AlertOptions;
  globalModal?: GlobalModalOptions;
  invitation?: OrgInvitation;

  override didUnMount(): void {
    this.forwards.cancelAll();
    this.#latestProfile.drop();
  }

  showUserInfo(uid: string, fromChannel?: Channel, vercode?: string): void {
    if (isIncomingWebhookSender(uid)) return;
    const target = { uid, fromChannel, vercode };
    const show = (isBot: boolean) => this.#set({ profile: { target, isBot } });
    // The `async` wrapper turns a throw by the router into a rejection. The last callback shows
    // the profile as that of a non-bot.
    void this.#latestProfile.run(
      async () => ZERuv.endpoints.userInfoRouter(target),
      show,
      () => show(false),
    );
  }

  readonly hideUserInfo = (): void => {
    // Without this, an answer still under way could open the profile again after the user has
    // closed it.
    this.#latestProfile.drop();
    this.#set({ profile: undefined });
  };

  showAlert(alert: AlertOptions): void {
    this.#set({ alert });
  }

  /** The answer to one question may have asked the next, which stays. */
  closeAlert(alert: AlertOptions): void {
    if (alert === this.alert) this.#set({ alert: undefined });
  }

  showGlobalModal(globalModal: GlobalModalOptions): void {
    this.#set({ globalModal });
  }

  hideGlobalModal(): void {
    this.#set({ globalModal: undefined });
  }

  showJoinOrgInfo(orgId: string, inviterUid: string, code: string): void {
    this.#set({ invitation: { orgId, inviterUid, code } });
  }

  readonly hideJoinOrgInfo = (): void => this.#set({ invitation: undefined });

  #set(change: Partial<Pick<OverlayHostVM, 'profile' | 'alert' | 'globalModal' | 'invitation'>>): void {
    // Copies keys whose value is undefined as well, which is how an overlay gets closed.
    Object.assign(this, change);
    this.notifyListener();
  }
}
