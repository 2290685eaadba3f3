/*
 * Draws the bots of one person as checkboxes and tells the owner of the list which one was
 * clicked. No tick is kept here: it comes in with each bot, so a click shows only once the owner
 * passes changed bots down. The name with its badge stands apart because candidate rows show it
 * too.
 */
import { AiBadge } from '@/framework/controls/AiBadge';
import { Checkbox } from '@/framework/controls/Checkbox';
import { CutText } from '@/framework/controls/CutText';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ReviewedBot } from '../pickerState';

export function BotName({ name }: { name: string }) {
  return (
    <span className="vz-forward-row__name">
      <CutText>{name}</CutText>
      <AiBadge size="small" />
    </span>
  );
}

interface BotChoicesProps {
  bots: readonly ReviewedBot[];
  /** Whose bots they are. */
  person: string;
  /**
   * Called for ticking and unticking alike, so the owner derives the new value from its own
   * record.
   */
  onToggle(uid: string): void;
}

/** A ticked bot is granted access. */
export function BotChoices({ bots, person, onToggle }: BotChoicesProps) {
  const { t } = useI18n();
  return (
    <div className="vz-forward-bots">
      {bots.map(({ uid, name, selected }) => (
        <Checkbox
          key={uid}
          checked={selected}
          ariaLabel={t(selected ? 'base.forwardModal.grant.botCheckedFor' : 'base.forwardModal.grant.botUncheckedFor', {
            values: { bot: name, person },
          })}
          onCheck={() => onToggle(uid)}
        >
          <BotName name={name} />
        </Checkbox>
      ))}
    </div>
  );
}
