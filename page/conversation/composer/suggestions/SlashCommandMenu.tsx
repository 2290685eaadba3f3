/*
 * Draws the bot commands that match the typed filter, under a title, and nothing while the menu
 * has no offer. SlashMenu does the filtering and writes the chosen command into the editor;
 * options here only pass on pointer moves and clicks.
 */
import { CutText } from '@/framework/controls/CutText';
import { useI18n } from '@/framework/text/I18nProvider';
import { SuggestionOption, SuggestionPopover, useActiveOptionInView } from './SuggestionPopover';
import type { SlashMenu } from './slashMenu';

export function SlashCommandMenu({ menu }: { menu: SlashMenu }) {
  const { t } = useI18n();
  useActiveOptionInView(menu);
  if (!menu.offer) return null;
  const { items, anchor } = menu.offer;
  // An offer may have no items, when the filter matches no command. The menu then stays open and
  // its title says so.
  const title = t(items.length > 0 ? 'base.slashCommand.botCommands' : 'base.slashCommand.noMatches');

  return (
    <SuggestionPopover anchor={anchor} className="vz-suggestions--commands">
      <p className="vz-suggestions__title" role="status">
        {title}
      </p>
      <div id={menu.id} role="listbox" aria-label={title}>
        {items.map(({ command, description }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a bot may name a command twice
          <SuggestionOption key={index} list={menu} index={index}>
            <span className="vz-suggestions__command">{command}</span>
            <CutText className="vz-suggestions__note">{description}</CutText>
          </SuggestionOption>
        ))}
      </div>
    </SuggestionPopover>
  );
}
