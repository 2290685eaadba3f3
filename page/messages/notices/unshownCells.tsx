// The cells of messages whose content this client doesn't show.
import { useI18n } from '@/framework/text/I18nProvider';
import { UnknownContent } from '@/imClient/contents';
import type { CellProps } from '../contracts';
import { MessageBase, MessageRemark } from '../frame/MessageBase';

/**
 * Reads nothing of the content: the remark is the same for each such message.
 */
export function FlameMessageCell(props: CellProps) {
  return <RemarkCell {...props} text={useI18n().t('base.message.flame.unavailable')} />;
}

export function UnknownCell(props: CellProps) {
  const { content } = props.message;
  // `UnknownContent` keeps the type to be named in `realContentType`, so the remark gives that
  // number and not the class's own `contentType`.
  const type = content instanceof UnknownContent ? content.realContentType : content.contentType;
  return <RemarkCell {...props} text={useI18n().t('base.message.unknown.unsupportedWithType', { values: { type } })} />;
}

export function UnsupportCell(props: CellProps) {
  return <RemarkCell {...props} text={useI18n().t('base.message.unsupport.tip')} />;
}

/**
 * The shared frame of the three cells above. `text` is taken out first, so that `MessageBase` gets
 * the cell's props alone.
 */
function RemarkCell({ text, ...props }: CellProps & { text: string }) {
  return (
    <MessageBase {...props}>
      <MessageRemark>{text}</MessageRemark>
    </MessageBase>
  );
}
