import { cleanAvatarText } from '@shared/groupAvatar';
import type { ChannelInfo } from '@/imClient/records';

/** What the editor starts from. */
export interface GroupAvatarValues {
  groupName: string;
  /** Its name then stands in for a missing avatar text. */
  isNamedGroup: boolean;
  initialAvatarText: string;
  /** Automatic when absent. */
  initialColorIndex?: number;
  isUploadedAvatar: boolean;
}

/** What the editor holds. A picked picture wins over the text, which is kept as typed. */
export interface AvatarEdit {
  text: string;
  colorIndex?: number;
  file?: File;
}

/** The choice for a group that doesn't exist yet. */
export type GroupAvatarDraft =
  { type: 'uploaded'; file: File } | { type: 'generated'; avatarText: string; colorIndex?: number };

export function parseAvatarColorIndex(value: unknown): number | undefined {
  const text = typeof value === 'number' || typeof value === 'string' ? String(value).trim() : '';
  return /^\d+$/.test(text) ? Number(text) : undefined;
}

export function groupAvatarEditorValuesFromInfo(info: ChannelInfo | undefined): GroupAvatarValues {
  const { is_named, avatar_text, avatar_color, is_upload_avatar } = info?.orgData ?? {};
  return {
    groupName: info?.title ?? '',
    isNamedGroup: is_named === 1,
    initialAvatarText: typeof avatar_text === 'string' ? avatar_text : '',
    initialColorIndex: parseAvatarColorIndex(avatar_color),
    isUploadedAvatar: is_upload_avatar === 1,
  };
}

/** The text and colour that lie under an uploaded picture aren't offered again. */
export function startOfEdit(values: GroupAvatarValues): AvatarEdit {
  return values.isUploadedAvatar
    ? { text: '' }
    : { text: values.initialAvatarText, colorIndex: values.initialColorIndex };
}

/** What to send for the edit's text and colour; nothing when they are as they were. */
export function customAvatarChange(values: GroupAvatarValues, { text, colorIndex }: AvatarEdit) {
  const start = startOfEdit(values);
  const avatarText = cleanAvatarText(text);
  const textChanged = avatarText !== cleanAvatarText(start.text);
  const colorChanged = colorIndex !== start.colorIndex;
  if (!textChanged && !colorChanged) return undefined;

  // In place of a picture both are sent, or what was stored before the upload would show again.
  const clearUploadedAvatar = values.isUploadedAvatar;
  return {
    avatarText: textChanged || clearUploadedAvatar ? avatarText : undefined,
    avatarColor: colorChanged || clearUploadedAvatar ? (colorIndex ?? ('' as const)) : undefined,
    clearUploadedAvatar,
  };
}

/** A new text or colour takes the place of a picked picture. */
export function withForm(values: GroupAvatarValues, edit: AvatarEdit, change: Partial<AvatarEdit>): AvatarEdit {
  const next = { ...edit, ...change };
  return customAvatarChange(values, next) ? { ...next, file: undefined } : next;
}

export function draftOf({ text, colorIndex, file }: AvatarEdit): GroupAvatarDraft {
  return file ? { type: 'uploaded', file } : { type: 'generated', avatarText: cleanAvatarText(text), colorIndex };
}
