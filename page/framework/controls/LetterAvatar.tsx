import { classNames } from './classNames';
import './avatars.css';

const HUES = 6;

interface LetterAvatarProps {
  name: string;
  /** Pixels. */
  size?: number;
  /** Grey, as groups and bots are. */
  neutral?: boolean;
  /** In place of the one that the name picks. */
  color?: string;
  className?: string;
}

/** Stands in for a picture that does not exist: the name's first letter on a tint that the name picks. */
export function LetterAvatar({ name, size = 32, neutral = false, color, className }: LetterAvatarProps) {
  const letters = [...name.trim()];
  const hue = (letters.reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % HUES) + 1;
  const picked = neutral ? 'var(--vz-text-secondary)' : `var(--vz-avatar-${hue})`;
  return (
    <span
      aria-hidden
      className={classNames('vz-avatar', 'vz-avatar--letter', className)}
      style={{ width: size, height: size, fontSize: size * 0.4, color: color ?? picked }}
    >
      {letters[0]?.toUpperCase()}
    </span>
  );
}
