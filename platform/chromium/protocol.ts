/** The part of the browser's debugging protocol that this platform reads. */

export interface Header {
  name: string;
  value: string;
}

export interface TargetInfo {
  targetId: string;
  type: string;
  url: string;
}

/** A request that is held before it is sent, or, with a status or an error, after its answer has come. */
export interface PausedRequest {
  requestId: string;
  frameId: string;
  resourceType: string;
  request: { url: string; headers: Record<string, string> };
  /**
   * Set when the request follows from a redirect; it then names the request that was redirected.
   */
  redirectedRequestId?: string;
  responseStatusCode?: number;
  responseErrorReason?: string;
  responseHeaders?: Header[];
}

export interface Frame {
  id: string;
  /**
   * Changes with each new document while the frame's id stays, so it tells which document a
   * lifecycle event belongs to.
   */
  loaderId: string;
  url: string;
  /**
   * Starts with its '#', and `url` comes without it: the full address is the two joined.
   */
  urlFragment?: string;
  /** Set when the frame shows the browser's error page. */
  unreachableUrl?: string;
}

export interface Bounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  /**
   * The protocol refuses a state other than 'normal' together with a position or size, so these
   * take two calls.
   */
  windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

export interface StoredCookie {
  name: string;
  domain: string;
  path: string;
  secure: boolean;
  /**
   * Present for a partitioned cookie. Two cookies can agree in name, domain and path and differ in
   * this alone.
   */
  partitionKey?: object;
}

export interface DownloadProgress {
  guid: string;
  receivedBytes: number;
  totalBytes: number;
  state: 'inProgress' | 'completed' | 'canceled';
}

/**
 * Maps each event to the tuple of its listener's arguments; an empty tuple means that nothing is
 * read from the event.
 */
export type ProtocolEvents = {
  'Browser.downloadProgress': [DownloadProgress];
  'Browser.downloadWillBegin': [{ frameId: string; guid: string; url: string; suggestedFilename: string }];
  'Fetch.requestPaused': [PausedRequest];
  'Inspector.targetCrashed': [];
  'Page.frameAttached': [{ frameId: string }];
  'Page.frameDetached': [{ frameId: string; reason: 'remove' | 'swap' }];
  'Page.frameNavigated': [{ frame: Frame }];
  'Page.javascriptDialogClosed': [];
  'Page.javascriptDialogOpening': [];
  'Page.lifecycleEvent': [{ loaderId: string; name: string }];
  'Page.navigatedWithinDocument': [{ frameId: string; url: string }];
  'Page.windowOpen': [{ url: string; userGesture: boolean }];
  'Runtime.bindingCalled': [{ payload: string; executionContextId: number }];
  'Runtime.executionContextCreated': [
    { context: { id: number; uniqueId: string; name: string; auxData?: { frameId?: string } } },
  ];
  'Runtime.executionContextsCleared': [];
  'Target.attachedToTarget': [{ sessionId: string; targetInfo: TargetInfo }];
  'Target.detachedFromTarget': [{ sessionId: string }];
  'Target.targetCreated': [{ targetInfo: TargetInfo }];
  'Target.targetInfoChanged': [{ targetInfo: TargetInfo }];
};

/**
 * Lists the commands whose results are read, each with just the fields in use.
 */
interface Results {
  'Browser.getWindowBounds': { bounds: Required<Bounds> };
  'Browser.getWindowForTarget': { windowId: number };
  'DOM.getFileInfo': { path: string };
  'Extensions.loadUnpacked': { id: string };
  'Page.getLayoutMetrics': { cssVisualViewport: { zoom?: number } };
  'Page.navigate': { loaderId?: string; errorText?: string; isDownload?: boolean };
  'Runtime.evaluate': {
    result: { value?: unknown; objectId?: string };
    /**
     * A script that throws doesn't fail the command. The answer arrives as usual and carries this
     * field, so it has to be looked at before `result`.
     */
    exceptionDetails?: { text: string; exception?: { description?: string } };
  };
  'Storage.getCookies': { cookies: StoredCookie[] };
  'Target.attachToTarget': { sessionId: string };
  'Target.createTarget': { targetId: string };
  'Target.getTargets': { targetInfos: TargetInfo[] };
}

/**
 * 'Target.createTarget' gives { targetId: string }, while a command that Results doesn't list,
 * such as 'Browser.getVersion', gives unknown and can't be read without a check.
 */
export type ResultOf<Method extends string> = Method extends keyof Results ? Results[Method] : unknown;
