/*
 * Draws one voice message as a button, a waveform and a clock. Presses go to the shared player,
 * which answers through an owner object made once per mounted cell: its status becomes React state
 * and picks the icon, while its progress goes straight into the DOM. The cell also mirrors its
 * status onto the message record, and ends its own sound when it goes.
 */
import { Pause, Play } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { IconButton } from '@/framework/controls/IconButton';
import { Spinner } from '@/framework/controls/Spinner';
import { useI18n } from '@/framework/text/I18nProvider';
import { MessageCard } from '../cards/MessageCard';
import { MessageTrail } from '../cards/MessageTrail';
import type { CellProps } from '../contracts';
import { resolveFileUrl } from '../files/fileUrls';
import { MessageBase } from '../frame/MessageBase';
import { formatSecond } from './durations';
import type { VoiceContent } from './voiceContent';
import { type VoiceOwner, type VoiceStatus, voicePlayerManager } from './voicePlayer';
import { decodeWaveform, waveformBars } from './waveform';
import './media.css';

const WAVE = { width: 200, height: 23, barWidth: 2, barStep: 4 };
const ICONS = { waiting: <Play />, downloading: <Spinner />, playing: <Pause /> };

export function VoiceCell({ message, context }: CellProps) {
  const { t } = useI18n();
  const { url, timeTrad, waveform, conversationDigest } = message.content as VoiceContent;
  const outline = useMemo(() => waveOutline(waveform), [waveform]);
  const played = useRef<SVGPathElement>(null);
  const clock = useRef<HTMLSpanElement>(null);
  const [status, setStatus] = useState<VoiceStatus>('waiting');

  // Progress is written into the two elements: five redraws a second would buy nothing.
  const [owner] = useState<VoiceOwner>(() => ({
    onStatus: setStatus,
    // At 0.5 of 2 seconds the played path stands at 25% and the clock, rounding up the 1.5 left,
    // at `00:02`. At the end the player reports position 0, which brings back the full length.
    onProgress(position, duration) {
      // Some files tell their length only near their end.
      const length = duration < Infinity ? duration : Math.max(timeTrad, position);
      // The 1 keeps a length of 0 from dividing 0 by 0, which would give `NaN%`.
      played.current?.style.setProperty('--played', `${(100 * position) / (length || 1)}%`);
      if (clock.current) clock.current.textContent = formatSecond(length - position);
    },
  }));
  // The owner never changes, so this cleanup runs when the cell unmounts. Passing the owner leaves
  // another cell's sound alone.
  useEffect(() => () => voicePlayerManager.stop(owner), [owner]);
  // The list leaves such a row in the document.
  useEffect(() => {
    // A download counts as playing too. The cleanup clears the flag, so a record isn't left marked
    // once its cell has gone or shows another message.
    const { message: record } = message;
    record.voicePlaying = status !== 'waiting';
    return () => {
      record.voicePlaying = false;
    };
  }, [message, status]);

  function playOrStop() {
    // While a download runs, a press takes the other branch, and `play` aborts that download
    // before it starts anew.
    if (status === 'playing') voicePlayerManager.stop(owner);
    else void voicePlayerManager.play(owner, message.message, resolveFileUrl(url));
  }

  return (
    <MessageBase message={message} context={context} hiddeBubble>
      <MessageCard className="vz-voice" aria-label={conversationDigest}>
        <IconButton
          className="vz-voice__button"
          variant={status === 'playing' ? 'primary' : 'secondary'}
          icon={ICONS[status]}
          label={t(status === 'playing' ? 'base.message.voice.stop' : 'base.message.voice.play')}
          tooltip={false}
          aria-busy={status === 'downloading'}
          onClick={playOrStop}
        />
        <svg className="vz-voice__wave" viewBox={`0 0 ${WAVE.width} ${WAVE.height}`} aria-hidden>
          <path d={outline} />
          <path ref={played} className="vz-voice__played" d={outline} />
        </svg>
        <span ref={clock} className="vz-voice__time" role="timer">
          {formatSecond(timeTrad)}
        </span>
        <MessageTrail message={message} />
      </MessageCard>
    </MessageBase>
  );
}

/**
 * One closed rectangle for each bar, drawn up from the bottom edge: 200 / 4 asks for 50 bars, and
 * a bar of height 10 at index 3 becomes `M12 23v-10h2v10z`.
 */
function waveOutline(waveform: string): string {
  const { width, height, barWidth, barStep } = WAVE;
  return waveformBars(decodeWaveform(waveform), width / barStep, height)
    .map((bar, index) => `M${index * barStep} ${height}v${-bar}h${barWidth}v${bar}z`)
    .join('');
}
