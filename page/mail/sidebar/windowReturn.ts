/** Calls back when the user returns to the window after leaving or covering it. Answers how to stop. */
export function watchWindowReturn(onReturn: () => void): () => void {
  let away = document.hidden;
  const leave = () => {
    away = true;
  };
  const comeBack = () => {
    if (!away || document.hidden) return;
    away = false;
    onReturn();
  };

  const listening = new AbortController();
  const { signal } = listening;
  window.addEventListener('blur', leave, { signal });
  window.addEventListener('focus', comeBack, { signal });
  document.addEventListener('visibilitychange', () => (document.hidden ? leave() : comeBack()), { signal });
  return () => listening.abort();
}
