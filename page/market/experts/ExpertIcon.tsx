import { PluginIcon } from '../parts/PluginIcon';
import { getAvatarText } from '../rules/avatars';
import type { ExpertListItem } from './records';

interface ExpertIconProps {
  expert: Pick<ExpertListItem, 'id' | 'name' | 'icon'>;
  size?: number;
}

/** A picture, or the letters of the name in a colour that stays when the name changes. */
export function ExpertIcon({ expert: { id, name, icon }, size }: ExpertIconProps) {
  return <PluginIcon icon={icon} name={name} colorKey={id} letters={getAvatarText(name, 'M')} size={size} />;
}
