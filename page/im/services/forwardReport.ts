export interface ForwardFailure {
  channelID: string;
  /** Only when the target had more than one content. */
  messageIndex?: number;
  reason: 'disbanded' | 'send-error';
  /** Absent for a content that wasn't tried. */
  error?: unknown;
}

/** It knows what was handed to the IM client. A later refusal by the server shows on the message alone. */
export interface ForwardReport {
  targets: number;
  failedTargets: number;
  messageAttempts: number;
  failedMessages: number;
  disbanded: number;
  failures: ForwardFailure[];
}

export interface ForwardOutcome {
  kind: 'success' | 'partial' | 'all-failed';
  failed: number;
  total: number;
}

export function interpretForwardResult(
  report: ForwardReport,
  basis: 'targets' | 'messages' = 'targets',
): ForwardOutcome {
  const [failed, total] =
    basis === 'targets' ? [report.failedTargets, report.targets] : [report.failedMessages, report.messageAttempts];
  if (failed <= 0) return { kind: 'success', failed, total };
  return { kind: failed >= total ? 'all-failed' : 'partial', failed, total };
}

export function shouldEmitDocForwarded(sharedAsCard: boolean | undefined, kind: ForwardOutcome['kind']): boolean {
  return sharedAsCard === true && kind !== 'all-failed';
}
