/*
 * Shows the banner of the system bot, two tabs with their counts, and the cards of the chosen tab,
 * all fed by one `BotStoreVM`. `Cards` decides between loading, failure, emptiness and the list,
 * and `Card` offers either a chat or the bot's details. Opening the details only sets
 * `botDetailUid` in the view model, which makes the dialog appear here; closing it clears the uid
 * again.
 */
import { Bot } from 'lucide-react';
import { AiBadge } from '@/framework/controls/AiBadge';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { LongList } from '@/framework/controls/LongList';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Tabs } from '@/framework/controls/Tabs';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { AwaitedList } from '../lists/rows';
import { ProfileDialog } from '../profile/ProfileDialog';
import { BotFatherBanner } from './BotFatherBanner';
import { BotStoreVM } from './BotStoreVM';
import { BOT_FATHER, type BotEntry } from './botLists';
import './BotStore.css';

/**
 * The list reckons with this height for each card, so a change to a card's styles may need a
 * change here.
 */
const CARD_HEIGHT = 76;
/**
 * The second character is a variation selector that asks for the coloured emoji instead of the
 * plain text sign.
 */
const GEAR = '\u2699\ufe0f';

/** The bots that the user has added and those that the space offers. It fills its container. */
export function BotStore() {
  const { t } = useI18n();
  const vm = useViewModel(() => new BotStoreVM());
  // Until data arrives both lists count as empty, so the tab labels show 0 while `Cards` shows the
  // loading state.
  const { my = [], store = [] } = vm.data ?? {};
  return (
    <div className="vz-bot-store">
      <BotFatherBanner
        avatar={<span className="vz-bot-store__gear">{GEAR}</span>}
        description={t('base.botStore.botFatherDesc')}
        onClick={() => vm.chatWith(BOT_FATHER.uid)}
      />
      <Tabs
        className="vz-bot-store__tabs"
        ariaLabel={t('contacts.filter.label')}
        tabs={[
          { value: 'my', label: t('base.botStore.myAI', { values: { count: my.length } }) },
          { value: 'store', label: t('base.botStore.aiPlaza', { values: { count: store.length } }) },
        ]}
        value={vm.activeTab}
        onSelect={vm.selectTab}
      />
      <Cards vm={vm} />
      {vm.botDetailUid && <ProfileDialog isBot target={{ uid: vm.botDetailUid }} onClose={vm.closeDetail} />}
    </div>
  );
}

function Cards({ vm }: { vm: BotStoreVM }) {
  const { t } = useI18n();
  const { activeTab, failure } = vm;
  const bots = vm.data?.[activeTab];
  // Loading means neither data nor failure. Once a tab has data, a failure no longer matters here
  // and the cards stay.
  if (!bots && failure === undefined) return <Skeleton face={32} label={t('base.botStore.loading')} />;
  if (!bots) return <AwaitedList failure={failure} onRetry={vm.load} />;
  if (bots.length === 0) {
    return activeTab === 'my' ? (
      <EmptyState icon={<Bot />} title={t('base.botStore.myEmptyTitle')} description={t('base.botStore.myEmptyHint')} />
    ) : (
      <EmptyState icon={<Bot />} title={t('base.botStore.storeEmpty')} />
    );
  }
  // The key gives each tab a list of its own, so no state of one list carries over to the other.
  // The bots of the user's own tab count as added whatever their `status` says.
  return (
    <LongList key={activeTab} className="vz-rows" items={bots} rowHeight={CARD_HEIGHT} keyOf={({ uid }) => uid}>
      {(bot) => <Card bot={bot} status={activeTab === 'my' ? 'added' : bot.status} vm={vm} />}
    </LongList>
  );
}

/**
 * "added" leads to a chat and "pending" disables the button; any other status, also a missing one,
 * lets the user open the details to add the bot.
 */
function Card({ bot, status, vm }: { bot: BotEntry; status: string | undefined; vm: BotStoreVM }) {
  const { t } = useI18n();
  const { uid, name, description, creator_name: creator } = bot;
  return (
    <div className="vz-entry">
      <span className="vz-entry__face">
        <LetterAvatar neutral name={name || 'B'} />
      </span>
      <div className="vz-entry__lines">
        <div className="vz-bot-store__name">
          <CutText>{name || uid}</CutText> <AiBadge size="small" />
        </div>
        <CutText className="vz-entry__note">{description || t('base.botStore.noDescription')}</CutText>
        {creator && <CutText className="vz-entry__note">{`${t('base.botStore.creator')} ${creator}`}</CutText>}
      </div>
      {status === 'added' ? (
        <VZButton size="sm" onClick={() => vm.chatWith(uid)}>
          {t('base.botStore.chat')}
        </VZButton>
      ) : (
        <VZButton size="sm" disabled={status === 'pending'} onClick={() => vm.showDetail(uid)}>
          {t(status === 'pending' ? 'base.botStore.pending' : 'base.botStore.add')}
        </VZButton>
      )}
    </div>
  );
}
