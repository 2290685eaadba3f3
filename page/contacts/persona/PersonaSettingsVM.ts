/*
 * Keeps the user's grants and own bots, and derives from both the bots that can still get a grant.
 * Creating or updating a grant goes to the service first and then reloads the list, so the grants
 * shown come from its answer. Plain loads share a running request, but reloads start a new one
 * that supersedes it.
 */
import { ZERuv } from '@/framework/app/ZERuv';
import { succeeds } from '@/framework/controls/deed';
import {
  createOboGrant,
  listOboGrants,
  type OboGrant,
  type OboGrantChanges,
  type OboId,
  updateOboGrant,
} from './oboService';
import { type BotOption, loadOwnBots } from './ownBots';
import { PersonaVM } from './PersonaVM';

/** The user's personas, and the bots that can still become one. */
export class PersonaSettingsVM extends PersonaVM {
  grants: OboGrant[] = [];
  myBotsLoading = false;

  #ownBots: BotOption[] = [];
  #runningLoad: Promise<void> | undefined;

  /**
   * Filtered at each read, so a bot drops out as soon as the loaded grants name it.
   */
  get myBots(): BotOption[] {
    return this.#ownBots.filter((bot) => !this.grants.some((grant) => grant.grantee_bot_uid === bot.uid));
  }

  override didMount(): void {
    void this.loadGrants();
  }

  override renew(): void {
    void this.reloadGrants();
  }

  /** Callers who ask while a load runs share its request. */
  loadGrants(): Promise<void> {
    return this.#runningLoad ?? this.reloadGrants();
  }

  /** For after a change, of which a load that is already running knows nothing. */
  reloadGrants(): Promise<void> {
    const load = this.load(listOboGrants, (grants) => {
      this.grants = grants;
    }).then(() => {
      // An older load may end after a newer one has started. Without this comparison it would
      // clear the newer one, and the next `loadGrants` would send a needless request.
      if (this.#runningLoad === load) this.#runningLoad = undefined;
    });
    this.#runningLoad = load;
    return load;
  }

  async loadMyBots(): Promise<void> {
    this.myBotsLoading = true;
    this.notifyListener();
    this.#ownBots = await loadOwnBots(ZERuv.loginInfo.uid, ZERuv.shared.currentSpaceId);
    this.myBotsLoading = false;
    this.notifyListener();
  }

  async createGrant(botUid: string, prompt: string): Promise<OboGrant | undefined> {
    // A prompt of blanks only is trimmed to an empty string and becomes undefined.
    const created = createOboGrant({
      grantee_bot_uid: botUid,
      mode: 'auto',
      global_enabled: false,
      persona_prompt: prompt.trim() || undefined,
    });
    if (!(await succeeds(created, 'base.persona.create.failed'))) return undefined;
    await this.reloadGrants();
    // `myBots` stays empty from here until `loadMyBots` runs again.
    this.#ownBots = [];
    this.notifyListener();
    return created;
  }

  async updateGrant(id: OboId, changes: OboGrantChanges): Promise<boolean> {
    const updated = await succeeds(updateOboGrant(id, changes), 'base.persona.updateFailed');
    if (updated) await this.reloadGrants();
    return updated;
  }
}
