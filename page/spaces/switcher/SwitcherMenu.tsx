import { ChevronRight, CirclePlus, LogIn, Settings2 } from 'lucide-react';
import { MenuSeparator, MenuTitle } from '@/framework/controls/Menu';
import { useI18n } from '@/framework/text/I18nProvider';
import type { SpaceRecord } from '@/im/spaces/spaceRecords';
import { ActionListItem } from '../rows/ActionListItem';
import { SpaceItem } from '../rows/SpaceItem';
import { useCanCreateSpace } from '../useCanCreateSpace';

export type UnreadBySpace = Readonly<Record<string, number>>;

export interface SwitcherMenuProps {
  spaces: readonly SpaceRecord[];
  currentSpaceId: string;
  totals: UnreadBySpace;
  news: UnreadBySpace;
  /** Runs before the callback of whichever row or entry is chosen. */
  onChoice: () => void;
  onSpaceSelect: (spaceId: string) => void;
  /** Each of these three adds its entry. */
  onJoinSpace?: () => void;
  onSpaceManagement?: () => void;
  onCreateSpace?: () => void;
}

export function SwitcherMenu({ spaces, currentSpaceId, totals, news, ...callbacks }: SwitcherMenuProps) {
  const { t } = useI18n();
  const canCreate = useCanCreateSpace();
  const entries = [
    { Icon: LogIn, label: t('base.navRail.spaceSwitcher.joinNewSpace'), run: callbacks.onJoinSpace },
    { Icon: Settings2, label: t('base.navRail.spaceSwitcher.spaceManagement'), run: callbacks.onSpaceManagement },
    { Icon: CirclePlus, label: t('base.spaceList.createSpace'), run: canCreate ? callbacks.onCreateSpace : undefined },
  ].filter((entry) => entry.run);

  const choosing = (run?: () => void) => () => {
    callbacks.onChoice();
    run?.();
  };

  return (
    <>
      <MenuTitle>{t('base.navRail.spaceSwitcher.joinedSpaces')}</MenuTitle>
      <div className="vz-space-switcher__spaces">
        {spaces.map((space) => (
          <SwitcherRow
            key={space.space_id}
            space={space}
            selected={space.space_id === currentSpaceId}
            total={totals[space.space_id] ?? 0}
            fresh={news[space.space_id] ?? 0}
            onClick={choosing(() => callbacks.onSpaceSelect(space.space_id))}
          />
        ))}
      </div>
      {entries.length > 0 && <MenuSeparator />}
      {entries.map(({ Icon, label, run }) => (
        <ActionListItem
          key={label}
          compact
          icon={<Icon size={16} />}
          label={label}
          trailing={<ChevronRight size={16} />}
          onClick={choosing(run)}
        />
      ))}
    </>
  );
}

interface SwitcherRowProps {
  space: SpaceRecord;
  selected: boolean;
  total: number;
  fresh: number;
  onClick: () => void;
}

function SwitcherRow({ space, total, fresh, ...row }: SwitcherRowProps) {
  const { t } = useI18n();
  const members = space.max_users > 0 ? 'memberCountWithLimit' : 'memberCount';
  const tone = fresh > 0 ? 'new' : 'total';
  const count = fresh > 0 ? fresh : total;
  return (
    <SpaceItem
      name={space.name}
      logo={space.logo}
      avatarSize="switcher"
      meta={t(`base.navRail.spaceSwitcher.${members}`, { values: { count: space.member_count, max: space.max_users } })}
      unreadCount={count}
      unreadTone={tone}
      unreadLabel={t(`base.navRail.spaceSwitcher.${tone}Unread`, { values: { count } })}
      {...row}
    />
  );
}
