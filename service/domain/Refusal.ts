export type Language = 'zh-CN' | 'en-US';

/** A request that the service turns down. Thrown anywhere below a route, it becomes the error body. */
export class Refusal extends Error {
  readonly status: number;
  readonly code: string;
  readonly #texts: Record<Language, string>;
  #details: Record<string, unknown> | undefined;

  /** Without an English text the Chinese one goes to everybody: the client translates those that it knows. */
  constructor(status: number, code: string, chinese: string, english = chinese) {
    super(english);
    this.status = status;
    this.code = code;
    this.#texts = { 'zh-CN': chinese, 'en-US': english };
  }

  /** Adds what a client needs beyond the code, such as the limit that was passed. */
  withDetails(details: Record<string, unknown>): this {
    this.#details = details;
    return this;
  }

  /** Holds both forms of an error body, since the plain requests of the client read only `msg`. */
  toBody(language: Language) {
    const message = this.#texts[language];
    const error = { code: this.code, http_status: this.status, message, details: this.#details };
    return { error, status: this.status, msg: message };
  }
}

export function invalid(field: string): Refusal {
  return new Refusal(400, 'err.shared.param.invalid', `参数有误：${field}`, `Invalid parameter: ${field}`);
}

export function forbidden(): Refusal {
  return new Refusal(403, 'err.shared.auth.forbidden', '没有权限执行此操作', 'You are not allowed to do this.');
}

const THINGS = {
  user: '用户',
  space: '组织',
  group: '群聊',
  thread: '子区',
  channel: '会话',
  member: '成员',
  message: '消息',
  file: '文件',
  document: '文档',
  category: '分组',
  entry: '记录',
  webhook: 'Webhook',
  mailbox: '邮箱',
  path: '接口',
};

export function notFound(thing: keyof typeof THINGS): Refusal {
  return new Refusal(404, `err.server.${thing}.not_found`, `${THINGS[thing]}不存在`, `This ${thing} does not exist.`);
}

export function internalFailure(): Refusal {
  return new Refusal(500, 'err.shared.internal', '服务器内部错误', 'Internal server error');
}
