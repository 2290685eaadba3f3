import { Bot } from 'lucide-react';

/** The mark on a bot's picture. It is decoration: a badge behind the name says the same. */
export function RobotIcon({ size = 16, ...props }: { size?: number; color?: string; className?: string }) {
  return <Bot size={size} aria-hidden {...props} />;
}
