import { type CompositionEvent, useRef, useState } from 'react';

/**
 * For a field that corrects what is typed, or searches for it. What an input method composes is left alone until it is
 * done: each of its steps would stay behind in the field, or find nothing.
 */
export function useCorrectedText(value: string, onChange: (text: string) => void) {
  const [composed, setComposed] = useState<string>();
  const isComposing = useRef(false);
  return {
    value: composed ?? value,
    onChange: (text: string) => (isComposing.current ? setComposed(text) : onChange(text)),
    onCompositionStart: () => {
      isComposing.current = true;
    },
    onCompositionEnd: ({ currentTarget }: CompositionEvent<HTMLInputElement>) => {
      isComposing.current = false;
      setComposed(undefined);
      onChange(currentTarget.value);
    },
  };
}
