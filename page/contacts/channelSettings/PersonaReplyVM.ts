/*
 * Reads and changes whether a persona replies in one conversation. The active grant holds the
 * setting for everywhere, and a scope, if there is one, overrides it here. `refreshOboScope` reads
 * both from the service, and `toggleOboScope` changes the scope there and then refreshes. Mounting
 * loads nothing by itself, so the owner has to ask for the first refresh.
 */
import { beginDeed } from '@/framework/controls/deed';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import type { ChannelRef } from '@/imClient/channelIds';
import {
  createOboScope,
  deleteOboScope,
  isOboMissing,
  listOboGrantScopes,
  listOboGrants,
  type OboGrant,
  type OboScope,
} from '../persona/oboService';

/** Whether the user's persona answers in one conversation. A scope is kept only where that differs from everywhere. */
export class PersonaReplyVM extends ProviderListener {
  readonly #channel: ChannelRef;
  #grant?: OboGrant;
  #scope?: OboScope;
  #isMounted = false;

  constructor(channel: ChannelRef) {
    super();
    this.#channel = channel;
  }

  get isOffered(): boolean {
    return this.#grant !== undefined;
  }

  get isOn(): boolean {
    // A scope counts even when it says false; only without one does the grant's global setting
    // decide.
    return Boolean(this.#scope ? this.#scope.enabled : this.#grant?.global_enabled);
  }

  override didMount(): void {
    this.#isMounted = true;
  }

  override didUnMount(): void {
    this.#isMounted = false;
  }

  /** A change that has begun is carried through: half of it would leave the opposite of what the user chose. */
  readonly toggleOboScope = async (enabled: boolean): Promise<void> => {
    const grant = this.#grant;
    // With the global setting on, switching off needs a scope that says false, while switching on
    // again only needs that scope deleted. If there is neither a scope to delete nor one to
    // create, nothing is sent.
    const needsScope = enabled !== Boolean(grant?.global_enabled);
    if (!grant || (!this.#scope && !needsScope)) return;
    const { channelID: channel_id, channelType: channel_type } = this.#channel;
    const complain = beginDeed('base.channelSetting.toggleFailed', 'persona');
    try {
      if (this.#scope) await deleteOboScope(this.#scope.id);
      // Forgotten as soon as it is deleted, so that a failing creation doesn't leave an id that no
      // longer exists.
      this.#scope = undefined;
      if (needsScope) this.#scope = await createOboScope({ grant_id: grant.id, channel_id, channel_type, enabled });
    } catch (failure) {
      if (this.#isMounted) complain(failure);
    }
    if (this.#isMounted) await this.refreshOboScope();
  };

  async refreshOboScope(): Promise<void> {
    const { channelID, channelType } = this.#channel;
    try {
      const grant = (await listOboGrants()).find(({ active }) => active);
      const scopes = grant && this.#isMounted ? await listOboGrantScopes(grant.id) : [];
      this.#grant = grant;
      this.#scope = scopes.find((scope) => scope.channel_id === channelID && scope.channel_type === channelType);
    } catch (failure) {
      // Only this failure withdraws the offer. After any other, the grant and scope known before
      // stay in use.
      if (isOboMissing(failure)) this.#grant = undefined;
      else console.warn('[ChannelSetting] refreshOboScope failed (non-404):', failure);
    }
    this.notifyListener();
  }
}
