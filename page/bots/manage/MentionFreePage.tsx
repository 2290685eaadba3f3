/*
 * Lists a bot's groups in two sections, with a switch per group, a search box and further pages on
 * scrolling. The view model's status picks what is shown: three states replace the whole page, the
 * others leave the list standing and add a spinner, a notice or a loading line. Typing, scrolling
 * and switching only call the model, and its notifications bring the page up to date. Unmounting
 * tells the model that the page was left.
 */
import { SearchX, UsersRound } from 'lucide-react';
import { type UIEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { EmptyState } from '@/framework/controls/EmptyState';
import { Notice } from '@/framework/controls/Notice';
import { Search } from '@/framework/controls/Search';
import { Spinner } from '@/framework/controls/Spinner';
import { Switch } from '@/framework/controls/Switch';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import type { BotGroup } from './botManageService';
import type { MentionFreeVM } from './MentionFreeVM';
import { ComingSoon, LoadFailed, PageLoading } from './pageStates';

const NEAR_END_PX = 48;

export function MentionFreePage({ vm }: { vm: MentionFreeVM }) {
  const { t } = useI18n();
  useListener(vm);
  // The effect does nothing on mounting; its cleanup runs when the page goes. leave() cancels a
  // search still waiting for its pause and sets the search box back to what the list holds, while
  // a running switch carries on.
  useEffect(() => () => vm.leave(), [vm]);
  const { status } = vm;

  function loadNearEnd({ currentTarget: list }: UIEvent) {
    // Measures what is left below the visible part: a height of 1000 scrolled to 560 in a 400
    // pixel view leaves 40, which is under 48, so the next page is asked for. Scroll events repeat
    // within that zone, so loadMore is called repeatedly too.
    if (list.scrollHeight - list.scrollTop - list.clientHeight < NEAR_END_PX) vm.loadMore();
  }

  // 'searching' must not return early like these three: that would unmount the search box, and the
  // user would lose the focus in the middle of typing.
  if (status === 'loading') return <PageLoading />;
  if (status === 'backendMissing') return <ComingSoon title={t('base.botManage.backendComingSoon')} />;
  if (status === 'loadFailed') return <LoadFailed onReload={vm.loadGroups} />;
  return (
    <div className="vz-bot-manage__groups">
      <Search
        value={vm.searchKeyword}
        placeholder={t('base.botManage.mentionFree.searchPlaceholder')}
        suffix={status === 'searching' && <Spinner size="sm" label={t('base.botManage.loading')} />}
        onChange={vm.setSearchKeyword}
      />
      {status === 'searchFailed' && <Notice tone="error">{t('base.botManage.mentionFree.searchFailed')}</Notice>}
      <div className="vz-bot-manage__list" onScroll={loadNearEnd}>
        <Groups vm={vm} />
        {status === 'loadingMore' && (
          <p className="vz-bot-manage__more" role="status">
            {t('base.botManage.loading')}
          </p>
        )}
      </div>
    </div>
  );
}

function Groups({ vm }: { vm: MentionFreeVM }) {
  const { t } = useI18n();
  const { enabled, others } = vm.visibleGroups();
  // An empty list proves something only once the status is 'ready'; during a search or after a
  // failed one no empty state appears. Spaces alone count as no search, matching the trimmed query
  // the model sends.
  if (enabled.length + others.length === 0 && vm.status === 'ready') {
    return vm.searchKeyword.trim() ? (
      <EmptyState icon={<SearchX />} title={t('base.botManage.mentionFree.noSearchResult')} />
    ) : (
      <EmptyState icon={<UsersRound />} title={t('base.botManage.mentionFree.empty')} />
    );
  }

  // An empty section gets no heading. The "group " prefix keeps row keys apart from heading keys,
  // so a group numbered 'others' could not clash with the heading of that name.
  const section = (key: string, title: string, groups: BotGroup[]) => [
    groups.length > 0 && (
      <h3 key={key} className="vz-bot-manage__heading">
        {title}
      </h3>
    ),
    ...groups.map((group) => <MentionFreeRow key={`group ${group.groupNo}`} group={group} vm={vm} />),
  ];
  // One flat list, so that a row keeps the focus when it moves to the other section.
  return [
    ...section(
      'enabled',
      t('base.botManage.mentionFree.sectionEnabled', { values: { count: enabled.length } }),
      enabled,
    ),
    ...section('others', t('base.botManage.mentionFree.sectionOthers'), others),
  ];
}

/**
 * The switch shows the confirmed value and spins while its group is busy, so it doesn't flip ahead
 * of the service's answer.
 */
function MentionFreeRow({ group, vm }: { group: BotGroup; vm: MentionFreeVM }) {
  const { t } = useI18n();
  const { groupNo, name, noMention, allowNoMention } = group;
  const state = noMention ? 'rowOn' : 'rowOff';
  // Being blocked outranks the state: a group with noMention true and allowNoMention false reads
  // as blocked although its switch is on.
  const status = t(`base.botManage.mentionFree.${allowNoMention ? state : 'rowBlocked'}`);
  const row = useRef<HTMLButtonElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a switched row moves, and whoever uses the keyboard goes along
  useLayoutEffect(() => {
    // Runs once the row stands in its new section but before the browser paints. A row focused by
    // pointer normally doesn't match, so the list stays put for mouse users; 'nearest' scrolls
    // only as far as needed.
    if (row.current?.matches(':focus-visible')) row.current.scrollIntoView({ block: 'nearest' });
  }, [noMention]);
  return (
    <Switch
      ref={row}
      className="vz-bot-manage__row vz-bot-manage__switch"
      aria-label={`${name}: ${status}`}
      checked={noMention}
      disabled={!allowNoMention}
      loading={vm.busyGroups.has(groupNo)}
      onChange={(enabled) => void vm.toggleMentionFree(groupNo, enabled)}
    >
      <span className="vz-bot-manage__lines">
        <CutText>{name}</CutText>
        <span className="vz-bot-manage__hint">{status}</span>
      </span>
    </Switch>
  );
}
