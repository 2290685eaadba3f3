import { Building2 } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { spaceUnreadStore } from '@/chat/store/spaceUnreadStore';
import { ZERuv } from '@/framework/app/ZERuv';
import { Badge } from '@/framework/controls/Badge';
import { classNames } from '@/framework/controls/classNames';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { Tooltip } from '@/framework/controls/Tooltip';
import { useI18n } from '@/framework/text/I18nProvider';
import { SwitcherMenu, type SwitcherMenuProps, type UnreadBySpace } from './SwitcherMenu';
import { useSpaceUnreads } from './useSpaceUnreads';
import './NavSpaceSwitcher.css';

interface NavSpaceSwitcherProps extends Omit<SwitcherMenuProps, 'totals' | 'news' | 'onChoice'> {
  /** In place of the unread store's counts. */
  totalUnreadBySpace?: UnreadBySpace;
  newUnreadBySpace?: UnreadBySpace;
  /** The user is about to see the list. */
  onOpen?: () => void;
}

/** The rail's last button, in the rail's classes. Its badge counts what arrived in other spaces since the last look. */
export function NavSpaceSwitcher({ totalUnreadBySpace, newUnreadBySpace, onOpen, ...menu }: NavSpaceSwitcherProps) {
  const { t } = useI18n();
  const { spaces, currentSpaceId } = menu;
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const stored = useSpaceUnreads(currentSpaceId);

  // Once the flyout goes, in whichever way, the user has seen what was new.
  useEffect(() => (open ? () => spaceUnreadStore.clearNewUnreads() : undefined), [open]);

  const news = newUnreadBySpace ?? stored.newBySpace;
  const others = spaces.filter((space) => space.space_id !== currentSpaceId);
  const count = others.reduce((sum, space) => sum + (news[space.space_id] ?? 0), 0);
  const switchText = t('base.navRail.spaceSwitcher.switch');
  const current = spaces.find((space) => space.space_id === currentSpaceId)?.name;
  const label = current ?? switchText;
  const deed = count > 0 ? t('base.navRail.spaceSwitcher.switchWithNewUnread', { values: { count } }) : switchText;

  function toggle() {
    if (!open) {
      onOpen?.();
      // Only the service knows what the user has read of other spaces in other windows.
      ZERuv.mittBus.emit('conversations-outdated');
    }
    setOpen(!open);
  }

  return (
    <>
      <Tooltip content={!open && label} placement="right">
        <button
          ref={trigger}
          type="button"
          className={classNames('vz-navrail__item vz-space-switcher', count > 0 && 'vz-space-switcher--unread')}
          aria-label={[deed, current].filter(Boolean).join(' · ')}
          aria-haspopup="dialog"
          aria-expanded={open}
          onClick={toggle}
        >
          <Building2 size={20} />
          <span className="vz-navrail__label">{label}</span>
          <Badge className="vz-navrail__badge" count={count} />
        </button>
      </Tooltip>
      <NavFlyout
        className="vz-space-switcher__flyout"
        size="lg"
        role="dialog"
        ariaLabel={t('base.navRail.spaceSwitcher.joinedSpaces')}
        open={open}
        triggerRef={trigger}
        onOpenChange={setOpen}
      >
        <SwitcherMenu
          {...menu}
          totals={totalUnreadBySpace ?? stored.totalBySpace}
          news={news}
          onChoice={() => setOpen(false)}
        />
      </NavFlyout>
    </>
  );
}
