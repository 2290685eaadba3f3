/*
 * Mirrors a picker to a surface behind a port. `update` turns the state into a model and publishes
 * it if it differs from the last one; messages come back through `#dispatch`, which checks them,
 * to `#act`, which calls the matching callback of the newest state. Each publication raises the
 * revision, and messages name the one they refer to, so that a confirmation counts only for the
 * latest. Cancelling, confirming or a failed delivery ends the session for good.
 */
import { generateUUID } from '@/framework/app/deviceIdentity';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { FORWARD_TABS } from '../filter';
import { GRANT_ROLES } from '../grant/grantPayload';
import type { PickerState } from '../pickerState';
import { type Appearance, type SurfaceModel, toForwardSurfaceModel } from './surfaceModel';
import type { ForwardSurfacePort, SurfaceEnvelope } from './surfacePort';

/**
 * Counted in UTF-16 units. A longer text is ignored as a whole, not cut.
 */
const MAX_INPUT_LENGTH = 4096;

/** Publishes one picker's state to a remote surface and carries out what comes back. Anything malformed is ignored. */
export class ForwardSurfaceSession {
  readonly #port: ForwardSurfacePort;
  readonly #id = generateUUID();
  readonly #unsubscribe: () => void;
  #state?: PickerState;
  #revision = 0;
  #publishedText = '';
  #closed = false;
  /** An action has been passed on, and the surface has not seen its effect yet. */
  #awaitingDraw = false;
  #deliveries = Promise.resolve();

  constructor(port: ForwardSurfacePort) {
    this.#port = port;
    this.#unsubscribe = port.subscribe((message) => this.#dispatch(message));
  }

  update(state: PickerState, appearance: Appearance): void {
    if (this.#closed) return;
    this.#state = state;
    const model = toForwardSurfaceModel(state, appearance, (item) => this.#port.resolveAvatar?.(item));
    const text = JSON.stringify(model);
    // An action that changed nothing visible still gets a new revision; otherwise `#awaitingDraw`
    // would stay true and block confirming.
    if (text === this.#publishedText && !this.#awaitingDraw) return;
    this.#publishedText = text;
    this.#awaitingDraw = false;
    this.#publish(model);
  }

  dispose(): void {
    if (this.#closed) return;
    // Set before the null model is published: models still queued are then skipped, while null
    // goes out. If models 4 and 5 are waiting, the surface gets only null, as revision 6.
    this.#closed = true;
    this.#unsubscribe();
    this.#publish(null);
  }

  #publish(model: SurfaceModel | null): void {
    const envelope: SurfaceEnvelope = { version: 1, id: this.#id, revision: ++this.#revision, model };
    // Chained, so that envelopes arrive in order even if one delivery is slow. The `catch` treats
    // a failure as a cancellation and leaves the chain usable for the closing null.
    this.#deliveries = this.#deliveries
      .then(() => (model && this.#closed ? undefined : this.#port.publish(envelope)))
      .catch(() => this.#end(this.#state?.onCancel));
  }

  #end(outcome: (() => void) | undefined): void {
    if (this.#closed) return;
    // Closed before the callback runs, so updates it causes are not published and no second
    // outcome can follow.
    this.dispose();
    outcome?.();
  }

  #dispatch(message: unknown): void {
    const state = this.#state;
    if (this.#closed || !state || !isJsonObject(message) || message.id !== this.#id) return;
    const { revision, action } = message;
    // Older revisions pass too, since an action may cross with an update. At revision 7, the
    // numbers 1 to 7 are accepted, while 0, 8 and 2.5 are not.
    const isKnown = Number.isSafeInteger(revision) && Number(revision) >= 1 && Number(revision) <= this.#revision;
    if (isKnown && isJsonObject(action)) this.#act(action, state, revision === this.#revision && !this.#awaitingDraw);
  }

  #act(action: JsonObject, state: PickerState, seesLatest: boolean): void {
    const { value } = action;
    const grant = state.grant?.canGrant ? state.grant : undefined;
    const review = grant?.bots;
    // Callbacks get the picker's own item, found by id and type, and not an object from the
    // message.
    const item = state.allItems.find(
      ({ channelID, channelType }) => channelID === action.channelID && channelType === action.channelType,
    );

    switch (action.type) {
      case 'cancel':
        this.#end(state.onCancel);
        break;
      case 'confirm':
        // Nothing is sent to a selection that the surface's user has not seen.
        if (seesLatest && state.canConfirm) this.#end(state.onConfirm);
        break;
      case 'visible':
        if (item) state.onItemVisible(item);
        break;
      case 'toggle':
        // Without a drawn value to compare with, each toggle is passed on.
        this.#change(item, state.onToggleSelect);
        break;
      case 'input': {
        const text = typeof value === 'string' && value.length <= MAX_INPUT_LENGTH ? value : undefined;
        this.#change(text, state.onInputChange, state.inputValue);
        break;
      }
      case 'tab':
        this.#change(oneOf(FORWARD_TABS, value), state.onTabChange, state.activeTab);
        break;
      case 'retry':
        state.onRetry();
        break;
      case 'grantEnabled':
        if (grant) this.#change(oneOf([true, false], value), grant.onEnabledChange, grant.enabled);
        break;
      case 'grantRole':
        if (grant) this.#change(oneOf(GRANT_ROLES, value), grant.onRoleChange, grant.role);
        break;
      case 'retryBots':
        review?.retry();
        break;
      case 'toggleBot': {
        const botUids = review?.groups.flatMap(({ bots }) => bots.map(({ uid }) => uid)) ?? [];
        if (review) this.#change(oneOf(botUids, action.uid), review.toggleBot);
      }
    }
  }

  /** While a draw is awaited, `drawn` may be out of date, so even an equal value is passed on. */
  #change<Value>(value: Value | undefined, apply: (value: Value) => void, drawn?: Value): void {
    if (value === undefined || (value === drawn && !this.#awaitingDraw)) return;
    // Has to come before `apply`: if that leads straight to `update`, the flag is cleared there,
    // and setting it afterwards would leave it stuck.
    this.#awaitingDraw = true;
    apply(value);
  }
}

function oneOf<Value>(allowed: readonly Value[], value: unknown): Value | undefined {
  return allowed.find((each) => each === value);
}
