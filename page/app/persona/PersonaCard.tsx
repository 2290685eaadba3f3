/*
 * Draws one grant as a list row with two controls: a button with the avatar, name and prompt, and
 * a switch that passes the wanted state to onToggle. They are siblings, so a click on the switch
 * doesn't also call onClick. The card keeps no state; what it shows follows the grant.
 */
import { botNameOf, type OboGrant } from '@/contacts/persona/oboService';
import { classNames } from '@/framework/controls/classNames';
import { LetterAvatar } from '@/framework/controls/LetterAvatar';
import { Switch } from '@/framework/controls/Switch';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';

interface PersonaCardProps {
  grant: OboGrant;
  /**
   * Changes only the look; both controls keep working.
   */
  dimmed: boolean;
  onClick(): void;
  onToggle(active: boolean): void;
}

export function PersonaCard({ grant, dimmed, onClick, onToggle }: PersonaCardProps) {
  const { t } = useI18n();
  const name = botNameOf(grant);
  // Gives the class and the switch a real boolean, with a missing value as off.
  const active = Boolean(grant.active);
  return (
    <li
      className={classNames(
        'vz-persona-card',
        active && 'vz-persona-card--active',
        dimmed && 'vz-persona-card--dimmed',
      )}
    >
      <button type="button" className="vz-persona-card__main" onClick={onClick}>
        <LetterAvatar name={name || 'P'} size={40} neutral />
        <span className="vz-persona-card__lines">
          <span className="vz-persona-card__name">
            <b>{name}</b> <Tag>{t('base.persona.badge')}</Tag>
          </span>
          <span className="vz-persona-card__detail">{grant.persona_prompt?.trim() || t('base.persona.noPrompt')}</span>
        </span>
      </button>
      <Switch className="vz-persona-card__end" aria-label={name} checked={active} onChange={onToggle} />
    </li>
  );
}
