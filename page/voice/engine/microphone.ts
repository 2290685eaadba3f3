import { voiceSettingsStore } from '../settings/voiceSettingsStore';

export type MicrophonePermission = 'granted' | 'denied' | 'prompt';

let permission: MicrophonePermission = 'prompt';

/** What the page has last learnt, from a request for the microphone or from the browser. */
export function getMicrophonePermission(): MicrophonePermission {
  return permission;
}

export function setMicrophonePermission(state: MicrophonePermission): void {
  permission = state;
}

function nameOf(error: unknown): unknown {
  return error instanceof Object && 'name' in error ? error.name : undefined;
}

/** The chosen microphone, or the default one once that is unplugged. The caller has to release it. */
export async function openMicrophone(): Promise<MediaStream> {
  const deviceId = voiceSettingsStore.get().microphoneDeviceId;
  const ask = (audio: true | MediaTrackConstraints) => navigator.mediaDevices.getUserMedia({ audio });
  try {
    const stream = await ask(deviceId ? { deviceId: { exact: deviceId } } : true).catch((error) => {
      if (!deviceId || nameOf(error) !== 'OverconstrainedError') throw error;
      voiceSettingsStore.setInternal({ microphoneDeviceId: '' });
      return ask(true);
    });
    permission = 'granted';
    return stream;
  } catch (error) {
    if (nameOf(error) === 'NotAllowedError' || nameOf(error) === 'SecurityError') permission = 'denied';
    throw error;
  }
}

export function releaseMicrophone(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}

/** What to tell the user. The kind of a failure stands in its name, and only in some browsers in its message too. */
export function describeMicrophoneError(error: unknown) {
  const words = `${nameOf(error)} ${error instanceof Object && 'message' in error ? error.message : ''}`;
  if (/NotFoundError|NotReadableError/.test(words)) return 'microphoneUnavailable';
  return /denied|Permission|NotAllowedError/.test(words) ? 'allowMicrophone' : 'genericFailure';
}
