import { PREVIEW_FRAME_PATH } from '@shared/previewFrame';
import { type CSSProperties, type ReactNode, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from 'react';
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
 * A stranger's document, whose scripts run but reach neither the login nor the page. The browser gives it a process of its
 * own, so it can't stop the page either, and all that it holds goes with the frame.
 */
export function SandboxedFrame(props: SandboxedFrameProps) {
  const [restarts, setRestarts] = useState(0);
  // A frame takes one text only, and once.
  const key = useMemo(() => `${restarts} ${props.html}`, [restarts, props.html]);
  return <Frame key={key} {...props} onRestart={() => setRestarts(restarts + 1)} />;
}

function Frame(props: SandboxedFrameProps & { onRestart(): void }) {
  const { title, html, loading, className, style, onMessage, onError, onRestart } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  // The frame loads twice: empty, and with the text.
  const [stage, setStage] = useState<'empty' | 'written' | 'loaded' | 'stopped'>('empty');
  const heard = useRef({ since: 0, words: 0 });

  function stop() {
    setStage('stopped');
    onError?.();
  }
  useKeptFocus(frame, stop);

  function saysTooMuch(message: JsonObject): boolean {
    const now = performance.now();
    if (now - heard.current.since > 1000) heard.current = { since: now, words: 0 };
    const isLong = Object.values(message).some((word) => typeof word === 'string' && word.length > LONGEST_WORD);
    return isLong || ++heard.current.words > MAX_WORDS_A_SECOND;
  }

  const receive = useEffectEvent(({ source, data }: MessageEvent) => {
    const own = frame.current?.contentWindow;
    // Every sandboxed frame has the origin "null", so only the source tells them apart.
    if (!own || source !== own) return;
    const message = isJsonObject(data) ? data : {};
    if (saysTooMuch(message)) return stop();
    if (message.type !== 'preview-frame-ready') return onMessage?.(message);
    // The document has reloaded itself, or a link has led to a site that would like to read it. A new frame is safe.
    if (stage !== 'empty') return onRestart();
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
        data-stage={stage}
        onLoad={() => setStage((before) => (before === 'empty' ? before : 'loaded'))}
        onError={onError}
      />
      {stage !== 'loaded' && loading}
    </>
  );
}
