/*
 * Draws settings rows, nearly all on one frame that picks the element and the click classes; the
 * variants only fill it with a value, an icon, two lines or centred text. The switch row wraps
 * `Switch` instead, and hands its callback an object whose `loading` setter drives the row's React
 * state.
 */
import { type CSSProperties, type ReactNode, useState } from 'react';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { Switch } from './Switch';
import './ListItem.css';

// The rows of settings panels, which `Sections` draws.

interface RowProps {
  title?: ReactNode;
  style?: CSSProperties;
  onClick?: () => void;
}

interface RowFrameProps extends Omit<RowProps, 'title'> {
  className?: string;
  tooltip?: string;
  children: ReactNode;
}

/** A row is a button exactly when it does something. */
function RowFrame({ className, tooltip, onClick, ...attributes }: RowFrameProps) {
  const classes = classNames('vz-list-item', onClick ? 'vz-list-item-ripple' : 'vz-list-item-static', className);
  if (!onClick) return <div className={classes} title={tooltip} {...attributes} />;
  // The handler is called without the click event, so one with an optional parameter doesn't take
  // the event for it.
  return <button type="button" className={classes} title={tooltip} onClick={() => onClick()} {...attributes} />;
}

export function ListItem({ title, subTitle, style, onClick }: RowProps & { subTitle?: ReactNode }) {
  return (
    <RowFrame style={style} onClick={onClick} tooltip={typeof subTitle === 'string' ? subTitle : undefined}>
      <span className="vz-list-item__title">{title}</span> <span className="vz-list-item__value">{subTitle}</span>
    </RowFrame>
  );
}

export function ListItemMuliteLine({ title, subTitle, style, onClick }: RowProps & { subTitle?: ReactNode }) {
  const { t } = useI18n();
  // Only null, undefined and the empty string count as not set; a 0 is drawn as a value.
  if (subTitle == null || subTitle === '') {
    return <ListItem title={title} subTitle={t('base.common.notSet')} style={style} onClick={onClick} />;
  }
  return (
    <RowFrame style={style} onClick={onClick}>
      <TwoLines title={title} subTitle={subTitle} />
    </RowFrame>
  );
}

export function ListItemIcon({ title, icon, style, onClick }: RowProps & { icon?: ReactNode }) {
  return (
    <RowFrame style={style} onClick={onClick}>
      <span className="vz-list-item__title">{title}</span>
      <span className="vz-list-item__icon">{icon}</span>
    </RowFrame>
  );
}

/**
 * The object and the type share one name: `ListItemButtonType.warn` is the value 1, and the type
 * is `0 | 1`.
 */
export const ListItemButtonType = { default: 0, warn: 1 } as const;
export type ListItemButtonType = (typeof ListItemButtonType)[keyof typeof ListItemButtonType];

export function ListItemButton({ title, type, style, onClick }: RowProps & { type?: ListItemButtonType }) {
  const className = classNames('vz-list-item--centered', type === ListItemButtonType.warn && 'vz-list-item--warn');
  return (
    <RowFrame className={className} style={style} onClick={onClick}>
      {title}
    </RowFrame>
  );
}

export function ListItemTip({ tip }: { tip?: ReactNode }) {
  return <RowFrame className="vz-list-item--centered vz-list-item--tip">{tip}</RowFrame>;
}

/** The row as `onCheck` gets it: the caller sets `loading` while its request runs and clears it after. */
export interface ListItemSwitchContext {
  loading: boolean;
}

interface ListItemSwitchProps extends Omit<RowProps, 'onClick'> {
  subTitle?: ReactNode;
  checked?: boolean;
  onCheck?: (checked: boolean, row: ListItemSwitchContext) => void;
}

export function ListItemSwitch({ title, subTitle, checked, onCheck, style }: ListItemSwitchProps) {
  const [loading, setLoading] = useState(false);
  // Created once, so a request that set `loading` clears it on the same object, however often the
  // row was drawn in between.
  const [row] = useState(() => switchContext(setLoading));
  return (
    <Switch
      className="vz-list-item vz-list-item-ripple"
      style={style}
      checked={checked}
      loading={loading}
      onChange={(next) => onCheck?.(next, row)}
    >
      <TwoLines title={title} subTitle={subTitle} />
    </Switch>
  );
}

/**
 * Keeps its own copy beside the React state, so that `row.loading` read right after `row.loading =
 * true` is already true; the state would show it only in the next render.
 */
function switchContext(onLoadingChange: (loading: boolean) => void): ListItemSwitchContext {
  let loading = false;
  return {
    get loading() {
      return loading;
    },
    set loading(value) {
      loading = value;
      onLoadingChange(value);
    },
  };
}

function TwoLines({ title, subTitle }: { title: ReactNode; subTitle: ReactNode }) {
  // An empty string or a 0 still gets its subtitle span; only null and undefined leave it out.
  return (
    <span className="vz-list-item__lines">
      <span>{title}</span> {subTitle != null && <span className="vz-list-item__subtitle">{subTitle}</span>}
    </span>
  );
}
