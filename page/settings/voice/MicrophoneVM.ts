import { LatestAnswer } from '@/framework/requests/latestAnswer';
import { ProviderListener } from '@/framework/viewModel/providerListener';
import {
  getMicrophonePermission,
  type MicrophonePermission,
  openMicrophone,
  releaseMicrophone,
  setMicrophonePermission,
} from '@/voice/engine/microphone';
import { voiceSettingsStore } from '@/voice/settings/voiceSettingsStore';

/** Only a page on a secure origin can capture. */
const canCapture = () => Boolean(navigator.mediaDevices?.getUserMedia);

/** The microphones of this computer, and whether the page may use them. */
export class MicrophoneVM extends ProviderListener {
  /** None until the browser has answered. */
  permission: MicrophonePermission | 'unsupported' | undefined = canCapture() ? undefined : 'unsupported';
  /** Their labels are empty without the permission. */
  devices: MediaDeviceInfo[] = [];

  readonly #answers = new LatestAnswer();
  #status: PermissionStatus | undefined;
  #isMounted = false;

  override didMount(): void {
    this.#isMounted = true;
    if (!canCapture()) return;
    navigator.mediaDevices.addEventListener('devicechange', this.#onChange);
    this.#onChange();
  }

  override didUnMount(): void {
    this.#isMounted = false;
    this.#answers.drop();
    navigator.mediaDevices?.removeEventListener('devicechange', this.#onChange);
    this.#status?.removeEventListener('change', this.#onChange);
  }

  /** The browser asks only for a microphone that is really opened. */
  async grant(): Promise<void> {
    await openMicrophone().then(releaseMicrophone, () => {});
    if (this.#isMounted) await this.#refresh();
  }

  readonly #onChange = () => void this.#refresh();

  async #refresh(): Promise<void> {
    const isNewest = this.#answers.begin();
    const [status, inputs] = await Promise.all([queryPermission(), listInputs()]);
    if (!isNewest()) return;

    this.#status?.removeEventListener('change', this.#onChange);
    this.#status = status;
    status?.addEventListener('change', this.#onChange);
    if (status) setMicrophonePermission(status.state);
    this.permission = getMicrophonePermission();
    this.devices = inputs ?? [];

    const chosen = voiceSettingsStore.get().microphoneDeviceId;
    const isUnplugged = chosen && inputs?.every(({ deviceId }) => deviceId !== chosen);
    // Without the permission the list hides the ids, and proves nothing.
    if (isUnplugged && this.permission === 'granted') voiceSettingsStore.setInternal({ microphoneDeviceId: '' });
    this.notifyListener();
  }
}

/** Not every browser can be asked about the microphone. */
async function queryPermission(): Promise<PermissionStatus | undefined> {
  return navigator.permissions?.query({ name: 'microphone' }).catch(() => undefined);
}

/** Nothing while the browser hides the ids. Firefox does so until the page has used a microphone, allowed or not. */
async function listInputs(): Promise<MediaDeviceInfo[] | undefined> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => undefined);
  const inputs = devices?.filter(({ kind }) => kind === 'audioinput');
  if (inputs?.some(({ deviceId }) => !deviceId)) return undefined;
  return inputs?.filter(({ deviceId }) => deviceId !== 'default');
}
