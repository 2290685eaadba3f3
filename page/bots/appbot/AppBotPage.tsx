/*
 * Shows the apps of the current space below a search box, those of the platform before those of
 * the space. AppBotPage creates one AppBotsVM and hands it down. The components keep no state
 * themselves: they read the view model while drawing and call it on typing, on a retry and on a
 * click.
 */
import { LayoutGrid, SearchX } from 'lucide-react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { MenuColumn } from '@/framework/controls/MenuColumn';
import { Search } from '@/framework/controls/Search';
import { Skeleton } from '@/framework/controls/Skeleton';
import { Spinner } from '@/framework/controls/Spinner';
import { useFocusRescue } from '@/framework/controls/useFocusRescue';
import { VZAvatar } from '@/framework/controls/VZAvatar';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import { useViewModel } from '@/framework/viewModel/useViewModel';
import { CHANNEL_TYPE_PERSON } from '@/imClient/channelIds';
import { AppBotsVM } from './AppBotsVM';
import type { AppBot } from './appBotService';
import './AppBotPage.css';

/** The page of the menu "Apps". */
export function AppBotPage() {
  const { t } = useI18n();
  const vm = useViewModel(() => new AppBotsVM());
  // Body swaps its content when the state changes, and a focused row or retry button disappears
  // with it. The list's tabIndex of -1 lets it take focus from code without becoming a Tab stop.
  const list = useFocusRescue();
  return (
    <MenuColumn title={t('appbot.page.title')}>
      <Search
        className="vz-apps__search"
        value={vm.keyword}
        placeholder={t('appbot.page.searchPlaceholder')}
        onChange={vm.setKeyword}
      />
      <div ref={list} className="vz-apps__list" tabIndex={-1}>
        <Body vm={vm} />
      </div>
    </MenuColumn>
  );
}

function Body({ vm }: { vm: AppBotsVM }) {
  const { t } = useI18n();
  // Loading and failure have to be handled before the apps are read: reload does not clear the
  // list, so botsOf may still return the apps of the space that was just left.
  if (vm.state === 'loading') return <Skeleton label={t('appbot.state.loading')} rows={4} />;
  if (vm.state === 'error') {
    const retry = <VZButton onClick={vm.reload}>{t('appbot.action.retry')}</VZButton>;
    return <EmptyState error title={t('appbot.state.loadFailed')} action={retry} />;
  }

  const [platformBots, spaceBots, name] = [vm.botsOf('platform'), vm.botsOf('space'), vm.spaceName];
  // botsOf has already applied the search, so an empty result alone does not tell why nothing is
  // left. With a keyword it is worded as a search without matches, otherwise as a space without
  // apps.
  if (platformBots.length + spaceBots.length === 0) {
    return vm.keyword ? (
      <EmptyState icon={<SearchX />} title={t('appbot.state.noMatches')} />
    ) : (
      <EmptyState icon={<LayoutGrid />} title={t('appbot.state.empty')} />
    );
  }
  // The name is empty until the spaces have been loaded, and stays so when that fails or the space
  // is not among them; the title then does without it.
  const spaceTitle = name ? t('appbot.section.spaceWithName', { values: { name } }) : t('appbot.section.space');
  return (
    <>
      <Section title={t('appbot.section.platform')} bots={platformBots} vm={vm} />
      <Section title={spaceTitle} bots={spaceBots} vm={vm} />
    </>
  );
}

function Section({ title, bots, vm }: { title: string; bots: AppBot[]; vm: AppBotsVM }) {
  // Keeps a heading from standing alone, for instance when a search matches only apps of the other
  // scope.
  if (bots.length === 0) return null;
  return (
    <section aria-label={title}>
      <h2 className="vz-apps__heading">
        <CutText>{title}</CutText>
      </h2>
      {bots.map((bot) => (
        <AppRow key={bot.id} bot={bot} vm={vm} />
      ))}
    </section>
  );
}

/**
 * The button is not disabled while an app is being connected; selectBot itself ignores clicks in
 * the meantime. The row that waits is marked busy and shows the spinner.
 */
function AppRow({ bot, vm }: { bot: AppBot; vm: AppBotsVM }) {
  const { t } = useI18n();
  const isOpening = bot.uid === vm.openingUid;
  return (
    <button
      type="button"
      className="vz-press-row vz-apps__row"
      aria-current={bot.uid === vm.selectedUid}
      aria-busy={isOpening}
      onClick={() => void vm.selectBot(bot)}
    >
      <VZAvatar lazy size={40} channel={{ channelID: bot.uid, channelType: CHANNEL_TYPE_PERSON }} />
      <span className="vz-apps__lines">
        <CutText className="vz-apps__name">{bot.displayName}</CutText>{' '}
        <CutText className="vz-apps__description">{bot.description || t('appbot.list.defaultDescription')}</CutText>
      </span>
      {isOpening && (
        <span className="vz-apps__wait">
          <Spinner size="sm" />
        </span>
      )}
    </button>
  );
}
