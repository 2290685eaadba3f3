import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { Picture } from '@/framework/pictures/Picture';

const SIZES = { switcher: 32, md: 40, lg: 56 } as const;

const AVATAR_COLORS = [4, 1, 5, 3, 6, 2].map((hue) => `var(--vz-avatar-${hue})`);

export type SpaceAvatarSize = keyof typeof SIZES;

interface SpaceAvatarProps {
  name: string;
  logo?: string;
  size?: SpaceAvatarSize;
}

/** The space's logo; without one, or when it doesn't load, its initial. */
export function SpaceAvatar({ name, logo, size = 'md' }: SpaceAvatarProps) {
  const pixels = SIZES[size];

  const initial = (
    <span role="img" aria-label={name}>
      <LetterAvatar name={name} size={pixels} color={getGradient(name)} />
    </span>
  );
  if (!logo) return initial;
  return (
    <Picture
      className="vz-avatar"
      style={{ width: pixels, height: pixels }}
      src={logo}
      alt={name}
      fallback={initial}
      vectors
      draggable={false}
    />
  );
}

/** The first letter alone picks the colour, so that a space keeps it through most renamings. */
function getGradient(name: string): string | undefined {
  return AVATAR_COLORS[(name.charCodeAt(0) || 0) % AVATAR_COLORS.length];
}
