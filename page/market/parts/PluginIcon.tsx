import { classNames } from '@/framework/controls/classNames';
import { useBrokenAddress } from '@/framework/im/useBrokenAddress';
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
  const [broken, setBroken] = useBrokenAddress();
  const box = { width: size, height: size };
  if (isImageIcon(icon) && icon !== broken) {
    return (
      <Picture
        src={icon}
        alt={alt}
        lazy
        vectors
        decoding="async"
        className={classNames('vz-plugin-icon', className)}
        style={box}
        onError={() => setBroken(icon)}
      />
    );
  }
  const glyph = glyphs && !isImageIcon(icon) ? icon.trim() : '';
  const look = { ...box, '--vz-plugin-color': getAvatarColor(colorKey), fontSize: size * (glyph ? 0.5 : 0.36) };
  return (
    <span
      aria-hidden
      className={classNames('vz-plugin-icon', 'vz-plugin-icon--letters', className)}
      style={look as React.CSSProperties}
    >
      {glyph || letters}
    </span>
  );
}

/** Whether an icon value is the address of a picture. */
export function isImageIcon(icon: string | undefined): boolean {
  return /^(data:|https?:\/\/|\/)/.test(icon ?? '');
}
