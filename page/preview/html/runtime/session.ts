// The login under which the steps of an HTML attachment run. The sign-in page loads this file, so it stays small.
import { safeSessionStorage } from '@/framework/session/safeStorage';

export interface HtmlAttachmentSession {
  uid: string;
  token: string;
  sessionId: string;
  spaceId: string;
  apiURL: string;
}

type Resolver = () => HtmlAttachmentSession | undefined;
type Subscription = (listener: () => void) => () => void;

let runtime: { resolve?: Resolver; subscribe?: Subscription } = {};

/** Without a resolver the steps run without a session. */
export function configureHtmlAttachmentRuntime(resolve: Resolver | undefined, subscribe?: Subscription): void {
  runtime = { resolve, subscribe };
}

export function isAttachmentRuntimeConfigured(): boolean {
  return runtime.resolve !== undefined;
}

export function currentAttachmentSession(): HtmlAttachmentSession | undefined {
  return runtime.resolve?.();
}

export function subscribeAttachmentSession(listener: () => void): () => void {
  return runtime.subscribe?.(listener) ?? (() => {});
}

export function storedAttachmentSession(
  sessionId: string,
  spaceId: string,
  apiURL: string,
): HtmlAttachmentSession | undefined {
  const uid = safeSessionStorage.getItem(`uid${sessionId}`);
  const token = safeSessionStorage.getItem(`token${sessionId}`);
  return uid && token ? { uid, token, sessionId, spaceId, apiURL } : undefined;
}
