import type { Message, MessageStatus } from '@/imClient/records';

/** The fields that a wrapper passes through to its message record. Every write raises the revision. */
export class MessageFields {
  readonly message: Message;

  constructor(message: Message) {
    this.message = message;
  }

  /** Messages are changed in place, so rows compare this. All wrappers of one record share it. */
  get revision(): number {
    return this.message.revision;
  }

  /** To be called after each change that is made on the record itself, such as a new extra or chunk. */
  touch(): void {
    this.message.revision++;
  }

  get header() {
    return this.message.header;
  }

  get setting() {
    return this.message.setting;
  }

  get clientSeq() {
    return this.message.clientSeq;
  }

  get messageID() {
    return this.message.messageID;
  }

  get messageSeq() {
    return this.message.messageSeq;
  }

  get clientMsgNo() {
    return this.message.clientMsgNo;
  }

  get fromUID() {
    return this.message.fromUID;
  }

  get channel() {
    return this.message.channel;
  }

  get timestamp() {
    return this.message.timestamp;
  }

  get content() {
    return this.message.content;
  }

  get contentType() {
    return this.message.contentType;
  }

  get voicePlaying() {
    return this.message.voicePlaying;
  }

  get voiceReaded() {
    return this.message.voiceReaded;
  }

  get reactions() {
    return this.message.reactions;
  }

  get remoteExtra() {
    return this.message.remoteExtra;
  }

  get streamOn() {
    return this.message.streamOn;
  }

  get streams() {
    return this.message.streams;
  }

  get unreadCount() {
    return this.remoteExtra.unreadCount;
  }

  get status(): MessageStatus {
    return this.message.status;
  }

  set status(status: MessageStatus) {
    this.message.status = status;
    this.touch();
  }

  get isDeleted(): boolean {
    return this.message.isDeleted;
  }

  set isDeleted(isDeleted: boolean) {
    this.message.isDeleted = isDeleted;
    this.touch();
  }

  get readedCount(): number {
    return this.remoteExtra.readedCount;
  }

  set readedCount(readedCount: number) {
    this.remoteExtra.readedCount = readedCount;
    this.touch();
  }

  get revoke(): boolean {
    return this.remoteExtra.revoke;
  }

  set revoke(revoke: boolean) {
    this.remoteExtra.revoke = revoke;
    this.touch();
  }

  get revoker(): string | undefined {
    return this.remoteExtra.revoker;
  }

  set revoker(revoker: string | undefined) {
    this.remoteExtra.revoker = revoker;
    this.touch();
  }
}
