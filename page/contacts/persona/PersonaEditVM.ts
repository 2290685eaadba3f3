/*
 * Holds one grant and its scopes for editing, and sends each change to the service before showing
 * it. Scope changes are followed by a fresh load of the list, while grant changes are merged into
 * the held grant without a request. Failed changes are answered with false and leave both as they
 * were.
 */
import { succeeds } from '@/framework/controls/deed';
import type { TextKey } from '@/framework/text/i18n';
import {
  createOboScope,
  deleteOboGrant,
  deleteOboScope,
  listOboGrantScopes,
  type OboGrant,
  type OboGrantChanges,
  type OboId,
  type OboScope,
  updateOboGrant,
} from './oboService';
import { PersonaVM } from './PersonaVM';

/** One persona with its conversations. */
export class PersonaEditVM extends PersonaVM {
  /** As last saved. */
  grant: OboGrant;
  scopes: OboScope[] = [];

  constructor(grant: OboGrant) {
    super();
    this.grant = grant;
  }

  /**
   * `global_enabled` may be a boolean or a number, so 1 and true both count as on, and 0 or a
   * missing value as off.
   */
  get isGlobal(): boolean {
    return Boolean(this.grant.global_enabled);
  }

  /** The scopes that have an effect: the exclusions while the global switch is on, else the inclusions. */
  get effectiveScopes(): OboScope[] {
    // A scope without `enabled` is an inclusion: it gives false here, which matches only while the
    // global switch is off.
    return this.scopes.filter((scope) => (scope.enabled === false) === this.isGlobal);
  }

  override didMount(): void {
    void this.loadScopes();
  }

  override renew(): void {
    // Retries only after a failure. A missing backend leaves `loadError` false, so it isn't asked
    // again here.
    if (this.loadError) void this.loadScopes();
  }

  loadScopes(): Promise<void> {
    return this.load(
      () => listOboGrantScopes(this.grant.id),
      (scopes) => {
        this.scopes = scopes;
      },
    );
  }

  async addScope(channel_id: string, channel_type: number): Promise<boolean> {
    const scope = { grant_id: this.grant.id, channel_id, channel_type, enabled: true };
    const added = await succeeds(createOboScope(scope), 'base.persona.addConversationFailed', channel_id);
    // The answer is about the addition alone: if this reload fails, `loadError` is set and the
    // list is empty, but the result is still true.
    if (added) await this.loadScopes();
    return added;
  }

  async removeScope(id: OboId): Promise<boolean> {
    const removed = await succeeds(deleteOboScope(id), 'base.persona.removeConversationFailed', String(id));
    if (removed) await this.loadScopes();
    return removed;
  }

  toggleGlobal(on: boolean): Promise<boolean> {
    return this.#change({ global_enabled: on ? 1 : 0 }, 'base.persona.toggleFailed');
  }

  savePersonaForm(prompt: string, active: boolean): Promise<boolean> {
    return this.#change({ persona_prompt: prompt, active }, 'base.persona.save.failed');
  }

  deleteGrant(): Promise<boolean> {
    return succeeds(deleteOboGrant(this.grant.id), 'base.persona.delete.failed');
  }

  async #change(changes: OboGrantChanges, failureText: TextKey): Promise<boolean> {
    if (!(await succeeds(updateOboGrant(this.grant.id, changes), failureText))) return false;
    // Reached only once the service has accepted. Fields that aren't in `changes` keep their
    // values, and the object given to the constructor isn't altered.
    this.grant = { ...this.grant, ...changes };
    this.notifyListener();
    return true;
  }
}
