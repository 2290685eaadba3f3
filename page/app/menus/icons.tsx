// The icons of the main menus. They take the text colour, so the rail colours both of their states.
import { MessageCircleMore, UsersRound } from 'lucide-react';

const SIZE = 20;

export function ChatIcon() {
  return <MessageCircleMore size={SIZE} />;
}

export function ContactsIcon() {
  return <UsersRound size={SIZE} />;
}

export function SkeinIcon() {
  return (
    <svg width={SIZE} height={SIZE} viewBox="0 0 20 20" aria-hidden="true">
      <circle cx="10" cy="10" r="9" fill="currentColor" />
      <path
        d="M10 10c-1-1.4-2-2.2-3.2-2.2a2.2 2.2 0 0 0 0 4.4C8 12.2 9 11.4 10 10s2-2.2 3.2-2.2a2.2 2.2 0 0 1 0 4.4C12 12.2 11 11.4 10 10Z"
        fill="none"
        stroke="var(--vz-bg-canvas)"
        strokeWidth="1.4"
      />
    </svg>
  );
}
