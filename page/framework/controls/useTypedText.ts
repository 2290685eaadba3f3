import { type SyntheticEvent, useRef, useState } from 'react';

type TextField = HTMLInputElement | HTMLTextAreaElement;

/**
 * What a field says while somebody types. What an input method composes stays in it as it is: an owner that cuts or
 * corrects each step would break the word off and leave its letters behind. Nothing should search for such a step.
 */
export function useTypedText<Field extends TextField>(
  value: string | undefined,
  onChange?: (text: string, isComposing: boolean) => void,
) {
  const [composed, setComposed] = useState<string>();
  const isComposing = useRef(false);

  function tell({ currentTarget: field }: SyntheticEvent<Field>) {
    const { value: text, selectionEnd: caret } = field;
    setComposed(isComposing.current ? text : undefined);
    onChange?.(text, isComposing.current);
    // An owner's correction puts the caret at the end. What stood on one side of it is still there.
    queueMicrotask(() => {
      const { value } = field;
      if (caret === null || value === text) return;
      const isCutBehind = value.startsWith(text.slice(0, caret));
      const place = isCutBehind ? caret : Math.max(0, value.length - text.length + caret);
      field.setSelectionRange(place, place);
    });
  }

  return {
    value: value === undefined ? undefined : (composed ?? value),
    onChange: tell,
    onCompositionStart: () => {
      isComposing.current = true;
    },
    onCompositionEnd: (event: SyntheticEvent<Field>) => {
      isComposing.current = false;
      tell(event);
    },
  };
}
