/*
 * Draws the chosen tags as removable chips beside a text input, with a floating list of
 * suggestions rendered through a portal. The state lives in the view model passed in: typing,
 * keys, blur and clicks call its methods, and the components listen to it to render again. Typed
 * text passes through two hooks on its way to `vm.type`, which is why leaving the field settles it
 * before committing. Choosing an option leaves the focus in the input, so the highlighted option
 * is announced through ARIA ids.
 */
import { autoUpdate, flip, offset, size, useFloating } from '@floating-ui/react';
import { X } from 'lucide-react';
import { type KeyboardEvent, useId, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { floatingHost } from '@/framework/controls/dialogStack';
import { Field, useFieldAttributes } from '@/framework/controls/Field';
import { belongsToInputMethod } from '@/framework/controls/inputMethod';
import { useSearchedText } from '@/framework/controls/useSearchedText';
import { useTypedText } from '@/framework/controls/useTypedText';
import { useI18n } from '@/framework/text/I18nProvider';
import { useListener } from '@/framework/viewModel/useViewModel';
import { tagLimitText } from '../../rules/tags';
import type { TagFieldVM } from './TagFieldVM';
import './form.css';

const GAP = 6;
const LIST_HEIGHT = 180;

/** Tags as chips, and a field that proposes those in use. Its owner keeps the view model. */
export function TagField({ vm }: { vm: TagFieldVM }) {
  useListener(vm);
  const { t } = useI18n();
  const { error } = vm;
  return (
    <Field
      label={t('skillMarket.form.tags')}
      error={error && <span ref={reveal}>{error}</span>}
      hint={vm.isFull ? tagLimitText() : undefined}
    >
      <TagInput vm={vm} />
    </Field>
  );
}

/** The field is the last one of a form that scrolls, so what is below it may be out of sight. */
function reveal(element: HTMLElement | null): void {
  // React calls this ref with the element when the error appears and with null when it goes. Being
  // one function outside the component, it isn't called again on each render, which would scroll
  // the form at every key. `nearest` scrolls nothing if the error is in view already.
  element?.scrollIntoView({ block: 'nearest' });
}

function TagInput({ vm }: { vm: TagFieldVM }) {
  useListener(vm);
  const { t } = useI18n();
  const field = useFieldAttributes();
  const listId = useId();
  const input = useRef<HTMLInputElement>(null);
  const { settle, ...searched } = useSearchedText(vm.input, vm.type);
  const text = useTypedText<HTMLInputElement>(searched.value, searched.onChange);
  const { tags, suggestions, highlighted } = vm;
  // `isListOpen` isn't enough: `type` filters the suggestions without closing the list, so an
  // empty list could stay open with `aria-activedescendant` naming an option that isn't there.
  const isOpen = vm.isListOpen && suggestions.length > 0;
  const { refs, floatingStyles } = useFloating({
    open: isOpen,
    strategy: 'fixed',
    placement: 'bottom-start',
    middleware: [
      offset(GAP),
      flip(),
      size({
        // The list gets the width of the field and at most 180px of height: with 400px of room it
        // may take 180px, with 120px just those 120px.
        apply({ rects, availableHeight, elements: { floating } }) {
          const maxHeight = `${Math.min(LIST_HEIGHT, availableHeight)}px`;
          Object.assign(floating.style, { width: `${rects.reference.width}px`, maxHeight });
        },
      }),
    ],
    whileElementsMounted: autoUpdate,
  });

  function handleKey(event: KeyboardEvent) {
    // While an input method composes, these keys are its own.
    if (belongsToInputMethod(event.nativeEvent)) return;
    const step = { ArrowDown: 1, ArrowUp: -1 } as const;
    if (event.key === 'Enter') {
      // Enter in an input can submit the form around it. This holds it back even when the field is
      // empty and `commitByKey` adds nothing.
      event.preventDefault();
      vm.commitByKey();
    } else if (event.key === 'Escape' && isOpen) {
      // The dialog around the field stays open.
      event.preventDefault();
      vm.closeList();
    } else if (event.key in step && suggestions.length > 0) {
      // The arrows would otherwise send the caret to the start or end of the text. They also
      // reopen a closed list that still has suggestions, because `move` opens it.
      event.preventDefault();
      vm.move(step[event.key as keyof typeof step]);
    }
  }

  return (
    <>
      {/* biome-ignore lint/a11y: a press beside the tags only reaches the input sooner */}
      <div ref={refs.setReference} className="vz-input vz-tag-field" onClick={() => input.current?.focus()}>
        {tags.map((tag) => (
          <button key={tag} type="button" title={tag} className="vz-tag" onClick={() => vm.remove(tag)}>
            <span className="vz-tag-field__tag">{tag}</span>
            <X size={12} aria-hidden />
          </button>
        ))}
        <input
          ref={input}
          className="vz-input__control"
          role="combobox"
          aria-autocomplete="list"
          aria-expanded={isOpen}
          aria-controls={listId}
          aria-activedescendant={isOpen ? `${listId}-${highlighted}` : undefined}
          {...field}
          {...text}
          placeholder={t('skillMarket.form.tagPlaceholder')}
          onKeyDownCapture={settle}
          onKeyDown={handleKey}
          onFocus={vm.openList}
          onBlur={() => {
            // `commit` without an argument reads `vm.input`, so text that the hook still holds has
            // to get there first. In the other order the last composed text would miss the tag.
            settle();
            vm.commit();
          }}
        />
      </div>
      {isOpen && <Suggestions vm={vm} id={listId} place={refs.setFloating} style={floatingStyles} />}
    </>
  );
}

interface SuggestionsProps {
  vm: TagFieldVM;
  /**
   * Also the prefix of the option ids, such as `${id}-2` for the third. It must be the id that the
   * input names in `aria-controls` and `aria-activedescendant`.
   */
  id: string;
  place(element: HTMLElement | null): void;
  style: React.CSSProperties;
}

/**
 * Within the map below, `place` is the index of an option and hides the ref callback of the same
 * name.
 */
function Suggestions({ vm, id, place, style }: SuggestionsProps) {
  const { t } = useI18n();
  // Passed as an initialiser, so the host is looked up when the list mounts and then stays the
  // same. A portal whose target changes has its DOM built anew.
  const [host] = useState(floatingHost);
  return createPortal(
    <div
      ref={place}
      id={id}
      role="listbox"
      aria-label={t('skillMarket.form.tagSuggestions')}
      className="vz-tag-field__list"
      style={style}
    >
      {vm.suggestions.map((tag, place) => (
        // biome-ignore lint/a11y: the keyboard stays in the field and chooses from there
        <div
          key={tag}
          id={`${id}-${place}`}
          role="option"
          aria-selected={place === vm.highlighted}
          className="vz-tag-field__option"
          onPointerMove={() => place !== vm.highlighted && vm.highlight(place)}
          // Pressing it must not take the focus, which would add what was typed.
          onMouseDown={(event) => event.preventDefault()}
          onClick={() => vm.commit(tag)}
        >
          {tag}
        </div>
      ))}
    </div>,
    host,
  );
}
