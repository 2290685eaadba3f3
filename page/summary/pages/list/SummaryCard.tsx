/*
 * Draws one task of the summary list as a card: a large button that opens it, a menu of actions,
 * and two answer buttons for an invitation. SummaryCard has readCard work out once, for the
 * signed-in user, what the card may show, and hands that result to StatusLine and bylineOf. The
 * card changes nothing itself: a click goes out through onOpen or onCommand together with the
 * task, and new props bring the outcome.
 */
import { Ellipsis, FileText, Users } from 'lucide-react';
import { ZERuv } from '@/framework/app/ZERuv';
import { Badge } from '@/framework/controls/Badge';
import { CutText } from '@/framework/controls/CutText';
import { classNames } from '@/framework/controls/classNames';
import { MenuItem } from '@/framework/controls/Menu';
import { MenuButton } from '@/framework/controls/MenuButton';
import { Spinner } from '@/framework/controls/Spinner';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TextKey } from '@/framework/text/i18n';
import { usePersonName } from '../../citations/PersonName';
import { knownSourceName } from '../../selectors/knownNames';
import {
  getSourceInfo,
  getStatusColor,
  getStatusLabel,
  getSummaryTypeKind,
  getSummaryTypeLabel,
} from '../../service/labels';
import type { SummaryTask } from '../../service/records';
import { formatRelativeTime } from '../../service/times';
import type { CardCommand } from './cardCommands';
import { type CardAction, type CardState, readCard } from './cardRules';
import './SummaryCard.css';

/**
 * The Record type demands a label for each CardAction, so an action added to the rules without a
 * text fails to compile.
 */
const ACTION_LABELS: Readonly<Record<CardAction, TextKey>> = {
  cancel: 'summary.summaryCard.cancelTask',
  retry: 'summary.summaryCard.retry',
  continue: 'summary.detail.continueRefine',
  regenerate: 'summary.summaryCard.regenerate',
  edit: 'summary.summaryCard.edit',
  schedule: 'summary.generation.scheduleUpdate',
  delete: 'summary.common.delete',
  leave: 'summary.summaryCard.leave',
};

/**
 * Both callbacks are given the task, so one pair of functions can serve all the cards of a list.
 */
interface SummaryCardProps {
  task: SummaryTask;
  active: boolean;
  /**
   * Goes to the open button, the menu and the answers alike, so a card enters or leaves the tab
   * order as a whole.
   */
  tabIndex: number;
  onOpen(task: SummaryTask): void;
  onCommand(command: CardCommand, task: SummaryTask): void;
}

export function SummaryCard({ task, active, tabIndex, onOpen, onCommand }: SummaryCardProps) {
  const { t } = useI18n();
  const card = readCard(task, ZERuv.loginInfo.uid);
  // A hook must run on every render, so an own card still calls it, but without an id, as its
  // byline does not name the creator.
  const creator = usePersonName(card.isOwn ? undefined : task.creator_id, task.creator_name);
  // The menu and the answers stand beside the open button and not inside it, because HTML allows
  // no button within a button. The explicit spaces keep the texts of neighbouring spans apart when
  // the button's content is read as one name.
  return (
    <article className={classNames('vz-summary-task', active && 'is-active')}>
      <button
        type="button"
        className="vz-summary-task__open"
        aria-pressed={active}
        tabIndex={tabIndex}
        onClick={() => onOpen(task)}
      >
        <StatusLine task={task} card={card} />{' '}
        <span className="vz-summary-task__line">
          <TypeIcon task={task} />
          <CutText className="vz-summary-task__title">{card.title}</CutText>
        </span>{' '}
        {card.topic && <CutText className="vz-summary-task__topic">{card.topic}</CutText>}{' '}
        <span className="vz-summary-task__line vz-summary-task__line--last">
          {card.isBot && <Tag>{t('summary.summaryCard.botTag')}</Tag>}{' '}
          <CutText>{bylineOf(task, card, creator, t)}</CutText>
        </span>
      </button>
      {card.actions.length > 0 && (
        <div className="vz-summary-task__menu">
          <MenuButton
            size="sm"
            icon={<Ellipsis />}
            label={t('base.conversationList.context.more')}
            tooltip={false}
            tabIndex={tabIndex}
          >
            {card.actions.map((action) => (
              <MenuItem
                key={action}
                danger={action === 'delete' || action === 'leave'}
                onClick={() => onCommand(action, task)}
              >
                {t(ACTION_LABELS[action])}
              </MenuItem>
            ))}
          </MenuButton>
        </div>
      )}
      {card.isInvited && (
        <div className="vz-summary-task__answers">
          <VZButton size="sm" variant="primary" tabIndex={tabIndex} onClick={() => onCommand('accept', task)}>
            {t('summary.action.accept')}
          </VZButton>
          <VZButton size="sm" tabIndex={tabIndex} onClick={() => onCommand('reject', task)}>
            {t('summary.action.reject')}
          </VZButton>
        </div>
      )}
    </article>
  );
}

function StatusLine({ task, card }: { task: SummaryTask; card: CardState }) {
  const { t } = useI18n();
  // Made before the branch below, since both forms of the line end with it. Without a need for
  // attention it is a falsy value, which React does not draw.
  const dot = task.needs_attention && <Badge dot className="vz-summary-task__dot" />;
  // While the task is generating, the spinner line takes the place of both source and status.
  if (card.isGenerating) {
    return (
      <span className="vz-summary-task__line vz-summary-task__line--generating">
        <Spinner size="sm" />
        <CutText>{t('summary.summaryCard.generating')}</CutText>
        {dot}
      </span>
    );
  }
  // Each source is copied with its name replaced, so the task that the list holds stays as it was.
  // A task without sources passes undefined on.
  const sources = task.sources?.map((source) => ({ ...source, source_name: knownSourceName(source) }));
  const source = getSourceInfo({ sources });
  return (
    <span className="vz-summary-task__line vz-summary-task__line--first">
      {source && <CutText>{source}</CutText>}{' '}
      <span className="vz-summary-task__status" style={{ color: getStatusColor(card.status) }}>
        {getStatusLabel(card.status)}
      </span>
      {dot}
    </span>
  );
}

function TypeIcon({ task }: { task: SummaryTask }) {
  const kind = getSummaryTypeKind(task);
  const label = getSummaryTypeLabel(kind);
  // Only the kind 'multi' gets the group icon; whatever else getSummaryTypeKind returns gets the
  // document. The name begins with a capital because JSX would take a lower-case one for an HTML
  // tag.
  const Icon = kind === 'multi' ? Users : FileText;
  return (
    <Tooltip content={label}>
      <Icon className="vz-summary-task__type" role="img" aria-label={label} size={16} />
    </Tooltip>
  );
}

/**
 * The order of the cases matters. A named bot comes first, so a card with both isOwn and isBot
 * names the bot and not the user. A bot without a name falls through to the lines for people, and
 * an empty creator name becomes the text for unknown.
 */
function bylineOf(
  { created_at, creator_bot_name: botName }: SummaryTask,
  { isOwn, isBot }: CardState,
  creator: string,
  t: ReturnType<typeof useI18n>['t'],
): string {
  // Relative to the moment of drawing, so the text ages until the card is drawn again.
  const time = formatRelativeTime(created_at);
  if (isBot && botName) return t('summary.summaryCard.botCreatedAt', { values: { name: botName, time } });
  if (isOwn) return t('summary.summaryCard.youStartedAt', { values: { time } });
  const name = creator || t('summary.common.unknown');
  return t('summary.summaryCard.startedAt', { values: { name, time } });
}
