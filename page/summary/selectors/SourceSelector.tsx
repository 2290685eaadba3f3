/*
 * Lists the chosen sources with a button to remove each, and opens a small form to add one by
 * type, id and name. The list belongs to the caller: adding and removing pass a new array to
 * `onChange` and leave `value` as it is. Only the draft of the form is kept here, and it outlives
 * the form, so cancelling keeps what was typed.
 */
import { Plus, X } from 'lucide-react';
import { useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Select } from '@/framework/controls/Select';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { useI18n } from '@/framework/text/I18nProvider';
import { getSourceTypeLabel, getSourceTypeOptions } from '../service/labels';
import { SourceType, type SummarySource } from '../service/records';
import { knownSourceName } from './knownNames';
import './SourceSelector.css';

/**
 * Limits adding only: a longer `value` is still shown in full, and can be shortened.
 */
const MAX_SOURCES = 10;

interface SourceSelectorProps {
  value: readonly SummarySource[];
  onChange(sources: SummarySource[]): void;
}

/** The chats that a summary reads, by their ids. */
export function SourceSelector({ value, onChange }: SourceSelectorProps) {
  const { t } = useI18n();
  const [isAdding, setAdding] = useState(false);
  // A number, while `Select` works with strings, so the form converts it on the way in and back on
  // the way out.
  const [type, setType] = useState<SourceType>(SourceType.GROUP_CHAT);
  const [id, setId] = useState('');
  const [name, setName] = useState('');
  // With 9 sources one more can be added; at 10 the button that opens the form is gone.
  const canAdd = value.length < MAX_SOURCES;

  // Runs on the button and on Enter in either text field, so it has to check everything itself.
  function add() {
    const source_id = id.trim();
    // Type and id together make a source, as in the key of the list items below. The same id under
    // another type is not a duplicate.
    const isThere = value.some((source) => source.source_type === type && source.source_id === source_id);
    // Leaves the form open with its text, so that the user can correct an empty or repeated id.
    if (!source_id || !canAdd || isThere) return;
    // The name is optional: an id of ' 42 ' with a blank name gives a source with the id '42' and
    // the name '42'.
    onChange([...value, { source_type: type, source_id, source_name: name.trim() || source_id }]);
    // The type is not reset, so the next source starts with the one used last.
    setId('');
    setName('');
    setAdding(false);
  }

  return (
    <div className="vz-summary-sources">
      <ul>
        {value.map((source, index) => {
          // Serves both the text and the label of the remove button, so that the two name the
          // source alike.
          const label = knownSourceName(source);
          return (
            <li key={`${source.source_type}:${source.source_id}`}>
              {`[${getSourceTypeLabel(source.source_type)}] ${label}`}
              <IconButton
                size="sm"
                icon={<X />}
                label={t('base.common.remove', { values: { name: label } })}
                onClick={() => onChange(value.toSpliced(index, 1))}
              />
            </li>
          );
        })}
      </ul>
      {isAdding ? (
        <div className="vz-summary-sources__form">
          <Select
            aria-label={t('summary.source.addSource')}
            options={getSourceTypeOptions().map((option) => ({ ...option, value: String(option.value) }))}
            value={String(type)}
            onChange={(chosen) => setType(Number(chosen) as SourceType)}
          />
          <VZInput
            autoFocus
            aria-label={t('summary.source.idPlaceholder')}
            placeholder={t('summary.source.idPlaceholder')}
            value={id}
            onChange={setId}
            onEnterPress={add}
          />
          <VZInput
            aria-label={t('summary.source.namePlaceholder')}
            placeholder={t('summary.source.namePlaceholder')}
            value={name}
            onChange={setName}
            onEnterPress={add}
          />
          <VZButton onClick={add}>{t('summary.common.add')}</VZButton>
          <VZButton variant="ghost" onClick={() => setAdding(false)}>
            {t('summary.common.cancel')}
          </VZButton>
        </div>
      ) : (
        canAdd && (
          <VZButton size="sm" icon={<Plus />} onClick={() => setAdding(true)}>
            {t('summary.source.addSource')}
          </VZButton>
        )
      )}
    </div>
  );
}
