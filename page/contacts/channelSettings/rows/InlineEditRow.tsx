import { X } from 'lucide-react';
import { type ReactNode, type RefObject, useEffect, useId, useRef, useState } from 'react';
import { Zoz } from '@/framework/analytics/zoz';
import { classNames } from '@/framework/controls/classNames';
import { beginDeed } from '@/framework/controls/deed';
import { IconButton } from '@/framework/controls/IconButton';
import { VZButton } from '@/framework/controls/VZButton';
import { VZInput } from '@/framework/controls/VZInput';
import { VZTextArea } from '@/framework/controls/VZTextArea';
import { useKeptText } from '@/framework/leaving/kept/useKeptText';
import { useI18n } from '@/framework/text/I18nProvider';
import type { ChannelRef } from '@/imClient/channelIds';
import { ChannelSettingInfoRow } from './settingRows';
import './rows.css';

interface FieldProps {
  channel: ChannelRef;
  title: string;
  placeholder?: string;
  /** A longer text is marked and can't be saved; it is never cut. */
  maxCount?: number;
  allowEmpty?: boolean;
  multiline?: boolean;
}

interface InlineEditRowProps extends FieldProps {
  value?: string;
  /** Stands for the value while the row isn't edited. */
  displayValue?: ReactNode;
  /** False refuses the editing. */
  onStartEdit?(): boolean;
  trackEvent?: string;
  trackProps?: Record<string, string>;
  /** Answers whether the text was saved, and reports its own failure. */
  onSave(text: string): Promise<boolean>;
}

/** A row that turns into its own editor. After a failed save the editor stays, with what was typed. */
export function ChannelSettingInlineEditRow(props: InlineEditRowProps) {
  const { value = '', displayValue = value, onStartEdit, trackEvent, trackProps, onSave, ...field } = props;
  const frame = useRef<HTMLDivElement>(null);
  const [editing, setEditing] = useState(false);
  // A saved text shows until the value has caught up with it.
  const [committed, setCommitted] = useState({ over: value, text: value });
  if (committed.over !== value) setCommitted({ over: value, text: value });

  const wasEditing = useRef(false);
  useEffect(() => {
    // The focus alone would bring the field into view, but not the buttons under it.
    if (editing) frame.current?.scrollIntoView({ block: 'nearest' });
    else if (wasEditing.current) takeLostFocus(frame.current?.querySelector('button'));
    wasEditing.current = editing;
  }, [editing]);

  function start() {
    if (onStartEdit?.() === false) return;
    if (trackEvent) Zoz.shared.track(trackEvent, trackProps);
    setEditing(true);
  }

  function showSaved(text: string) {
    setCommitted((before) => ({ ...before, text }));
    setEditing(false);
  }

  const shown = committed.text === value ? displayValue : committed.text;
  return (
    <div ref={frame}>
      {editing ? (
        <Editor
          {...field}
          initial={committed.text}
          onSave={onSave}
          onSaved={showSaved}
          onCancel={() => setEditing(false)}
        />
      ) : (
        <ChannelSettingInfoRow title={field.title} value={shown} multiline={field.multiline} onClick={start} />
      )}
    </div>
  );
}

interface EditorProps extends FieldProps {
  initial: string;
  onSave: InlineEditRowProps['onSave'];
  onSaved(text: string): void;
  onCancel(): void;
}

function Editor({
  channel,
  title,
  placeholder,
  maxCount,
  allowEmpty,
  multiline,
  initial,
  onSave,
  onSaved,
  onCancel,
}: EditorProps) {
  const { t } = useI18n();
  const id = useId();
  const input = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  const [saving, setSaving] = useState(false);
  const [text, setText, leave, untilSaved] = useKeptText(`setting:${title}`, initial, channel);
  // What the typed text takes the place of, as far as the user knows.
  const [replaced, setReplaced] = useState(initial);
  if (text === initial && replaced !== initial) setReplaced(initial);
  const isTooLong = maxCount !== undefined && text.length > maxCount;
  const canSave = text !== initial && !saving && !isTooLong && (allowEmpty || text.trim() !== '');
  useEditorFocus(input, saving);

  async function save() {
    if (!canSave) return;
    const complain = beginDeed('base.leaving.changedElsewhere');
    if (replaced !== initial) {
      // Whoever saves once more has decided whose text counts.
      setReplaced(initial);
      return complain(undefined, { tone: 'warning' });
    }
    setSaving(true);
    // An earlier editor may have sent it.
    const isSaved = await untilSaved(() => onSave(text)).finally(() => setSaving(false));
    if (isSaved) onSaved(text);
  }

  function clear() {
    setText('');
    input.current?.focus();
  }

  const clearLabel = `${title}-${t('base.common.clear')}`;
  const suffix = text && !saving && (
    <IconButton size="sm" keepFocus tooltip={false} icon={<X />} label={clearLabel} onClick={clear} />
  );
  const field = {
    id,
    ref: input,
    value: text,
    placeholder,
    suffix,
    error: isTooLong,
    disabled: saving,
    onChange: setText,
  };
  return (
    <div className="vz-inline-edit">
      <label htmlFor={id}>{title}</label>
      {multiline ? <VZTextArea {...field} /> : <VZInput {...field} autoComplete="off" onEnterPress={save} />}
      <div className="vz-inline-edit__footer">
        <span className={classNames('vz-setting-count', isTooLong && 'vz-setting-count--exceeded')}>
          {maxCount !== undefined && `${text.length} / ${maxCount}`}
        </span>
        <VZButton size="sm" disabled={saving} onClick={() => (multiline ? leave(onCancel) : onCancel())}>
          {t('base.common.cancel')}
        </VZButton>
        <VZButton size="sm" variant="primary" loading={saving} disabled={!canSave} onClick={save}>
          {t('base.common.save')}
        </VZButton>
      </div>
    </div>
  );
}

/** The caret starts behind the text, and is back there after a save that failed. */
function useEditorFocus(input: RefObject<HTMLInputElement | null>, saving: boolean): void {
  const isNew = useRef(true);
  useEffect(() => {
    const field = input.current;
    if (saving || !field) return;
    field.setSelectionRange(field.value.length, field.value.length);
    // Somebody has asked for this field, though the cursor may stand in another.
    if (isNew.current) field.focus();
    else takeLostFocus(field);
    isNew.current = false;
  }, [input, saving]);
}

/** For the successor of a control that was removed or disabled. A user who has moved on keeps their place. */
function takeLostFocus(element: HTMLElement | null | undefined): void {
  const focused = document.activeElement;
  if (focused === document.body || focused?.matches(':disabled')) element?.focus();
}
