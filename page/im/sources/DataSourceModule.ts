/*
 * Connects an IM client to the REST interface by filling the callbacks of the client's provider,
 * and puts the data sources where the page looks for them. The constructor builds three sources
 * over one scope. `init` then registers them with the page and installs the callbacks, while a
 * client outside the page needs `installCallbacks` alone. The callback factories get small
 * functions in place of the scope, and these read the client, the API and the current space when
 * they are called.
 */
import type { AppModule } from '@/framework/app/appModule';
import { bus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { lateCode } from '@/framework/late/lateCode';
import { getImChannelInfo, setImChannelInfoCache } from '@/imClient/cache/channelInfo';
import { getImSubscribeCacheMap } from '@/imClient/cache/subscribers';
import { CHANNEL_TYPE_PERSON, stripSpacePrefix } from '@/imClient/channelIds';
import type { ImProvider } from '@/imClient/config';
import type { ChannelInfo } from '@/imClient/records';
import { Convert } from '../convert/convert';
import { DefaultEmojiService } from '../emoji/emojiService';
import { shouldSkipMessageForSpace } from '../model/spaceRules';
import { TypingManager } from '../services/typingManager';
import { MediaMessageUploadTask } from '../upload/mediaUploadTask';
import { createChannelInfoCallback } from './callbacks/channelInfoCallback';
import {
  createSyncConversationExtrasCallback,
  createSyncConversationsCallback,
} from './callbacks/conversationCallbacks';
import {
  createMessageReadedCallback,
  createMessageUploadTaskCallback,
  createReminderDoneCallback,
  createSyncMessageExtraCallback,
  createSyncRemindersCallback,
} from './callbacks/messageCallbacks';
import { createSyncSubscribersCallback } from './callbacks/subscribersCallback';
import { ChannelDataSource } from './channelDataSource';
import { CommonDataSource } from './commonDataSource';
import { ConversationProvider } from './conversationProvider';
import { pageSourceScope, type SourceScope, userAvatarIn } from './sourceScope';

/**
 * The dynamic import keeps the word filter out of this module's own load. Its users wait for it
 * through `whenLoaded`.
 */
const prohibitwords = lateCode(() =>
  import('../services/prohibitwordsService').then((m) => m.ProhibitwordsService.shared),
);

/** Joins the IM client, and the rest of the page, to the service's REST interface. */
export class DataSourceModule implements AppModule {
  /**
   * Takes the space prefix off a person's id, because the channel request names the bare uid.
   */
  static readonly extractUID = stripSpacePrefix;

  readonly conversationProvider: ConversationProvider;
  readonly channelDataSource: ChannelDataSource;
  readonly commonDataSource: CommonDataSource;
  readonly #scope: SourceScope;

  /**
   * Without an argument the module works on the page's own scope. A separate scope gives a client
   * its own sources, caches and spaces.
   */
  constructor(scope = pageSourceScope) {
    this.#scope = scope;
    this.conversationProvider = new ConversationProvider(scope);
    this.channelDataSource = new ChannelDataSource(scope);
    this.commonDataSource = new CommonDataSource(scope);
  }

  id(): string {
    return 'DataSource';
  }

  /**
   * The slots written here are shared by the whole page, so a second module's `init` would replace
   * the sources of the first.
   */
  init(): void {
    ZERuv.conversationProvider = this.conversationProvider;
    ZERuv.dataSource.channelDataSource = this.channelDataSource;
    ZERuv.dataSource.commonDataSource = this.commonDataSource;
    ZERuv.emojiService = DefaultEmojiService.shared;
    ZERuv.typingManager = TypingManager.shared;
    ZERuv.prohibitwordsService = {
      // Nothing is masked before a sign-in, so the sign-in page goes without the filter.
      sync: async () => {
        const words = await prohibitwords.whenLoaded();
        // The revision is read before the sync. Read afterwards, it would equal the new one and no
        // change would be noticed.
        const { revision } = words;
        // `finally` makes the comparison after a failed sync too, and the failure still reaches
        // the caller. If the revision goes from 3 to 4, the conversations are reported as
        // outdated; if it stays at 3, nothing is sent.
        await words.sync().finally(() => {
          // What shows has been masked without them.
          if (words.revision !== revision) bus.emit('conversations-outdated');
        });
      },
    };
    this.installCallbacks();
  }

  /** All that the scope's IM client needs; it touches nothing of the page. */
  installCallbacks(): void {
    // Each of these assigns one callback of the provider, so installing again replaces the
    // callbacks and doesn't add a second set.
    this.setChannelInfoCallback();
    this.setSyncSubscribersCallback();
    this.setMessageUploadTaskCallback();
    this.setSyncConversationsCallback();
    this.setSyncConversationExtrasCallback();
    this.setSyncMessageExtraCallback();
    this.setSyncRemindersCallback();
    this.setReminderDoneCallback();
    this.setMessageReadedCallback();
    // The scope is handed over with each message, so a switch of space counts from the next
    // message without a new installation.
    this.#provider.inCurrentSpaceCallback = (message) => !shouldSkipMessageForSpace(message, this.#scope);
  }

  setChannelInfoCallback(): void {
    const scope = this.#scope;
    this.#provider.channelInfoCallback = createChannelInfoCallback({
      getChannel: this.#get,
      // The arrow calls the method on its data source. Passed bare, `threadGet` would lose its
      // `this`.
      threadGet: (groupNo, shortId) => this.channelDataSource.threadGet(groupNo, shortId),
      extractUID: DataSourceModule.extractUID,
      // The member lists and the cached information let the callback recognise a robot when the
      // reply doesn't say whether it is one.
      getSubscribeCacheMap: () => getImSubscribeCacheMap(scope.im),
      getCachedChannelInfo: (channel) => getImChannelInfo(scope.im, channel),
      // Called at the start of a request, this returns a check that tells later whether the answer
      // still belongs to the current context.
      captureContext: () => scope.captureContext(),
      clock: scope.clock,
    });
  }

  setSyncSubscribersCallback(): void {
    const scope = this.#scope;
    this.#provider.syncSubscribersCallback = createSyncSubscribersCallback({
      getMembers: this.#get,
      avatarUser: userAvatarIn(scope),
      // The cache goes by channel and not by uid, so the member's uid is turned into a person
      // channel here.
      getPersonChannelInfo: (uid) => getImChannelInfo(scope.im, { channelID: uid, channelType: CHANNEL_TYPE_PERSON }),
      setChannelInfoForCache: this.#cache,
    });
  }

  setMessageUploadTaskCallback(): void {
    this.#provider.messageUploadTaskCallback = createMessageUploadTaskCallback({
      // Each message gets an upload task of its own, bound to this scope.
      createMessageUploadTask: (message) => new MediaMessageUploadTask(message, this.#scope),
    });
  }

  setSyncConversationsCallback(): void {
    const scope = this.#scope;
    this.#provider.syncConversationsCallback = createSyncConversationsCallback({
      postConversationSync: this.#post,
      // A function, because the space can change between syncs. A plain value would stay the one
      // from the time of installation.
      getCurrentSpaceId: () => scope.currentSpaceId,
      captureContext: () => scope.captureContext(),
      setChannelSpace: (key, spaceId) => scope.channelSpaceMap.set(key, spaceId),
      setChannelMySourceSpace: (key, spaceId) => scope.channelMySourceSpaceMap.set(key, spaceId),
      // This conversion needs the client and so gets a wrapper. The two after it are passed as
      // bare functions and must work without a `this`.
      toConversation: (json) => Convert.toConversation(json, scope.im),
      toUserChannelInfo: Convert.userToChannelInfo,
      toGroupChannelInfo: Convert.groupToChannelInfo,
      setChannelInfoForCache: this.#cache,
    });
  }

  setSyncConversationExtrasCallback(): void {
    this.#provider.syncConversationExtrasCallback = createSyncConversationExtrasCallback({
      postConversationExtrasSync: this.#post,
      toConversationExtra: Convert.toConversationExtra,
    });
  }

  setSyncMessageExtraCallback(): void {
    // The provider of conversations is itself the set of operations that this callback works with.
    this.#provider.syncMessageExtraCallback = createSyncMessageExtraCallback(this.conversationProvider);
  }

  setSyncRemindersCallback(): void {
    this.#provider.syncRemindersCallback = createSyncRemindersCallback({
      // The list is read at each sync of the reminders, so conversations that came after the
      // installation are asked about too.
      getConversations: () => this.#scope.im.conversationManager.conversations,
      postReminderSync: this.#post,
      toReminder: Convert.toReminder,
    });
  }

  setReminderDoneCallback(): void {
    this.#provider.reminderDoneCallback = createReminderDoneCallback({ postReminderDone: this.#post });
  }

  setMessageReadedCallback(): void {
    this.#provider.messageReadedCallback = createMessageReadedCallback({ postMessageReaded: this.#post });
  }

  get #provider(): ImProvider {
    return this.#scope.im.config.provider;
  }

  /**
   * Arrow fields keep their `this` when they are handed to the factories. They are set up before
   * the constructor assigns the scope, which works because they read it only when called. `Reply`
   * is a promise to the compiler; nothing checks the answer here.
   */
  readonly #get = <Reply>(path: string) => this.#scope.api.get<Reply>(path);
  readonly #post = <Reply>(path: string, body: unknown) => this.#scope.api.post<Reply>(path, body);
  readonly #cache = (info: ChannelInfo) => setImChannelInfoCache(this.#scope.im, info);
}
