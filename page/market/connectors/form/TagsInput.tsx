import { X } from 'lucide-react';
import { type KeyboardEvent, useRef, useState } from 'react';
import { CutText } from '@/framework/controls/CutText';
import { beginDeed } from '@/framework/controls/deed';
import { useFieldAttributes } from '@/framework/controls/Field';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { Tag } from '@/framework/controls/Tag';
import { useI18n } from '@/framework/text/I18nProvider';
import { addTags } from './tagRules';

interface TagsInputProps {
  value: readonly string[];
  placeholder: string;
  onChange(tags: string[]): void;
}

/** Tags in a field. Enter, a comma and leaving the field add what was typed. */
export function TagsInput({ value, placeholder, onChange }: TagsInputProps) {
  const { t } = useI18n();
  const field = useFieldAttributes();
  const input = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');

  function commit() {
    // Leaving the field right after a refusal would take away its notice.
    if (!typed) return;
    setTyped('');
    const { tags, problem } = addTags(value, typed);
    if (tags.length > value.length) onChange([...tags]);
    const complain = beginDeed('mcp.form.tagLimit');
    if (problem) complain(problem, { tone: 'warning' });
  }

  function handleKey(event: KeyboardEvent) {
    // While an input method composes, Enter picks a candidate.
    if (belongsToInputMethod(event.nativeEvent)) return;
    if (event.key === 'Enter' || event.key === ',') {
      event.preventDefault();
      commit();
    } else if (event.key === 'Backspace' && !typed && value.length > 0) {
      onChange(value.slice(0, -1));
    }
  }

  return (
    // biome-ignore lint/a11y: a press beside the tags only reaches the input sooner
    <div className="vz-input vz-tags-input" onClick={() => input.current?.focus()}>
      {value.map((tag) => (
        <Tag key={tag} className="vz-tags-input__tag">
          <CutText>{tag}</CutText>
          <button
            type="button"
            aria-label={`${t('mcp.create.iconRemove')} ${tag}`}
            onClick={() => onChange(value.filter((other) => other !== tag))}
          >
            <X size={12} aria-hidden />
          </button>
        </Tag>
      ))}
      <input
        ref={input}
        className="vz-input__control"
        {...field}
        value={typed}
        placeholder={value.length === 0 ? placeholder : undefined}
        onChange={(event) => setTyped(event.target.value)}
        onKeyDown={handleKey}
        onBlur={commit}
      />
    </div>
  );
}
