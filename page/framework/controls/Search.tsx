import { SearchIcon, X } from 'lucide-react';
import type { MouseEvent } from 'react';
import { useI18n } from '../text/I18nProvider';
import { classNames } from './classNames';
import { IconButton } from './IconButton';
import { useSearchedText } from './useSearchedText';
import { VZInput, type VZInputProps } from './VZInput';
import './Search.css';

interface SearchProps extends Omit<VZInputProps, 'prefix' | 'value' | 'onChange'> {
  value: string;
  /** Gets a text only once no input method composes it any more. */
  onChange(text: string): void;
  /** Names the cross that empties the field. */
  clearLabel?: string;
}

/** A search box, named by its placeholder unless it is given a name. A cross empties it. */
export function Search({ className, clearLabel, suffix, value, onChange, ...props }: SearchProps) {
  const { t } = useI18n();
  const { settle, ...text } = useSearchedText(value, onChange);

  function clear({ currentTarget }: MouseEvent) {
    // The cross goes with the text.
    currentTarget.parentElement?.querySelector('input')?.focus();
    onChange('');
  }

  return (
    <VZInput
      type="search"
      aria-label={props.placeholder}
      className={classNames('vz-search-box', className)}
      prefix={<SearchIcon size={16} />}
      suffix={
        <>
          {value && (
            <IconButton
              size="sm"
              icon={<X />}
              label={clearLabel ?? t('base.common.clear')}
              tooltip={false}
              keepFocus
              // As in the browser's own search field. By keyboard the text goes like any other.
              tabIndex={-1}
              onClick={clear}
            />
          )}
          {suffix}
        </>
      }
      onKeyDownCapture={settle}
      {...props}
      {...text}
    />
  );
}
