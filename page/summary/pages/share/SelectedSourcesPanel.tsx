/*
 * Draws a heading and under it either the one source name that it is handed or a note that there
 * is none. An undefined name and an empty one both lead to the note.
 */
import { Layers, MessageCircleMore } from 'lucide-react';
import { useI18n } from '@/framework/text/I18nProvider';
import './SelectedSourcesPanel.css';

/** What a shared summary was made from, as far as its copy says. */
export function SelectedSourcesPanel({ name }: { name?: string }) {
  const { t } = useI18n();
  return (
    <section className="vz-sources">
      <h3>
        <Layers size={16} aria-hidden />
        {t('summary.source.selectedHeader')}
      </h3>
      {name ? (
        <ul>
          <li>
            <MessageCircleMore size={16} aria-hidden />
            {name}
          </li>
        </ul>
      ) : (
        <p className="vz-sources__note">{t('summary.source.empty')}</p>
      )}
    </section>
  );
}
