/*
 * Gives refusals the codes and the Chinese and English texts that the market's clients expect. The
 * market's own code throws what the small builders here make, while refusals from the rest of the
 * service are translated by status on their way out.
 */
import { Refusal } from '../domain/Refusal';
import { refusalResponse } from '../http/api';
import type { HttpContext } from '../http/context';

/** What the market's clients branch on, by the status of a refusal that the rest of the service has worded. */
const CODES: Partial<Record<number, string>> = {
  400: 'VALIDATION_ERROR',
  401: 'AUTH_REQUIRED',
  403: 'FORBIDDEN',
  404: 'NOT_FOUND',
  409: 'CONFLICT',
  413: 'TOO_LARGE',
};

/**
 * The keys reach clients as `conflict_reason`, so renaming one changes the API.
 */
const CONFLICTS = {
  already_published: ['插件已上架', 'This plugin is already listed.'],
  review_pending: ['插件正在审核中', 'A review request for this plugin is pending.'],
  not_published: ['插件未上架', 'This plugin is not listed.'],
} as const;

export function refuseInMarketTerms(http: HttpContext, refusal: Refusal): Response {
  return refusalResponse(http, inMarketTerms(refusal));
}

function inMarketTerms(refusal: Refusal): Refusal {
  const code = CODES[refusal.status];
  // A refusal whose code doesn't start with 'err.' keeps it: the 'DUPLICATE' of a taken name stays
  // so, though its status 409 maps to 'CONFLICT'.
  if (!code || !refusal.code.startsWith('err.')) return refusal;
  const { error, msg } = refusal.toBody('en-US');
  const reworded = new Refusal(refusal.status, code, refusal.toBody('zh-CN').msg, msg);
  // The new refusal starts without details, so they have to be carried over.
  return error.details ? reworded.withDetails(error.details) : reworded;
}

export function invalidInput(chinese: string, english: string): Refusal {
  return new Refusal(400, 'VALIDATION_ERROR', chinese, english);
}

export function unknownPlugin(): Refusal {
  return new Refusal(404, 'NOT_FOUND', '插件不存在或已被删除', 'This plugin does not exist or was deleted.');
}

export function conflict(reason: keyof typeof CONFLICTS): Refusal {
  const [chinese, english] = CONFLICTS[reason];
  return new Refusal(409, 'CONFLICT', chinese, english).withDetails({ conflict_reason: reason });
}
