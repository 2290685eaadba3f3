import type { ComponentType } from 'react';
import { lateView } from '@/framework/late/lateView';

export const SKILLS_PATH = '/mcp-market/skills';

/** The pages by route. Each is defined once, so that placing it again in the right pane keeps what it shows. */
export const MARKET_PAGES: Readonly<Record<string, ComponentType>> = {
  [SKILLS_PATH]: lateView(() => import('../skills/SkillListPage').then((code) => code.SkillListPage)),
  '/mcp-market/mcp': lateView(() =>
    import('../connectors/list/McpMarketListPage').then((code) => code.McpMarketListPage),
  ),
  '/mcp-market/experts': lateView(() =>
    import('../experts/list/ExpertMarketListPage').then((code) => code.ExpertMarketListPage),
  ),
  '/mcp-market/mine': lateView(() => import('../mine/MyAssetsPage').then((code) => code.MyAssetsPage)),
  '/mcp-market/review': lateView(() => import('../review/SpaceReviewPage').then((code) => code.SpaceReviewPage)),
};
