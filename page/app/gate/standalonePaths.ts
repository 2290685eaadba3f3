// The addresses of the summaries that open without the main window.

const STANDALONE_SUMMARY_PATH = /^\/s\/([\w-]+)\/?$/;
const STANDALONE_SUMMARY_SHARE_PATH = /^\/s\/share\/([\w-]+)\/?$/;

export function parseStandaloneSummaryTaskNo(path: string): string | null {
  return STANDALONE_SUMMARY_PATH.exec(path)?.[1] ?? null;
}

export function parseStandaloneSummaryShareId(path: string): string | null {
  return STANDALONE_SUMMARY_SHARE_PATH.exec(path)?.[1] ?? null;
}

export function isStandaloneSummaryPath(path: string): boolean {
  return STANDALONE_SUMMARY_PATH.test(path);
}
