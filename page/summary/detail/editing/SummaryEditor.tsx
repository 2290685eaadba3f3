/*
 * Shows the edit held in the page's state and sends typed or dictated text back through
 * `actions.editing.type`, so the component keeps no copy of its own. While a save runs, the field
 * is locked and the voice button is gone. Dictation reads `vm.state` when it is called, not the
 * rendered `edit`, so text typed meanwhile isn't lost.
 */
import { useRef } from 'react';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { withTranscription } from '@/framework/format/dictatedText';
import { useUnfinishedWork } from '@/framework/leaving/useUnfinishedWork';
import { useI18n } from '@/framework/text/I18nProvider';
import { VoiceInputButton } from '@/voice/controls/VoiceInputButton';
import { useDetail } from '../detailContext';

/** About 600 pixels; beyond them the text scrolls. */
const MAX_ROWS = 29;

/** The text of a result while it is changed by hand. The page's foot has the buttons. */
export function SummaryEditor() {
  const { t } = useI18n();
  const { vm, state, actions } = useDetail();
  const { edit } = state;
  const area = useRef<HTMLTextAreaElement>(null);
  // Has to stand before the early return, since React needs the same hooks in every render.
  useUnfinishedWork(actions.editing);

  if (!edit) return null;
  return (
    <VZTextArea
      ref={area}
      autoFocus
      className="vz-summary-editor"
      aria-label={t('summary.editor.placeholder')}
      placeholder={t('summary.editor.placeholder')}
      minRows={6}
      maxRows={MAX_ROWS}
      disabled={edit.isSaving}
      value={edit.content}
      onChange={(text) => actions.editing.type(text)}
      suffix={
        !edit.isSaving && (
          <VoiceInputButton
            inputRef={area}
            size="md"
            showModeMenu
            getCurrentText={() => vm.state.edit?.content ?? ''}
            onTranscribed={(text, target, range) =>
              actions.editing.type(withTranscription(vm.state.edit?.content ?? '', text, target, range))
            }
          />
        )
      }
    />
  );
}
