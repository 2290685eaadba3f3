import { applyImSpaceContext } from '@/chat/store/spaceContext';
import { Zoz } from '@/framework/analytics/zoz';
import { ZERuv } from '@/framework/app/ZERuv';
import { beginDeed } from '@/framework/controls/deed';
import { toast } from '@/framework/controls/toast';
import { loadUntilDone } from '@/framework/im/loadUntilDone';
import { rightPane } from '@/framework/leaving/places';
import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { safeLocalStorage } from '@/framework/session/safeStorage';
import { t } from '@/framework/text/i18n';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { captureCurrentImConversationSyncContext } from '@/im/model/syncContext';
import { loadMySpaces, reloadMySpaces } from '@/im/spaces/mySpaces';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { showJoinSuccessToast } from '@/spaces/join/showJoinSuccessToast';
import { consumeJoinSuccessNotice } from '../space/joinSuccessNotice';
import {
  CURRENT_SPACE_STORAGE_KEY,
  clearLastSpaceId,
  persistActiveSpace,
  resolveInitialSpaceForUser,
} from '../space/spacePersistence';

declare module '@/framework/app/bus' {
  interface BusEvents {
    /** Once, when the main window has settled on its first space. */
    'space-ready': SpaceRecord;
  }
}

const REFRESH_FAILED = 'app.main.spaceListRefreshFailed';

type SpaceLoads = Record<'first' | 'again', () => Promise<SpaceRecord[]>>;

const SERVICE_LOADS: SpaceLoads = { first: loadMySpaces, again: reloadMySpaces };

/** The user's spaces: which one the window starts in, the switch to another, and the dialogs that add one. */
export class SpacesVM extends ProviderListener {
  allSpaces: SpaceRecord[] = [];
  dialog: 'join' | 'create' | undefined;

  readonly #load: SpaceLoads;
  readonly #refreshes = new LatestAnswer();
  /** Another token for every mount, and none in between. */
  #mount: symbol | undefined;
  #removeConfigListener: (() => void) | undefined;
  readonly #catchUp = () => document.visibilityState === 'visible' && this.refreshSpaces();

  constructor(load = SERVICE_LOADS) {
    super();
    this.#load = load;
  }

  override didMount(): void {
    this.#mount = Symbol();
    ZERuv.enterSpace = this.#enterNamedSpace;
    this.#removeConfigListener = ZERuv.remoteConfig.addConfigChangeListener(() => {
      if (ZERuv.remoteConfig.disableUserCreateSpace && this.dialog === 'create') this.showDialog(undefined);
    });
    document.addEventListener('visibilitychange', this.#catchUp);
    const isCurrent = this.#captureContext();
    void loadUntilDone('list of spaces', () => this.#enterFirstSpace(isCurrent), isCurrent);
  }

  override didUnMount(): void {
    this.#mount = undefined;
    ZERuv.enterSpace = undefined;
    this.#removeConfigListener?.();
    document.removeEventListener('visibilitychange', this.#catchUp);
  }

  showDialog(dialog: SpacesVM['dialog']): void {
    this.dialog = dialog;
    this.notifyListener();
  }

  /** Another space closes the open conversation. */
  readonly handleSwitcherChoice = (spaceId: string): void => this.#select(spaceId);

  /** The user has joined or created the space. It is theirs even if they stay where they are. */
  readonly handleSpaceAdded = (spaceId: string): void => {
    this.handleSwitcherChoice(spaceId);
    if (spaceId !== ZERuv.shared.currentSpaceId) void this.refreshSpaces();
  };

  override renew(): void {
    void this.refreshSpaces();
  }

  /** Others let the user into spaces, rename them and fill them. After a failure the list stays as it was. */
  readonly refreshSpaces = (): Promise<void> => {
    const isCurrent = this.#captureContext();
    return this.#refreshes.run(
      this.#load.again,
      (spaces) => isCurrent() && this.#show(spaces),
      () => {},
    );
  };

  #show(spaces: SpaceRecord[]): void {
    const isHere = ({ space_id }: SpaceRecord) => space_id === ZERuv.shared.currentSpaceId;
    // One that was joined just now may not be listed yet.
    const known = this.allSpaces.find(isHere);
    const listed = spaces.find(isHere);
    this.allSpaces = spaces;
    // An earlier failure is made up for.
    beginDeed(REFRESH_FAILED);
    this.notifyListener();
    if (known && !listed) this.#moveOut(known);
    else if (known?.name !== listed?.name || known?.role !== listed?.role) ZERuv.mittBus.emit('space-changed', listed);
  }

  /** Somebody has removed the user from the space, or it is no more. */
  #moveOut({ name }: SpaceRecord): void {
    toast.warning(t('app.main.spaceLost', { values: { name } }));
    const [next] = this.allSpaces;
    const isCurrent = this.#captureContext();
    if (next) this.#select(next.space_id);
    else rightPane.leave(() => isCurrent() && this.#returnToGate());
  }

  #select(spaceId: string, afterSwitch?: () => void): void {
    const isCurrent = this.#captureContext();
    if (!isCurrent() || spaceId === ZERuv.shared.currentSpaceId) return;
    rightPane.leave(() => {
      if (!isCurrent()) return;
      void this.#applySpaceSelection(spaceId);
      afterSwitch?.();
    });
  }

  readonly #enterNamedSpace = (spaceId: string | undefined, action: () => void): void => {
    const isOther = spaceId !== ZERuv.shared.currentSpaceId && this.allSpaces.some((own) => own.space_id === spaceId);
    if (spaceId && isOther) this.#select(spaceId, action);
    else action();
  };

  /** Being mounted is not enough: a late list must not undo a newer choice of space, account or service. */
  #captureContext(): () => boolean {
    const mount = this.#mount;
    const isSameContext = captureCurrentImConversationSyncContext();
    return () => mount !== undefined && mount === this.#mount && isSameContext();
  }

  async #enterFirstSpace(isCurrent: () => boolean): Promise<void> {
    const spaces = await this.#load.first();
    if (!isCurrent()) return;

    const { uid } = ZERuv.loginInfo;
    const space = resolveInitialSpaceForUser(spaces, uid, ZERuv.shared.currentSpaceId);
    this.allSpaces = spaces;
    if (space) {
      persistActiveSpace(uid, space.space_id);
      applyImSpaceContext(space);
      ZERuv.mittBus.emit('space-ready', space);
      ZERuv.shared.notifyListener();
    } else {
      this.#returnToGate();
    }
    this.notifyListener();
    this.#showPostJoinToastIfPending();
  }

  #returnToGate(): void {
    applyImSpaceContext(undefined);
    ZERuv.shared.spaceChecked = false;
    clearLastSpaceId(ZERuv.loginInfo.uid);
    safeLocalStorage.removeItem(CURRENT_SPACE_STORAGE_KEY);
    ZERuv.shared.notifyListener();
  }

  #showPostJoinToastIfPending(): void {
    const notice = consumeJoinSuccessNotice();
    if (!notice?.spaceId) return;
    const { spaceId, spaceName, entityName } = notice;
    // The space that was left may be none of the user's any more.
    const crossSpace = notice.crossSpace && spaceId !== ZERuv.shared.currentSpaceId;
    const onSwitch = () => this.handleSwitcherChoice(spaceId);
    showJoinSuccessToast({ entityName: entityName || spaceName, spaceName, crossSpace, onSwitch });
  }

  async #applySpaceSelection(spaceId: string): Promise<void> {
    if (spaceId) Zoz.shared.track('space_switched', { from_space: ZERuv.shared.currentSpaceId, to_space: spaceId });
    const known = this.allSpaces.find(({ space_id }) => space_id === spaceId);
    persistActiveSpace(ZERuv.loginInfo.uid, spaceId);
    applyImSpaceContext(known ?? { space_id: spaceId, name: '' });
    this.notifyListener();
    ZERuv.shared.notifyListener();

    const isCurrent = this.#captureContext();
    const complain = beginDeed(REFRESH_FAILED);
    await this.#refreshes.run(
      this.#load.again,
      (spaces) => isCurrent() && this.#show(spaces),
      () => isCurrent() && complain(),
    );
  }
}
