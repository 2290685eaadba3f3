import { type LucideIcon, Plug, ShieldCheck, Sparkles, UserRound, UsersRound } from 'lucide-react';
import type { TextKey } from '@/framework/text/i18n';
import { SKILLS_PATH } from './marketPages';

/** What the user may do with the reviews of the current space. */
export interface ReviewGate {
  isReviewer: boolean;
  roleLoading: boolean;
  /** Requests that wait for a decision; 0 for everybody who doesn't decide. */
  pendingCount: number;
}

export const INITIAL_REVIEW_GATE: ReviewGate = { isReviewer: false, roleLoading: true, pendingCount: 0 };

/** One entry of the market's navigation. */
export interface MarketItem {
  id: string;
  routePath: string;
  label: TextKey;
  icon: LucideIcon;
  dividerBefore?: boolean;
  /** Whether it is listed. */
  visible?: (gate: ReviewGate) => boolean;
  /** Whether its page may be shown, where that is more than being listed. */
  routable?: (gate: ReviewGate) => boolean;
}

const SKILLS: MarketItem = { id: 'skills', routePath: SKILLS_PATH, label: 'mcp.sidebar.skills', icon: Sparkles };

const MARKET_ITEMS: readonly MarketItem[] = [
  SKILLS,
  { id: 'mcp', routePath: '/mcp-market/mcp', label: 'mcp.sidebar.mcp', icon: Plug },
  { id: 'experts', routePath: '/mcp-market/experts', label: 'mcp.sidebar.experts', icon: UsersRound },
  { id: 'mine', routePath: '/mcp-market/mine', label: 'mcp.sidebar.mine', icon: UserRound, dividerBefore: true },
  {
    id: 'review',
    routePath: '/mcp-market/review',
    label: 'mcp.sidebar.review',
    icon: ShieldCheck,
    dividerBefore: true,
    visible: ({ isReviewer }) => isReviewer,
    // An address that leads there holds until the role is known.
    routable: ({ isReviewer, roleLoading }) => isReviewer || roleLoading,
  },
];

export function listableItems(gate: ReviewGate): MarketItem[] {
  return MARKET_ITEMS.filter(({ visible }) => visible?.(gate) ?? true);
}

export function isRoutable({ visible, routable = visible }: MarketItem, gate: ReviewGate): boolean {
  return routable?.(gate) ?? true;
}

/** The entry whose page belongs to the path; the skills for any other path of the market. */
export function findMarketItem(path: string, gate: ReviewGate): MarketItem {
  return MARKET_ITEMS.find((item) => item.routePath === path && isRoutable(item, gate)) ?? SKILLS;
}
