/*
 * Switches between two pages inside the detail dialog: the squad with its strategies and members,
 * and a single member. The view model says which member is open, so pressing a row or the back
 * button changes it there and this draws again. The row that was pressed is remembered here, in
 * the component, which stays mounted through the switch and can therefore give the focus back. A
 * member is drawn by the same view as a single expert.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useState } from 'react';
import { Tag } from '@/framework/controls/Tag';
import { VZButton } from '@/framework/controls/VZButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { SquadDetail, SquadMember } from '../records';
import type { ExpertDetailVM } from './ExpertDetailVM';
import { ExpertSpecView, Section } from './ExpertSpecView';
import { MemberAvatar } from './MemberAvatar';

/** How a squad works that doesn't say so itself. */
const DEFAULT_STRATEGIES = [
  'mcp.expert.defaultStrategy1',
  'mcp.expert.defaultStrategy2',
  'mcp.expert.defaultStrategy3',
  'mcp.expert.defaultStrategy4',
] as const;

/** How the squad works and who is in it, or one of its members. */
export function SquadView({ squad, vm }: { squad: SquadDetail; vm: ExpertDetailVM }) {
  const { t } = useI18n();
  const { member } = vm;
  // Has the focus again when the user comes back.
  const [visited, setVisited] = useState<SquadMember>();
  // This early return has to stay below the hooks, because React needs the same hooks to run on
  // each render, whichever page is shown.
  if (member) {
    // The pressed row disappears with the list and would take the keyboard focus with it, so the
    // back button takes the focus as it appears.
    return (
      <>
        <div className="vz-expert-detail__member">
          <VZButton size="sm" variant="ghost" icon={<ChevronLeft />} autoFocus onClick={() => vm.showMember(undefined)}>
            {t('mcp.expert.backToSquad')}
          </VZButton>
          <MemberLine squadId={squad.id} member={member} />
        </div>
        <ExpertSpecView spec={member} />
      </>
    );
  }

  // The defaults replace only an empty list and are never mixed in: a squad with one strategy
  // shows that one, a squad with none shows the four defaults.
  const strategies = squad.strategies.length > 0 ? squad.strategies : DEFAULT_STRATEGIES.map((key) => t(key));
  const count = squad.members.length;
  return (
    <>
      <Section title={t('mcp.expert.strategyTitle')} note={t('mcp.expert.strategyHint')}>
        <ol className="vz-expert-detail__strategies">
          {strategies.map((strategy, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes its order, and a text may be repeated
            <li key={place}>{strategy}</li>
          ))}
        </ol>
      </Section>
      <Section title={t('mcp.expert.membersTitle')} note={t('mcp.expert.memberCount', { values: { count } })}>
        <ul className="vz-expert-detail__rows">
          {squad.members.map((one, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            <li key={place}>
              <button
                type="button"
                className="vz-expert-detail__row"
                ref={one === visited ? takeFocus : undefined}
                onClick={() => {
                  // Keeps the member object itself, and the list later compares by identity, so
                  // two members with equal names are still told apart. If the squad has been
                  // loaded anew meanwhile, no row matches and none takes the focus.
                  setVisited(one);
                  vm.showMember(one);
                }}
              >
                <MemberLine squadId={squad.id} member={one} />
                <ChevronRight size={16} aria-hidden />
              </button>
            </li>
          ))}
        </ul>
      </Section>
    </>
  );
}

/**
 * Defined outside the component so that it stays the same function. React calls a ref again when
 * it gets a new function, so one written inline would pull the focus back on every render. React
 * passes null when the row goes away.
 */
const takeFocus = (row: HTMLElement | null) => row?.focus();

/**
 * Serves both pages, as the content of a row in the list and as the heading beside the back
 * button.
 */
function MemberLine({ squadId, member }: { squadId: string; member: SquadMember }) {
  const { t } = useI18n();
  return (
    <span className="vz-expert-detail__person">
      <MemberAvatar squadId={squadId} member={member} />
      <span className="vz-expert-detail__names">
        <b>
          {member.name} {member.isLeader && <Tag>{t('mcp.expert.leader')}</Tag>}
        </b>
        {member.role}
      </span>
    </span>
  );
}
