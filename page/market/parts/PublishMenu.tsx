/*
 * Shows a button that opens and closes a menu of ways to publish, each with a title and a hint.
 * Whether the menu is open is kept here and changed from three sides: the button toggles it, the
 * flyout reports its own changes, and choosing an entry closes it. The caller only supplies the
 * entries and what each one does.
 */
import { ChevronDown, Upload } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { MenuItem } from '@/framework/controls/Menu';
import { NavFlyout } from '@/framework/controls/NavFlyout';
import { VZButton } from '@/framework/controls/VZButton';
import './PublishMenu.css';

/**
 * `testid` is also the React key of the entry, so no two methods of one menu may share it.
 */
interface PublishMethod {
  title: string;
  hint: string;
  icon: ReactNode;
  testid: string;
  onChoose(): void;
}

interface PublishMenuProps {
  label: string;
  testid: string;
  methods: readonly PublishMethod[];
}

/** The ways to publish something of one's own: by a bot or by hand. */
export function PublishMenu({ label, testid, methods }: PublishMenuProps) {
  const trigger = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  return (
    <>
      <VZButton
        ref={trigger}
        variant="primary"
        icon={<Upload />}
        data-testid={testid}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        <span className="vz-publish-menu__label">
          {label}
          <ChevronDown size={16} aria-hidden />
        </span>
      </VZButton>
      <NavFlyout
        open={open}
        onOpenChange={setOpen}
        triggerRef={trigger}
        placement="bottom-end"
        size="lg"
        role="menu"
        ariaLabel={label}
      >
        {methods.map((method) => (
          <MenuItem
            key={method.testid}
            icon={method.icon}
            data-testid={method.testid}
            onClick={() => {
              // Comes first, so that the menu closes even if `onChoose` throws.
              setOpen(false);
              method.onChoose();
            }}
          >
            {method.title}
            <span className="vz-publish-menu__hint">{method.hint}</span>
          </MenuItem>
        ))}
      </NavFlyout>
    </>
  );
}
