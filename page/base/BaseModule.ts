import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import type { AppModule } from '@/framework/app/appModule';
import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { recoverStorages } from '@/framework/durable/durableStorage';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { loadLater } from '@/framework/im/loadUntilDone';
import { type LateCode, lateCode, untilNothingIsHeld } from '@/framework/late/lateCode';
import { lateView } from '@/framework/late/lateView';
import { EndpointID } from '@/framework/registry/endpointKeys';
import { loadBaseTexts } from '@/framework/text/i18n';
import { patchSdkDecodeForExternalFields } from '@/im/convert/senderSpace';
import { DefaultEmojiService } from '@/im/emoji/emojiService';
import { ConnectStatus } from '@/imClient/connectManager';
import { textReader } from '@/messages/digest/textReader';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';
import { captureAttentionSession } from './alerts/attentionSession';
import { CONTENT_CLASSES } from './contents';
import { quickMuteStore } from './quickMute/quickMuteStore';
import { screenshotSettingsStore } from './screenshotSettingsStore';

type SessionCode = typeof import('./sessionCode');

/**
 * Plugs the chat into the application. It registers first, also on the sign-in page, so what only a session needs is
 * fetched with the first session. What it registers stays for the life of the page.
 */
export class BaseModule implements AppModule {
  readonly #late: LateCode<SessionCode>;
  /** What has happened while the code was on its way, in order. */
  readonly #waiting: ((code: SessionCode) => void)[] = [];

  constructor(loadSessionCode = () => import('./sessionCode')) {
    this.#late = lateCode(async () => {
      const [code] = await Promise.all([loadSessionCode(), loadBaseTexts(), recoverStorages(), textReader.load()]);
      code.register();
      // A list of chats that was faster shows no way to what has registered just now.
      ZERuv.shared.notifyListener();
      return code;
    });
  }

  id(): string {
    return 'base';
  }

  init(): void {
    patchSdkDecodeForExternalFields();
    ZERuv.apiClient.logoutCallback = () => void ZERuv.shared.logout();
    this.#followSession();
    this.#registerEmojiService();
    this.#registerContents();
    this.#registerConversationPage();
    this.#addImListeners();
  }

  #followSession(): void {
    const { loginInfo, mittBus, route } = ZERuv;
    const refreshQuickMute = () => {
      if (loginInfo.isLogined() && !route.addressPath().endsWith('/login')) void quickMuteStore.refresh();
    };

    /** At a start it is wanted twice within a moment, and can wait for the list of chats. */
    const refreshStaleQuickMute = async () => {
      await untilNothingIsHeld();
      if (!quickMuteStore.isFresh) refreshQuickMute();
    };

    const handOverUser = () => {
      voiceSettingsStore.setUserId(loginInfo.uid);
      quickMuteStore.setUserId(loginInfo.uid);
      screenshotSettingsStore.setUserId(loginInfo.uid);
    };

    handOverUser();
    mittBus.on('vz:app-foreground', refreshQuickMute);
    mittBus.on('vz:auth-state-changed', () => {
      spaceUnreadStore.reset();
      handOverUser();
      void refreshStaleQuickMute();
      if (loginInfo.isLogined()) void this.#late.whenLoaded();
    });
    globalThis.window?.addEventListener('online', refreshQuickMute);
    currentImRuntime().connectManager.addConnectStatusListener((status) => {
      if (status === ConnectStatus.connected) void refreshStaleQuickMute();
    });
  }

  #registerEmojiService(): void {
    const emojiService = DefaultEmojiService.shared;
    ZERuv.endpointManager.setMethod(EndpointID.emojiService, () => emojiService);
    emojiService.onChange(() => ZERuv.mittBus.emit('emoji-manifest-updated'));
    void loadLater('emoji manifest', () => emojiService.load());
  }

  #registerContents(): void {
    for (const [type, create] of CONTENT_CLASSES) currentImRuntime().registerMessageContent(type, create);
  }

  /** Here already, so that a chat that is opened while its code is missing says so. */
  #registerConversationPage(): void {
    const ConversationPage = lateView(async () => {
      const [code] = await Promise.all([import('./conversationCode'), this.#late.load()]);
      code.register();
      return code.ChatContentPage;
    });
    // It is large, so the list of chats comes first.
    const stop = subscribeBus('conversation-list-refreshed', () => {
      stop();
      ConversationPage.code.fetchAhead();
    });
    ZERuv.endpoints.registerConversationPage({
      Page: ConversationPage,
      canSearch: (channel) => this.#late.current?.canSearch(channel) ?? false,
    });
  }

  #addImListeners(): void {
    const { chatManager, channelManager, taskManager } = currentImRuntime();
    chatManager.addCommandListener((command) => this.#withSessionCode((code) => code.onCommand(command)));
    chatManager.addMessageListener((message) => {
      // Now, not when the message's turn comes: by then somebody else may be signed in.
      const session = captureAttentionSession();
      this.#withSessionCode((code) => code.onMessage(message, session));
    });
    channelManager.addChannelInfoListener((info) => this.#withSessionCode((code) => code.onChannelInfo(info)));
    taskManager.addListener((task) => this.#withSessionCode((code) => code.onUploadTask(task)));
  }

  #withSessionCode(work: (code: SessionCode) => void): void {
    const code = this.#late.current;
    if (code && this.#waiting.length === 0) work(code);
    else if (this.#waiting.push(work) === 1) void this.#late.whenLoaded().then((loaded) => this.#catchUp(loaded));
  }

  #catchUp(code: SessionCode): void {
    for (const work of this.#waiting.splice(0)) {
      try {
        work(code);
      } catch (error) {
        console.error('[base] a listener threw', error);
      }
    }
  }
}
