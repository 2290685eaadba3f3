/*
 * Draws the caller's rows as divs with table roles, one cell for each column, and keeps no state
 * of its own. A row object goes whole to the row, its name button, its badge and its action
 * buttons, and each reads the fields it needs from it. Clicks rise from the name button to the
 * row, which opens the plugin, while the actions cell stops its clicks before they get there. The
 * caller decides which actions exist by the callbacks it hands in, and has to pass new rows for
 * anything to change on screen.
 */
import {
  ArrowDownToLine,
  Building2,
  Check,
  CircleX,
  Clock,
  Globe,
  Lock,
  type LucideIcon,
  Pencil,
  Trash2,
  Upload,
  X,
} from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import {
  type DisplayStatus,
  displayStatusLabel,
  displayStatusTone,
  pluginTypeLabel,
  type RowType,
  type StatusTone,
  type Visibility,
  visibilityLabel,
  WIRE_TYPE,
} from '../records/vocabulary';
import { formatCount } from '../rules/formats';
import './MineTable.css';

/** What can be done to a plugin in its row, in the order of the buttons. */
const ACTIONS = [
  { name: 'approve', text: 'skillMarket.review.approve', aria: 'skillMarket.plugin.ariaApprove', icon: Check },
  { name: 'reject', text: 'skillMarket.review.reject', aria: 'skillMarket.plugin.ariaReject', icon: X },
  { name: 'publish', text: 'skillMarket.plugin.actionPublish', aria: 'skillMarket.plugin.ariaPublish', icon: Upload },
  { name: 'upgrade', text: 'skillMarket.plugin.actionUpgrade', aria: 'skillMarket.plugin.ariaUpgrade', icon: Upload },
  {
    name: 'cancelReview',
    text: 'skillMarket.plugin.actionCancelReview',
    aria: 'skillMarket.plugin.ariaCancelReview',
    icon: Clock,
  },
  {
    name: 'delist',
    text: 'skillMarket.plugin.actionDelist',
    aria: 'skillMarket.plugin.ariaDelist',
    icon: ArrowDownToLine,
  },
  { name: 'edit', text: 'skillMarket.plugin.actionEdit', aria: 'skillMarket.plugin.ariaEdit', icon: Pencil },
  { name: 'delete', text: 'skillMarket.plugin.actionDelete', aria: 'skillMarket.plugin.ariaDelete', icon: Trash2 },
] as const satisfies readonly { name: string; text: TextKey; aria: TextKey; icon: LucideIcon }[];

/**
 * Derived from the list, so a new entry there is at once a key that a row's `actions` may carry,
 * and the lists below can hold no name that has no button.
 */
type ActionName = (typeof ACTIONS)[number]['name'];

/**
 * These get a class for the stylesheet only; their button variant stays `secondary` like that of
 * the others with words.
 */
const PRIMARY: readonly ActionName[] = ['approve', 'publish', 'upgrade'];
/**
 * `delete` is in the next list too, so it is drawn both as dangerous and as a bare icon.
 */
const DANGEROUS: readonly ActionName[] = ['delist', 'delete'];
/** Known by their icon. */
const WORDLESS: readonly ActionName[] = ['edit', 'delete'];

/**
 * Only `id`, `type` and `name` are required. A missing description, category, version, visibility
 * or status shows as a dash. The `id` is the React key as well as the tracked object id, so it has
 * to be unique among the rows.
 */
export interface MineTableRow {
  id: string;
  type: RowType;
  /** The kind as the analytics name it. */
  trackItemType?: string;
  icon?: ReactNode;
  name: string;
  /** Names the row and its buttons, where that isn't the shown name. */
  spokenName?: string;
  description?: string;
  category?: string;
  version?: string;
  /** The listed version, when the row offers a newer one. */
  versionFrom?: string;
  visibility?: Visibility;
  views?: number;
  downloads?: number;
  status?: DisplayStatus;
  /** For a state that isn't a plugin's. */
  statusLabel?: string;
  /**
   * Wins over the tone that follows from `status`. The value `rejected` makes the row count as
   * rejected even when it has no `status`.
   */
  statusTone?: StatusTone;
  /**
   * Shown under the name and as the badge's title, but only while the row counts as rejected;
   * otherwise it is ignored.
   */
  rejectReason?: string;
  /** A second line under the name. */
  meta?: ReactNode;
  /**
   * Without it a click on the row does nothing, though the name is still drawn as a button.
   */
  onOpen?: () => void;
  /** There is a button for each that is given. */
  actions?: { [Name in ActionName]?: () => void };
  /** Disables the actions, but not the name. */
  busy?: boolean;
}

/**
 * The order has to match that of the cells in `MineRow`, as nothing else ties a heading to its
 * cells. `key` only ends the class name and occurs twice as `num`, which is why the headings take
 * their label as the React key.
 */
const COLUMNS: readonly { key: string; label: TextKey }[] = [
  { key: 'name', label: 'skillMarket.plugin.columnName' },
  { key: 'desc', label: 'skillMarket.plugin.columnDescription' },
  { key: 'category', label: 'skillMarket.plugin.columnCategory' },
  { key: 'version', label: 'skillMarket.plugin.columnVersion' },
  { key: 'visibility', label: 'skillMarket.plugin.columnVisibility' },
  { key: 'num', label: 'skillMarket.plugin.columnViews' },
  { key: 'num', label: 'skillMarket.plugin.columnDownloads' },
  { key: 'status', label: 'skillMarket.plugin.columnStatus' },
  { key: 'actions', label: 'skillMarket.plugin.columnActions' },
];

/**
 * Plugins that the user manages rather than browses: one's own, or those under review. It decides nothing about their
 * state. Where the columns don't fit side by side, each row takes two lines.
 */
export function MineTable({ rows, ariaLabel }: { rows: readonly MineTableRow[]; ariaLabel?: string }) {
  const { t } = useI18n();
  return (
    <div className="vz-mine">
      {/* biome-ignore-start lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: a row that folds can't be a table's */}
      <div role="table" aria-label={ariaLabel ?? t('skillMarket.mineTable.ariaLabel')} className="vz-mine__table">
        <div role="row" className="vz-mine__row vz-mine__row--head">
          {COLUMNS.map(({ key, label }) => (
            <div key={label} role="columnheader" className={`vz-mine__cell vz-mine__cell--${key}`}>
              {t(label)}
            </div>
          ))}
        </div>
        {rows.map((row) => (
          <MineRow key={row.id} row={row} />
        ))}
      </div>
      {/* biome-ignore-end lint/a11y/useSemanticElements lint/a11y/useFocusableInteractive: see above */}
    </div>
  );
}

/**
 * Holds the one click handler that opens a plugin. The name button has none of its own and relies
 * on its click bubbling up to here.
 */
function MineRow({ row }: { row: MineTableRow }) {
  const { t } = useI18n();
  const { name, description, category, visibility } = row;
  return (
    // biome-ignore lint/a11y: see the table; the name is a button, whose click by a key arrives here too
    <div
      role="row"
      aria-label={row.spokenName ?? name}
      className="vz-mine__row"
      data-track="market_card_opened"
      data-object-id={row.id}
      data-track-item-type={row.trackItemType}
      onClick={({ target }) => {
        // Whoever selects a text by the mouse wants to copy it. A press on a button leaves an earlier selection alone.
        const isOnName = target instanceof Element && target.closest('button') !== null;
        // `getSelection()` may return null, which gives undefined here and still opens the row.
        // Only a selection that really spans something, with the click outside a button, keeps it
        // shut.
        if (isOnName || getSelection()?.isCollapsed !== false) row.onOpen?.();
      }}
    >
      <Cell column="name">
        <NameButton row={row} />
      </Cell>
      <Cell column="desc" title={description}>
        <span className="vz-mine__text">{description || '—'}</span>
      </Cell>
      <Cell column="category" title={category || undefined}>
        <span className="vz-mine__text">{category || '—'}</span>
      </Cell>
      <Cell column="version">{versionText(row)}</Cell>
      <Cell column="visibility">{visibility ? <VisibilityMark visibility={visibility} /> : '—'}</Cell>
      <Cell column="num" data-label={t('skillMarket.plugin.columnViews')}>
        {formatCount(row.views)}
      </Cell>
      <Cell column="num" data-label={t('skillMarket.plugin.columnDownloads')}>
        {formatCount(row.downloads)}
      </Cell>
      <Cell column="status">
        <StatusBadge row={row} />
      </Cell>
      <Cell column="actions" data-track-ignore onClick={(event) => event.stopPropagation()}>
        <RowActions row={row} />
      </Cell>
    </div>
  );
}

/**
 * The attributes are spread last and bring the children along, so a `className` passed in would
 * replace the cell's classes rather than add to them.
 */
function Cell({ column, ...attributes }: ComponentProps<'div'> & { column: string }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: see the table
    <div role="cell" className={`vz-mine__cell vz-mine__cell--${column}`} {...attributes} />
  );
}

/** Its title names it, and what else it shows describes it. */
function NameButton({ row }: { row: MineTableRow }) {
  const { t } = useI18n();
  const id = useId();
  // Falsy unless the row is rejected and a reason was given, so the line for it is left out in
  // both other cases.
  const reason = isRejected(row) && row.rejectReason;
  // All three ids are listed even when the meta or reason isn't drawn, since an id that matches
  // nothing is skipped. `aria-hidden` keeps these parts out of the button's name, yet a
  // description may still refer to hidden elements.
  return (
    <button type="button" className="vz-mine__name" aria-describedby={`${id}type ${id}meta ${id}reason`}>
      {row.icon}
      <span className="vz-mine__lines">
        <span className="vz-mine__title">
          <b title={row.name}>{row.name}</b>
          <Tag id={`${id}type`} aria-hidden>
            {pluginTypeLabel(WIRE_TYPE[row.type])}
          </Tag>
        </span>
        {row.meta && (
          <span id={`${id}meta`} aria-hidden className="vz-mine__note">
            {row.meta}
          </span>
        )}
        {reason && (
          <span id={`${id}reason`} aria-hidden className="vz-mine__note vz-mine__note--reason" title={reason}>
            {t('skillMarket.review.reasonInline', { values: { reason } })}
          </span>
        )}
      </span>
    </button>
  );
}

/**
 * With `version` 1.2.0 and `versionFrom` 1.1.0 this gives "v1.1.0 → v1.2.0". Without `version` it
 * is a dash, even if `versionFrom` is set. The "v" is added here, so the values come without one.
 */
function versionText({ version, versionFrom }: MineTableRow): string {
  if (!version) return '—';
  return versionFrom ? `v${versionFrom} → v${version}` : `v${version}`;
}

function VisibilityMark({ visibility }: { visibility: Visibility }) {
  const Icon = visibilityIcon(visibility);
  return (
    <span className="vz-mine__visibility">
      <Icon size={14} aria-hidden />
      <span className="vz-mine__text">{visibilityLabel(visibility)}</span>
    </span>
  );
}

/**
 * Whatever is neither system, public nor private gets the building, including any value added to
 * the type later.
 */
function visibilityIcon(visibility: Visibility): LucideIcon {
  if (visibility === 'system' || visibility === 'public') return Globe;
  return visibility === 'private' ? Lock : Building2;
}

/**
 * Turns a state's tone into a tag's. A draft has none and leaves the tag as it looks by default.
 */
const TAG_TONES = {
  draft: undefined,
  pending: 'info',
  published: 'success',
  rejected: 'error',
  delisted: 'warning',
} as const;

function StatusBadge({ row }: { row: MineTableRow }) {
  const { status, statusLabel } = row;
  // Either one is enough for a badge: a label alone is shown as it is, and a status alone gets its
  // label from the vocabulary.
  if (!status && !statusLabel) return '—';
  const tone = row.statusTone ?? displayStatusTone(status ?? '');
  // Tested apart from the tone, as `status` may say rejected while `statusTone` says something
  // else. A row with only a label and the tone `rejected` gets the error colour, the cross and the
  // reason as its title.
  const rejected = isRejected(row);
  return (
    <Tag tone={TAG_TONES[tone]} title={(rejected && row.rejectReason) || undefined}>
      {tone === 'pending' && <Clock size={12} aria-hidden />}
      {rejected && <CircleX size={12} aria-hidden />}
      {statusLabel || displayStatusLabel(status ?? '')}
    </Tag>
  );
}

/**
 * Shared by the name button and the badge, so that both show the reason for the same rows.
 */
const isRejected = ({ status, statusTone }: MineTableRow) => status === 'rejected' || statusTone === 'rejected';

/**
 * Walks the fixed list rather than the row's own object, so the buttons keep their order however
 * the caller wrote the callbacks. An action without a callback yields undefined, which React draws
 * as nothing.
 */
function RowActions({ row: { name, spokenName = name, actions = {}, busy } }: { row: MineTableRow }) {
  const { t } = useI18n();
  return ACTIONS.map((action) => {
    const run = actions[action.name];
    const text = t(action.text);
    // For `delete` this gives a ghost button with the icon alone and the word as its title;
    // `publish` gets a secondary one that shows its word and needs no title.
    const isWordless = WORDLESS.includes(action.name);
    return (
      run && (
        <VZButton
          key={action.name}
          size="sm"
          variant={isWordless ? 'ghost' : 'secondary'}
          danger={DANGEROUS.includes(action.name)}
          className={PRIMARY.includes(action.name) ? 'vz-mine__primary' : undefined}
          iconOnly={isWordless}
          icon={<action.icon />}
          disabled={busy}
          aria-label={t(action.aria, { values: { name: spokenName } })}
          title={isWordless ? text : undefined}
          onClick={() => run()}
        >
          {text}
        </VZButton>
      )
    );
  });
}
