import { drawGroupAvatar, type GroupAvatarDesign } from '@shared/groupAvatar';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useGroupAvatarPalette } from './palette';

/** The picture that the service will draw for this text and colour. */
export function GroupAvatarPreview({ size = 56, ...design }: GroupAvatarDesign & { size?: number }) {
  const svg = drawGroupAvatar(design, size, useGroupAvatarPalette());
  return <VZAvatar src={`data:image/svg+xml,${encodeURIComponent(svg)}`} size={size} />;
}
