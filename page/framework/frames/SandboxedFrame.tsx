import { PREVIEW_FRAME_PATH } from '@shared/previewFrame';
import { type CSSProperties, type ReactNode, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { isJsonObject, type JsonObject } from '@/imClient/frames';
import { classNames } from '../controls/classNames';
import { useKeptFocus } from './useKeptFocus';
import './SandboxedFrame.css';

/** What a document says lands in the page's own memory, so one that says too much is taken away. */
const MAX_WORDS_A_SECOND = 500;
const LONGEST_WORD = 100_000;

interface SandboxedFrameProps {
  title: string;
  html: string;
  /** Lies over the frame until the document has loaded. */
  loading?: ReactNode;
  className?: string;
  style?: CSSProperties;
  /** Hears this frame alone. What it says is a stranger's word. */
  onMessage?(message: JsonObject): void;
  /** It couldn't be shown, or had to be taken away. */
  onError?(): void;
}

/**
 * A stranger's document, whose scripts run but reach neither the login nor the page. Chromium gives it a process of its own,
 * so there it can't stop the page either, and all that it holds goes with the frame.
 */
export function SandboxedFrame(props: SandboxedFrameProps) {
  // A frame takes one text only, and once.
  return <Frame key={props.html} {...props} />;
}

function Frame({ title, html, loading, className, style, onMessage, onError }: SandboxedFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const [stage, setStage] = useState<'empty' | 'written' | 'loaded' | 'stopped'>('empty');
  const heard = useRef({ since: 0, words: 0 });

  function stop() {
    // At once: what it says meanwhile would come before the next drawing.
    flushSync(() => {
      setStage('stopped');
      onError?.();
    });
  }
  useKeptFocus(frame, stop);

  function saysTooMuch(): boolean {
    const now = performance.now();
    if (now - heard.current.since > 1000) heard.current = { since: now, words: 0 };
    return ++heard.current.words > MAX_WORDS_A_SECOND;
  }

  const receive = useEffectEvent((event: MessageEvent) => {
    const own = frame.current?.contentWindow;
    // Every sandboxed frame has the origin "null", so only the source tells them apart.
    if (!own || !isWithin(event.source, own)) return;
    if (saysTooMuch()) return stop();
    // A message is unpacked when its data is read, which can take minutes for one that the document itself sends here.
    if (event.source !== own) return;
    const message = isJsonObject(event.data) ? event.data : {};
    if (Object.values(message).some((word) => typeof word === 'string' && word.length > LONGEST_WORD)) return stop();
    if (message.type === 'preview-frame-loaded') return setStage('loaded');
    if (message.type !== 'preview-frame-ready') return onMessage?.(message);
    // Again when the frame has left the document and is back.
    own.postMessage(html, '*');
    setStage('written');
  });

  useLayoutEffect(() => {
    window.addEventListener('message', receive);
    return () => window.removeEventListener('message', receive);
  }, []);

  if (stage === 'stopped') return null;
  return (
    <>
      <iframe
        ref={frame}
        className={classNames('vz-sandboxed-frame', className)}
        style={style}
        title={title}
        src={PREVIEW_FRAME_PATH}
        // Never with allow-same-origin: the document could then reach the shell's bridge through its parent.
        sandbox="allow-scripts"
        // Its script takes no focus. What browsers that don't know this do instead stands in the hook above.
        allow="focus-without-user-activation 'none'"
        data-stage={stage}
        onError={onError}
      />
      {stage !== 'loaded' && loading}
    </>
  );
}

function isWithin(source: MessageEventSource | null, frame: Window): boolean {
  let at = source as Window | null;
  while (at && at !== frame && at !== at.parent) at = at.parent;
  return at === frame;
}
