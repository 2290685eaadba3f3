import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import type { AppModule } from '@/framework/app/appModule';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { patchSdkDecodeForExternalFields } from '@/im/convert/senderSpace';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { ConnectStatus } from '@/imClient/connectManager';
import { quickMuteStore } from './quickMute/quickMuteStore';

type SessionCode = typeof import('./sessionCode');

/**
 * Plugs the chat into the application. It registers first, also on the sign-in page, so what only a session needs is
 * fetched with the first session. What it registers stays for the life of the page.
 */
export class BaseModule implements AppModule {
  readonly #loadSessionCode: () => Promise<SessionCode>;
  #sessionCode?: SessionCode;
  /** What has happened while the code was on its way, in order. Present once it has been asked for. */
  #waiting?: ((code: SessionCode) => void)[];

  constructor(loadSessionCode = () => import('./sessionCode')) {
    this.#loadSessionCode = loadSessionCode;
  }

  id(): string {
    return 'base';
  }

  init(): void {
    patchSdkDecodeForExternalFields();
    ZERuv.apiClient.logoutCallback = () => void ZERuv.shared.logout();
    this.#followSession();
    this.#registerEmojiService();
    this.#addImListeners();
  }

  #followSession(): void {
    const { loginInfo, mittBus, route } = ZERuv;
    const refreshQuickMute = () => {
      if (loginInfo.isLogined() && !route.addressPath().endsWith('/login')) void quickMuteStore.refresh();
    };

    quickMuteStore.setUserId(loginInfo.uid);
    mittBus.on('vz:app-foreground', refreshQuickMute);
    mittBus.on('vz:auth-state-changed', () => {
      spaceUnreadStore.reset();
      quickMuteStore.setUserId(loginInfo.uid);
      refreshQuickMute();
      if (loginInfo.isLogined()) this.#withSessionCode((code) => code.registerConversationPage());
    });
    globalThis.window?.addEventListener('online', refreshQuickMute);
    currentImRuntime().connectManager.addConnectStatusListener((status) => {
      // At a start the line comes up right after the first answer.
      if (status === ConnectStatus.connected && !quickMuteStore.isFresh) refreshQuickMute();
    });
  }

  #registerEmojiService(): void {
    const emojiService = DefaultEmojiService.shared;
    ZERuv.endpointManager.setMethod(EndpointID.emojiService, () => emojiService);
    emojiService.onChange(() => ZERuv.mittBus.emit('emoji-manifest-updated'));
    void emojiService.load();
  }

  #addImListeners(): void {
    const { chatManager, channelManager, taskManager } = currentImRuntime();
    chatManager.addCommandListener((command) => this.#withSessionCode((code) => code.onCommand(command)));
    chatManager.addMessageListener((message) => this.#withSessionCode((code) => code.onMessage(message)));
    channelManager.addChannelInfoListener((info) => this.#withSessionCode((code) => code.onChannelInfo(info)));
    taskManager.addListener((task) => this.#withSessionCode((code) => code.onUploadTask(task)));
  }

  #withSessionCode(work: (code: SessionCode) => void): void {
    if (this.#sessionCode) {
      work(this.#sessionCode);
    } else if (this.#waiting) {
      this.#waiting.push(work);
    } else {
      this.#waiting = [work];
      this.#loadSessionCode().then(
        (code) => this.#catchUp(code),
        (error) => console.error('[base] the code of the session could not be loaded', error),
      );
    }
  }

  #catchUp(code: SessionCode): void {
    this.#sessionCode = code;
    for (const work of this.#waiting?.splice(0) ?? []) {
      try {
        work(code);
      } catch (error) {
        console.error('[base] a listener threw', error);
      }
    }
  }
}
