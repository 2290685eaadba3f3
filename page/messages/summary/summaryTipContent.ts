import { MessageContentTypeConst } from '@/im/model/contentTypes';
import { createSummaryTipPayload } from '@/im/services/messageClasses';
import { NoticeContent, nameOf, textOf } from '@/imClient/contents';

/** The notice that the summary module sends to a group. Received, it is a notice like any other. */
export class SummaryTipContent extends NoticeContent {
  constructor() {
    super();
    this.setSender('', '');
  }

  override get contentType(): number {
    return MessageContentTypeConst.summaryTip;
  }

  setSender(uid: unknown, name: unknown): this {
    this.contentObj = createSummaryTipPayload(textOf(uid).trim(), nameOf(name).trim());
    return this;
  }
}
