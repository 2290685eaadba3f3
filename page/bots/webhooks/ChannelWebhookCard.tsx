/*
 * Draws one incoming webhook as a list entry: its picture, its name and state, when it was made
 * and used, and the buttons that act on it. It holds no state and makes no request; each action
 * goes to the parent through a callback, and the result comes back as new props. `manageable`
 * decides whether the switch and the buttons exist, while the rest is shown to everyone.
 */
import { Pencil, RefreshCw, Send, Trash2 } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { IconButton } from '@/framework/controls/IconButton';
import { Switch } from '@/framework/controls/Switch';
import { Tag } from '@/framework/controls/Tag';
import { Tooltip } from '@/framework/controls/Tooltip';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { useI18n } from '@/framework/text/I18nProvider';
import type { IncomingWebhook } from '@/im/sources/incomingWebhookService';
import { RobotIcon } from '@/messages/webhook/RobotIcon';
import { isWebhookEnabled } from './webhookRules';

interface ChannelWebhookCardProps {
  item: IncomingWebhook;
  /** Empty when it isn't known. */
  creatorName: string;
  /**
   * When false, the switch and the buttons are left out altogether instead of being disabled.
   */
  manageable: boolean;
  toggling: boolean;
  /**
   * Sets only `aria-disabled` on the test button and leaves `onTest` wired, so the handler has to
   * check again, as `WebhookListVM.test` does with `canTest`.
   */
  testable: boolean;
  /**
   * Gets the state that is wanted, not the present one.
   */
  onToggle(enabled: boolean): void;
  onEdit(): void;
  onRegenerate(): void;
  onTest(): void;
  onDelete(): void;
}

export function ChannelWebhookCard(props: ChannelWebhookCardProps) {
  const { t } = useI18n();
  const { item, manageable } = props;
  // Taken from the item and not from the last click, so the switch turns only once the parent
  // passes a changed item.
  const enabled = isWebhookEnabled(item);
  return (
    <li className="vz-webhook" aria-label={item.name}>
      {item.avatar ? (
        <VZAvatar src={item.avatar} />
      ) : (
        <span className="vz-webhook__robot">
          <RobotIcon size={20} />
        </span>
      )}
      <div className="vz-webhook__body">
        <div className="vz-webhook__head">
          <CutText className="vz-webhook__name">{item.name}</CutText>
          {!enabled && <Tag>{t('base.channelWebhook.status.disabled')}</Tag>}
          {manageable && (
            <Switch
              aria-label={t('base.channelWebhook.action.toggle')}
              checked={enabled}
              loading={props.toggling}
              onChange={props.onToggle}
            />
          )}
        </div>
        <Meta item={item} creatorName={props.creatorName} />
        {manageable && <Actions {...props} />}
      </div>
    </li>
  );
}

function Meta({ item, creatorName: name }: Pick<ChannelWebhookCardProps, 'item' | 'creatorName'>) {
  const { t, format } = useI18n();
  // The item's times are in seconds and the formatter takes milliseconds: 1700000000 becomes
  // 1700000000000.
  const time = format.date(item.created_at * 1000);
  // A missing or zero time gives an empty text, not a day in 1970. The usage line depends on
  // `call_count` alone and may therefore show without a time.
  const lastUse = item.last_used_at ? format.dateTime(item.last_used_at * 1000) : '';
  return (
    <div className="vz-webhook__meta">
      <p>
        {name
          ? t('base.channelWebhook.meta.createdBy', { values: { name, time } })
          : t('base.channelWebhook.meta.created', { values: { time } })}
      </p>
      {item.call_count > 0 && (
        <p>{t('base.channelWebhook.meta.usage', { values: { count: item.call_count, time: lastUse } })}</p>
      )}
    </div>
  );
}

function Actions({ item, testable, onEdit, onRegenerate, onTest, onDelete }: ChannelWebhookCardProps) {
  const { t } = useI18n();
  // Serves as the button's label and as the tooltip. Only a disabled webhook gets the hint
  // instead; during a running test or the pause after it the tooltip stays the same.
  const test = t('base.channelWebhook.action.test');
  return (
    <div className="vz-webhook__actions">
      <IconButton
        size="sm"
        icon={<Pencil />}
        label={t('base.channelWebhook.action.edit')}
        data-testid="webhook-edit-btn"
        onClick={onEdit}
      />
      <IconButton
        size="sm"
        icon={<RefreshCw />}
        label={t('base.channelWebhook.action.regenerate')}
        onClick={onRegenerate}
      />
      <Tooltip content={isWebhookEnabled(item) ? test : t('base.channelWebhook.action.testDisabledHint')}>
        {/* Not `disabled`: it keeps the focus while it rests, and the keyboard reaches its reason. */}
        <IconButton size="sm" icon={<Send />} label={test} tooltip={false} aria-disabled={!testable} onClick={onTest} />
      </Tooltip>
      <IconButton
        size="sm"
        danger
        icon={<Trash2 />}
        label={t('base.channelWebhook.action.delete')}
        onClick={onDelete}
      />
    </div>
  );
}
