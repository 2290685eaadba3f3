/*
 * Surrounds a text area with a counter, a clear button and a mark for text over the limit. The
 * text lives in local state; typing and clearing both go through `change`, which updates that
 * state and tells the owner the new text and whether it is too long.
 */
import { X } from 'lucide-react';
import { useRef, useState } from 'react';
import { useUnfinishedForm } from '../leaving/useUnfinishedWork';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { IconButton } from './IconButton';
import { belongsToInputMethod } from './inputMethod';
import { VZTextArea, type VZTextAreaProps } from './VZTextArea';
import './InputEdit.css';

interface InputEditProps extends Pick<VZTextAreaProps, 'placeholder' | 'className' | 'autoFocus' | 'aria-label'> {
  /** Read once, when the input is created. */
  defaultValue?: string;
  onChange?: (text: string, exceeded: boolean) => void;
  /** Shows a counter. A longer text is marked, never cut. */
  maxCount?: number;
  allowWrap?: boolean;
}

/** A counted multi-line input that keeps its own text. */
export function InputEdit({
  defaultValue = '',
  onChange,
  maxCount,
  allowWrap = false,
  className,
  ...attributes
}: InputEditProps) {
  const { t } = useI18n();
  const area = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState(defaultValue);
  useUnfinishedForm(text !== defaultValue);
  // No limit and a limit of 0 both switch the check off. With 10, a length of 10 passes and 11
  // exceeds; an emoji may count as two or more.
  const exceeds = (value: string) => !!maxCount && value.length > maxCount;
  const exceeded = exceeds(text);

  function change(next: string) {
    setText(next);
    // `exceeded` still describes the text of the last render, so the new text is measured afresh.
    onChange?.(next, exceeds(next));
  }

  function clear() {
    change('');
    area.current?.focus();
  }

  return (
    <div className={classNames('vz-inputedit', exceeded && 'vz-inputedit--exceeded', className)}>
      <VZTextArea
        ref={area}
        value={text}
        error={exceeded}
        onChange={change}
        onKeyDown={(event) => {
          // An Enter that belongs to the input method must pass, or it couldn't confirm a
          // candidate.
          if (!allowWrap && event.key === 'Enter' && !belongsToInputMethod(event.nativeEvent)) event.preventDefault();
        }}
        suffix={
          text && <IconButton size="sm" tooltip={false} icon={<X />} label={t('base.common.clear')} onClick={clear} />
        }
        {...attributes}
      />
      {!!maxCount && (
        <div className={classNames('vz-inputedit__count', exceeded && 'vz-inputedit__count--exceeded')}>
          {text.length} / {maxCount}
        </div>
      )}
    </div>
  );
}
