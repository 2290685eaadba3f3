import { LayoutGrid, type LucideIcon, Plug, Sparkles, UserRound, UsersRound } from 'lucide-react';
import { type ComponentType, useState } from 'react';
import { Tabs } from '@/framework/controls/Tabs';
import { isShellDocument } from '@/framework/desktop/shellDocument';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { MyConnectors } from '../connectors/list/MyConnectors';
import { MyExperts } from '../experts/list/MyExperts';
import { MarketPage } from '../parts/MarketPage';
import { MySkills } from '../skills/MySkills';
import { AllAssets } from './AllAssets';
import './MyAssetsPage.css';

const TYPES = {
  all: { label: 'mcp.mine.tabAll', icon: LayoutGrid, View: AllAssets },
  skills: { label: 'skillMarket.plugin.typeSkill', icon: Sparkles, View: MySkills },
  mcp: { label: 'skillMarket.plugin.typeConnector', icon: Plug, View: MyConnectors },
  experts: { label: 'skillMarket.plugin.typeExpert', icon: UserRound, View: () => <MyExperts kind="agent" /> },
  squads: { label: 'skillMarket.plugin.typeExpertTeam', icon: UsersRound, View: () => <MyExperts kind="squad" /> },
} satisfies Record<string, { label: TextKey; icon: LucideIcon; View: ComponentType }>;

type AssetType = keyof typeof TYPES;

/** What the user has published or drafted in the space: all together, or one kind with the way to publish more. */
export function MyAssetsPage() {
  const { t } = useI18n();
  const [type, setType] = useState(initialType);
  const { View } = TYPES[type];

  function show(next: AssetType) {
    keepInAddress(next);
    setType(next);
  }

  const tabs = Object.entries(TYPES).map(([value, { label, icon: Icon }]) => ({
    value: value as AssetType,
    label: (
      <>
        <Icon size={16} aria-hidden />
        {t(label)}
      </>
    ),
  }));
  const kinds = (
    <Tabs<AssetType>
      ariaLabel={t('mcp.mine.navAriaLabel')}
      className="vz-my-assets__kinds"
      tabs={tabs}
      value={type}
      onSelect={show}
    />
  );
  return (
    <MarketPage title={t('mcp.mine.pageTitle')} head={kinds}>
      <View />
    </MarketPage>
  );
}

/** A link can lead to one of the kinds, and a reload or the back button to the one that was open. */
function initialType(): AssetType {
  const type = isShellDocument() ? '' : (new URLSearchParams(location.search).get('type') ?? '');
  return Object.hasOwn(TYPES, type) ? (type as AssetType) : 'all';
}

/** What the kind before had in the address, such as its search, goes. The shell's document stays the same. */
function keepInAddress(type: AssetType): void {
  if (!isShellDocument()) history.replaceState(history.state, '', `${location.pathname}?type=${type}`);
}
