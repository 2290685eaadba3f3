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

  function tell({ currentTarget }: SyntheticEvent<Field>) {
    const text = currentTarget.value;
    setComposed(isComposing.current ? text : undefined);
    onChange?.(text, isComposing.current);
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
