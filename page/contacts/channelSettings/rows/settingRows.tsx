// What the sections of a conversation's settings are made of, apart from the inline editor.
import { ChevronRight } from 'lucide-react';
import type { ComponentType, ReactNode } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import {
  ListItem,
  ListItemButton,
  ListItemButtonType,
  ListItemIcon,
  ListItemMuliteLine,
  ListItemSwitch,
  type ListItemSwitchContext,
} from '@/framework/controls/ListItem';
import { Row } from '@/framework/registry/sectionManager';
import './rows.css';

/** The key keeps a row's state with it while rows above come and go. A click anywhere in it records `trackEvent`. */
export function row<Props extends object>(key: string, cell: ComponentType<Props>, props: Props, trackEvent?: string) {
  return new Row({ cell, properties: { ...props, key }, trackEvent });
}

interface RowProps {
  title: string;
  onClick?: () => void;
}

export function ChannelSettingInfoRow({
  value,
  multiline = false,
  ...props
}: RowProps & { value?: ReactNode; multiline?: boolean }) {
  const Item = multiline ? ListItemMuliteLine : ListItem;
  return <Item {...props} subTitle={value} />;
}

/** Leads to another page, which its arrow says. */
export function ChannelSettingIconRow({ icon, ...props }: RowProps & { icon?: ReactNode }) {
  const end = (
    <span className="vz-setting-row__end">
      {icon}
      <ChevronRight size={16} />
    </span>
  );
  return <ListItemIcon {...props} icon={end} />;
}

export function ChannelSettingActionRow({ danger = false, ...props }: RowProps & { danger?: boolean }) {
  return <ListItemButton {...props} type={danger ? ListItemButtonType.warn : ListItemButtonType.default} />;
}

interface ToggleRowProps {
  title: string;
  subTitle?: string;
  checked: boolean;
  /** Names the switch for usage analytics. */
  settingKey?: string;
  /** The switch is busy until it settles. It reports its own failure. */
  onChange(checked: boolean): Promise<unknown>;
}

export function ChannelSettingToggleRow({ settingKey, onChange, ...props }: ToggleRowProps) {
  async function change(checked: boolean, item: ListItemSwitchContext) {
    const state = checked ? 'on' : 'off';
    if (settingKey) Zoz.shared.track('group_setting_toggled', { setting_key: settingKey, state });
    item.loading = true;
    await onChange(checked);
    item.loading = false;
  }
  return <ListItemSwitch {...props} onCheck={(checked, item) => void change(checked, item)} />;
}
