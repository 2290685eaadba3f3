/*
 * Draws a squad member as a letter on a colour, with no picture, keyed by squad and member
 * together.
 */
import { PluginIcon } from '../../parts/PluginIcon';
import type { SquadMember } from '../records';

interface MemberAvatarProps {
  squadId: string;
  member: SquadMember;
}

/** Two squads colour the same member apart. */
export function MemberAvatar({ squadId, member: { key, name } }: MemberAvatarProps) {
  return <PluginIcon icon="" name={name} colorKey={`${squadId}:${key}`} letters={memberInitial(name)} size={32} />;
}

/**
 * Spreading splits by code points, so an emoji at the start isn't cut in half. " ann" gives "a",
 * and a name of blanks only gives "?".
 */
function memberInitial(name: string): string {
  return [...name.trim()][0] ?? '?';
}
