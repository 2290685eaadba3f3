/*
 * Renders a single button that takes its name from `BOT_FATHER` and its picture, description and
 * action from the caller. The picture is hidden from assistive technology, so the name and the
 * description are what a screen reader gets to announce the button.
 */
import { ChevronRight } from 'lucide-react';
import type { ReactNode } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { BOT_FATHER } from './botLists';
import '../lists/rows.css';
import './BotFatherBanner.css';

interface BotFatherBannerProps {
  avatar: ReactNode;
  description: string;
  onClick(): void;
}

/** Leads to the system bot that creates and manages bots. */
export function BotFatherBanner({ avatar, description, onClick }: BotFatherBannerProps) {
  return (
    <button type="button" className="vz-entry vz-botfather" onClick={onClick}>
      <span className="vz-entry__face" aria-hidden>
        {avatar}
      </span>
      <span className="vz-entry__lines">
        <b>{BOT_FATHER.name}</b> <CutText className="vz-entry__note">{description}</CutText>
      </span>
      <ChevronRight size={16} />
    </button>
  );
}
