import { classNames } from '@/framework/controls/classNames';
import { Picture } from '@/framework/pictures/Picture';
import { getAvatarColor, getSkillAvatarText } from '../rules/avatars';
import './PluginIcon.css';

interface PluginIconProps {
  /** A picture's address. Anything else is no icon, or is drawn as text where `glyphs` are allowed. */
  icon: string | undefined;
  name: string;
  /** Picks the tile's colour. Skills are told apart by their name, all others by their id. */
  colorKey?: string;
  /** The letters of the tile; those of a skill when not given. */
  letters?: string;
  /** For connectors, whose icon may be an emoji. */
  glyphs?: boolean;
  /** Pixels. */
  size?: number;
  alt?: string;
  className?: string;
}

/** The square picture of an asset. Without one, or when it doesn't load, a tile with letters in a colour of its own. */
export function PluginIcon({
  icon = '',
  name,
  colorKey = name,
  letters = getSkillAvatarText(name),
  glyphs = false,
  size = 40,
  alt = '',
  className,
}: PluginIconProps) {
  const box = { width: size, height: size };
  const isPicture = isImageIcon(icon);
  const glyph = glyphs && !isPicture ? icon.trim() : '';
  const look = { ...box, '--vz-plugin-color': getAvatarColor(colorKey), fontSize: size * (glyph ? 0.5 : 0.36) };
  const tile = (
    <span
      aria-hidden
      className={classNames('vz-plugin-icon', 'vz-plugin-icon--letters', className)}
      style={look as React.CSSProperties}
    >
      {glyph || letters}
    </span>
  );
  if (!isPicture) return tile;
  return (
    <Picture
      src={icon}
      alt={alt}
      fallback={tile}
      lazy
      vectors
      decoding="async"
      className={classNames('vz-plugin-icon', className)}
      style={box}
    />
  );
}

/** Whether an icon value is the address of a picture. */
export function isImageIcon(icon: string | undefined): boolean {
  return /^(data:|https?:\/\/|\/)/.test(icon ?? '');
}
