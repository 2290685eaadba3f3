import { subscribeBus } from '@/framework/app/bus';
import { ZERuv } from '@/framework/app/ZERuv';
import { currentImRuntime } from '@/framework/im/currentImRuntime';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import { isRecent } from '@/imClient/clock';
import { ConnectStatus } from '@/imClient/connectManager';
import { LocalModelService } from '../clients/localModelService';
import { getSpaceSetting, type SpaceVoiceSetting, updateSpaceSetting } from '../clients/spaceVoiceSetting';
import { VoiceFeedback } from '../clients/voiceFeedback';
import { type VoiceConfig, VoiceService } from '../clients/voiceService';
import { migrateLegacySpaceSetting, migrateServerConfig, needsLocalConfigMigration } from '../settings/voiceMigrations';
import { LOCAL_FIELDS, type LocalRecognition } from '../settings/voiceSettings';
import { voiceSettingsStore } from '../settings/voiceSettingsStore';

const PROBE_INTERVAL_MS = 5000;

/** The user may change their mind on another device, and the service its offer. */
const ANSWERS_HOLD_MS = 300_000;

// A new login or space gets a new record, so a late answer finds that its own is no longer the current one.

interface Login {
  token?: string;
  config?: VoiceConfig;
  /** None after a failure. */
  askedAt?: number;
}

interface Space {
  id: string;
  setting?: SpaceVoiceSetting;
  askedAt?: number;
}

const isDue = ({ askedAt = 0 }: Login | Space) => !isRecent(askedAt, ANSWERS_HOLD_MS);

/**
 * What all voice controls of the page share: the service's configuration, the setting of the current space, and the
 * state of the local server. What the service answers holds for some minutes, and then until it has answered anew.
 */
export class VoiceRuntime extends ProviderListener {
  /** The local server has answered its probe. */
  localAvailable = false;

  readonly service: VoiceService;
  readonly local: LocalModelService;
  readonly feedback: VoiceFeedback;
  #login: Login = {};
  #space: Space = { id: '' };
  #localSettings?: LocalRecognition;
  #isStarted = false;
  #users = 0;
  #stopWatching?: () => void;
  #nextProbe?: ReturnType<typeof setTimeout>;

  constructor(service = VoiceService.shared, local = LocalModelService.shared, feedback = VoiceFeedback.shared) {
    super();
    this.service = service;
    this.local = local;
    this.feedback = feedback;
  }

  /** Empty while it is unknown: the service then counts as offering no recognition. */
  get config(): VoiceConfig {
    return this.#login.config ?? {};
  }

  /** Somebody could recognise speech, whether or not the user has switched voice input on. */
  get isVoiceEnabled(): boolean {
    return Boolean(this.config.enabled) || voiceSettingsStore.get().localEnabled;
  }

  get allowsFeedback(): boolean {
    const { id, setting } = this.#space;
    return id === ZERuv.shared.currentSpaceId && setting?.voice_input_enabled === 1 && setting.voice_feedback_on === 1;
  }

  /** For as long as a control or the settings page shows. Answers the end of that. */
  attach(): () => void {
    if (!this.#isStarted) this.#start();
    if (this.#users++ === 0) this.#stopWatching = this.#watchLocalServer();
    this.follow();
    return () => {
      if (--this.#users === 0) this.#stopWatching?.();
    };
  }

  /** Asks for what isn't known of the present login and space, or for too long. */
  follow(): void {
    const token = ZERuv.loginInfo.isLogined() ? ZERuv.loginInfo.token : undefined;
    const spaceId = token ? ZERuv.shared.currentSpaceId : '';
    if (token !== this.#login.token || spaceId !== this.#space.id) {
      if (token !== this.#login.token) this.#login = { token };
      this.#space = { id: spaceId };
      this.service.clearVoiceContextCache();
      this.feedback.disable();
      this.notifyListener();
    }
    if (token && isDue(this.#login)) void this.#loadConfig(this.#login);
    if (spaceId && isDue(this.#space)) void this.#loadSetting(this.#space);
  }

  /** Records the user's consent in the current space. Rejects when that fails. */
  async acceptVoiceInput(allowFeedback: boolean): Promise<void> {
    this.follow();
    const space = this.#space;
    if (!space.id) throw new Error('There is no current space');
    const setting = {
      voice_input_enabled: 1,
      voice_feedback_notice_acked: 1,
      voice_feedback_on: allowFeedback ? 1 : 0,
    } as const;
    await updateSpaceSetting(space.id, setting);
    if (space !== this.#space) return;
    // A new record, since a read that is still on its way knows only what held before.
    this.#space = { id: space.id, setting, askedAt: Date.now() };
    this.#switchFeedback();
  }

  /** For the life of the page: feedback must end with its space, also while no control shows. */
  #start(): void {
    this.#isStarted = true;
    this.local.loadConfig();
    for (const event of ['space-changed', 'vz:auth-state-changed'] as const) subscribeBus(event, () => this.follow());
    // What failed for want of a service is asked for again, or the open chat would stay without its microphone.
    currentImRuntime().connectManager.addConnectStatusListener((status) => {
      if (status === ConnectStatus.connected) this.follow();
    });
  }

  async #loadConfig(login: Login): Promise<void> {
    login.askedAt = Date.now();
    try {
      login.config = await this.service.getConfig();
      if (login !== this.#login) return;
      this.#switchFeedback();
      this.notifyListener();
      if (!needsLocalConfigMigration()) return;
      const legacy = await this.service.getLocalConfig();
      if (login === this.#login) migrateServerConfig(legacy || undefined);
    } catch {
      login.askedAt = undefined;
    }
  }

  async #loadSetting(space: Space): Promise<void> {
    space.askedAt = Date.now();
    try {
      space.setting = await getSpaceSetting(space.id);
      if (space !== this.#space) return;
      migrateLegacySpaceSetting(space.setting.voice_input_enabled, space.id);
      this.#switchFeedback();
    } catch {
      space.askedAt = undefined;
    }
  }

  #switchFeedback(): void {
    const address = this.config.feedback_url;
    if (address && this.allowsFeedback) this.feedback.enable(address);
    else this.feedback.disable();
  }

  #watchLocalServer(): () => void {
    this.#configureLocalServer();
    const unsubscribe = voiceSettingsStore.subscribe(() => this.#configureLocalServer());
    if (!this.localAvailable) void this.#probe();
    return () => {
      unsubscribe();
      clearTimeout(this.#nextProbe);
    };
  }

  /** Only after a real change, because the client then forgets what it has learnt of the server. */
  #configureLocalServer(): void {
    const settings = voiceSettingsStore.get();
    if (LOCAL_FIELDS.every((field) => settings[field] === this.#localSettings?.[field])) return;
    this.#localSettings = settings;
    this.local.updateConfig({
      enabled: settings.localEnabled,
      preferLocal: settings.localEnabled || this.local.config.preferLocal,
      probeUrl: settings.localProbeUrl,
      transcribeUrl: settings.localTranscribeUrl,
      requestTimeoutMs: settings.localTimeoutMs,
    });
    void this.#probe();
  }

  /** Again and again until the server is there, if the user wants one at all. */
  async #probe(): Promise<void> {
    const asked = this.#localSettings;
    const isAvailable = await this.local.probe();
    if (asked !== this.#localSettings) return;
    clearTimeout(this.#nextProbe);
    if (!isAvailable && this.local.isInUse && this.#users > 0) {
      this.#nextProbe = setTimeout(() => void this.#probe(), PROBE_INTERVAL_MS);
    }
    if (isAvailable === this.localAvailable) return;
    this.localAvailable = isAvailable;
    this.notifyListener();
  }
}

export const voiceRuntime = new VoiceRuntime();
