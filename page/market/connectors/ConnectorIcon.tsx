import { PluginIcon } from '../parts/PluginIcon';
import { getAvatarText } from '../rules/avatars';
import type { McpListItem } from './records';

interface ConnectorIconProps {
  connector: Pick<McpListItem, 'id' | 'name' | 'icon'>;
  size?: number;
}

/** A picture, an emoji, or the letters of the name in a colour that stays when the name changes. */
export function ConnectorIcon({ connector: { id, name, icon }, size }: ConnectorIconProps) {
  return <PluginIcon icon={icon} name={name} colorKey={id} letters={getAvatarText(name, 'M')} glyphs size={size} />;
}
