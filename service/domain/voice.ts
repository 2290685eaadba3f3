import type { JsonObject } from '@/imClient/frames';
import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { groupsOf, homeOfGroup } from './groups';
import { getSpace, requireSpaceRole } from './spaces';

const MAX_KEPT_FEEDBACK = 100;
const KB = 1024;

export const SPACE_SWITCHES = ['voice_input_enabled', 'voice_feedback_on', 'voice_feedback_notice_acked'] as const;

type SpaceSetting = Record<(typeof SPACE_SWITCHES)[number], number>;

/** What the recogniser holds for as long as the process runs. */
interface Recogniser {
  config: { enabled: boolean; max_file_size: number; max_duration: number };
  /** The next answers. */
  phrases: string[];
  /** The text fields of the last request. */
  transcription?: JsonObject;
  feedback: JsonObject[];
  /** What a user has who never stored a configuration of a local server. */
  localConfig: JsonObject;
}

const recognisers = table<Recogniser>('recogniser', { saved: false });
const spaceSettings = table<SpaceSetting>('spaceSettings');

/** By user: where their own recognition server is. */
export const localVoiceConfigs = table<JsonObject>('localVoiceConfigs');

/** HTML, by the document's id and the language. */
export const voiceDocuments = table<string>('voiceDocuments');

export function recogniserOf(service: Service): Recogniser {
  const recogniser = recognisers(service).get('') ?? {
    config: { enabled: true, max_file_size: 5 * KB * KB, max_duration: 60 },
    phrases: [],
    feedback: [],
    localConfig: {},
  };
  recognisers(service).set('', recogniser);
  return recogniser;
}

/** It understands no speech. Without a queued phrase it tidies the text to edit, or describes the recording. */
export function recognise(service: Service, bytes: number, textToEdit: string | undefined): string {
  const phrase = recogniserOf(service).phrases.shift();
  if (phrase !== undefined) return phrase;
  if (textToEdit === undefined) return `[Recording, ${Math.round(bytes / KB)} KB]`;
  const text = textToEdit.trim().replace(/\s+/g, ' ');
  return text.replace(/^./u, (first) => first.toUpperCase()) + (/[.!?。！？]$/.test(text) ? '' : '.');
}

export function keepFeedback(service: Service, entry: JsonObject): void {
  const { feedback } = recogniserOf(service);
  if (feedback.push(entry) > MAX_KEPT_FEEDBACK) feedback.shift();
}

export function spaceSettingOf(service: Service, uid: string, spaceId: string): SpaceSetting {
  requireSpaceRole(getSpace(service, spaceId), uid);
  const stored = spaceSettings(service).get(rowKey(uid, spaceId));
  return stored ?? { voice_input_enabled: 0, voice_feedback_on: 0, voice_feedback_notice_acked: 0 };
}

export function changeSpaceSetting(service: Service, uid: string, spaceId: string, changes: Partial<SpaceSetting>) {
  spaceSettings(service).set(rowKey(uid, spaceId), { ...spaceSettingOf(service, uid, spaceId), ...changes });
}

/** The words that this user is likely to say: the names of their groups. */
export function voiceContextOf(service: Service, uid: string, spaceId: string): string {
  requireSpaceRole(getSpace(service, spaceId), uid);
  const groups = groupsOf(service, uid).filter((group) => homeOfGroup(group, uid) === spaceId);
  return groups.map(({ name }) => name).join(', ');
}
