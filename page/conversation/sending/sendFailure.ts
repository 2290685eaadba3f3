/** Why something isn't sent, in words for the user. */
export class SendRefusal extends Error {
  readonly msg: string;

  constructor(msg: string, message = msg) {
    super(message);
    this.msg = msg;
  }
}
