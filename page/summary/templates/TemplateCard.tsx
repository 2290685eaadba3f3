/*
 * Draws one template as a button with its icon, label and description, and beside it the buttons
 * to edit and delete it. It holds no state: each click hands the whole template back to the
 * caller, whose handlers also decide which of the extra buttons appear. These are siblings of the
 * main button, since a button may not contain another and a click on them must not choose the
 * template.
 */
import { Calendar, FileText, ListChecks, type LucideIcon, MessageSquare, Pencil, Trash2 } from 'lucide-react';
import { useId } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { useI18n } from '@/framework/text/I18nProvider';
import type { TopicTemplate } from '../service/records';
import { resolveTemplateTone } from '../service/templates';
import './TemplateCard.css';

/**
 * Keyed by the icon's name as the template carries it. A missing or unlisted name, "FileText"
 * among them, falls back to `FileText`.
 */
const ICON_MAP = new Map<string | undefined, LucideIcon>(Object.entries({ ListChecks, Calendar, MessageSquare }));

interface TemplateCardProps {
  template: TopicTemplate;
  selected?: boolean;
  onClick(template: TopicTemplate): void;
  onEdit?(template: TopicTemplate): void;
  onDelete?(template: TopicTemplate): void;
}

export function TemplateCard({ template, selected, onClick, onEdit, onDelete }: TemplateCardProps) {
  const { t } = useI18n();
  // The description is hidden from the button's name but still read as its description through
  // this id, so it isn't announced twice.
  const descriptionId = useId();
  const { label, description, icon } = template;
  const Icon = ICON_MAP.get(icon) ?? FileText;
  return (
    <div className="vz-template-card" data-template-tone={resolveTemplateTone(template)}>
      <button type="button" aria-describedby={descriptionId} aria-pressed={selected} onClick={() => onClick(template)}>
        <Icon aria-hidden />
        <span className="vz-template-card__texts">
          <b>{label}</b>
          <span id={descriptionId} aria-hidden title={description}>
            {description}
          </span>
        </span>
      </button>
      {(onEdit || onDelete) && (
        <div className="vz-template-card__actions">
          {onEdit && (
            <IconButton
              size="sm"
              icon={<Pencil />}
              label={t('summary.templates.custom.edit')}
              onClick={() => onEdit(template)}
            />
          )}
          {onDelete && (
            <IconButton
              size="sm"
              danger
              icon={<Trash2 />}
              label={t('summary.templates.custom.delete')}
              onClick={() => onDelete(template)}
            />
          )}
        </div>
      )}
    </div>
  );
}
