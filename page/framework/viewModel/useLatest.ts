import { useLayoutEffect, useRef, useState } from 'react';

/** A stable reader of the value as last drawn, for a view model that outlives the render that created it. */
export function useLatest<Value>(value: Value): () => Value {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return useState(() => () => latest.current)[0];
}
