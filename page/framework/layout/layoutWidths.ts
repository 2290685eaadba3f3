// The bounds and the stored widths of the resizable columns, in pixels.
import { safeLocalStorage } from '../session/safeStorage';

export const SPLITTER_MIN_WIDTH = 190;
export const SPLITTER_MAX_WIDTH = 360;
export const SPLITTER_DEFAULT_WIDTH = 300;
const SPLITTER_STORAGE_KEY = 'vz-layout-left-width';
const SPLITTER_RATIO = 0.45;

export const NAV_RAIL_COLLAPSED_WIDTH = 56;
export const NAV_RAIL_EXPANDED_WIDTH = 180;
/**
 * 118, halfway between 56 and 180. A width of exactly 118 counts as expanded.
 */
const NAV_RAIL_SNAP_WIDTH = (NAV_RAIL_COLLAPSED_WIDTH + NAV_RAIL_EXPANDED_WIDTH) / 2;
const NAV_RAIL_STORAGE_KEY = 'vz-layout-navrail-width';
const NAV_RAIL_RATIO = 0.3;

export const THREAD_MIN_WIDTH = 432;
const THREAD_MAX_WIDTH = 1600;
export const THREAD_DEFAULT_WIDTH = 432;
const THREAD_STORAGE_KEY = 'vz-thread-panel-width';

export const SUMMARY_MIN_WIDTH = 320;
export const SUMMARY_MAX_WIDTH = 720;
export const SUMMARY_DEFAULT_WIDTH = 360;
const SUMMARY_STORAGE_KEY = 'vz-summary-panel-width';

/** A side panel takes at most this share of what the left column leaves of the window. */
const SIDE_PANEL_RATIO = 0.5;

/** The narrowest conversation. Below it the main window shows one column at a time. */
export const CHAT_CONTENT_MIN_WIDTH = 432;

declare global {
  interface WindowEventMap {
    /** A page imposes a width on the left column with a number, and lifts it with null. */
    'vz:layout-left-width': CustomEvent<{ width?: number | null } | null>;
  }
}

/**
 * The minimum is applied last and so wins over the share: a left column in 400 pixels would get
 * 180, but is given 190. The result may therefore be more than the room itself.
 */
function getMaxWidth(available: number, min: number, max: number, ratio: number): number {
  return Math.max(min, Math.min(max, Math.floor(available * ratio)));
}

/**
 * An empty or unreadable entry parses to NaN, which fails both comparisons and so gives the
 * fallback. A number out of range gives it too, instead of being moved to the nearest bound.
 * Fractions are cut off: 250.7 is read as 250.
 */
function restoreStoredWidth(key: string, min: number, max: number, fallback: number): number {
  const width = Number.parseInt(safeLocalStorage.getItem(key) ?? '', 10);
  return width >= min && width <= max ? width : fallback;
}

/** Whatever was stored: the panel's first layout brings it into range. */
export function restorePanelWidth(key: string, fallback: number): number {
  // Infinite bounds let every parsed number through, even 0 or a negative one; only NaN still ends
  // in the fallback.
  return restoreStoredWidth(key, Number.NEGATIVE_INFINITY, Number.POSITIVE_INFINITY, fallback);
}

export function persistStoredWidth(key: string, width: number): void {
  safeLocalStorage.setItem(key, String(width));
}

// The left column

export function clampWidth(
  width: number,
  containerWidth: number,
  min = SPLITTER_MIN_WIDTH,
  max = SPLITTER_MAX_WIDTH,
  ratio = SPLITTER_RATIO,
): number {
  return Math.max(min, Math.min(getMaxWidth(containerWidth, min, max, ratio), width));
}

export function restoreWidth(): number {
  return restoreStoredWidth(SPLITTER_STORAGE_KEY, SPLITTER_MIN_WIDTH, SPLITTER_MAX_WIDTH, SPLITTER_DEFAULT_WIDTH);
}

export function persistWidth(width: number): void {
  persistStoredWidth(SPLITTER_STORAGE_KEY, width);
}

// The rail, which is either collapsed or expanded

export function clampNavRailWidth(width: number, layoutWidth = Number.POSITIVE_INFINITY): number {
  // The width only chooses the side. From 118 up the answer is the expanded width as far as 30% of
  // the layout allows, so a layout of 400 gives 120, and one of 150 falls back to 56. Without a
  // layout width it is exactly 56 or 180.
  if (width < NAV_RAIL_SNAP_WIDTH) return NAV_RAIL_COLLAPSED_WIDTH;
  return getMaxWidth(layoutWidth, NAV_RAIL_COLLAPSED_WIDTH, NAV_RAIL_EXPANDED_WIDTH, NAV_RAIL_RATIO);
}

export function getNavRailDragWidth(startWidth: number, deltaX: number): number {
  // The direction alone decides, so a single pixel is enough; without movement the rail keeps the
  // side it started on.
  if (deltaX === 0) return clampNavRailWidth(startWidth);
  return deltaX > 0 ? NAV_RAIL_EXPANDED_WIDTH : NAV_RAIL_COLLAPSED_WIDTH;
}

export function restoreNavRailWidth(): number {
  const collapsed = NAV_RAIL_COLLAPSED_WIDTH;
  return clampNavRailWidth(restoreStoredWidth(NAV_RAIL_STORAGE_KEY, collapsed, NAV_RAIL_EXPANDED_WIDTH, collapsed));
}

export function persistNavRailWidth(width: number): void {
  // Snapped without a layout width, so that a narrow window's limit isn't stored: a rail squeezed
  // to 120 is kept as 180. One squeezed below 118 is kept as collapsed.
  persistStoredWidth(NAV_RAIL_STORAGE_KEY, clampNavRailWidth(width));
}

// The thread panel

export function getMaxThreadWidth(windowWidth: number, leftWidth = SPLITTER_DEFAULT_WIDTH): number {
  return getMaxWidth(windowWidth - leftWidth, THREAD_MIN_WIDTH, THREAD_MAX_WIDTH, SIDE_PANEL_RATIO);
}

export function clampThreadWidth(width: number, windowWidth: number, leftWidth?: number): number {
  // An undefined leftWidth takes the default of 300 in the call. A window of 1700 thus allows 700,
  // and one below 1164 leaves just the minimum of 432.
  return Math.max(THREAD_MIN_WIDTH, Math.min(getMaxThreadWidth(windowWidth, leftWidth), width));
}

export function restoreThreadWidth(): number {
  // Knows nothing of the window: a stored 1600 comes back whole, and clampThreadWidth has to fit
  // it in.
  return restoreStoredWidth(THREAD_STORAGE_KEY, THREAD_MIN_WIDTH, THREAD_MAX_WIDTH, THREAD_DEFAULT_WIDTH);
}

export function persistThreadWidth(width: number): void {
  persistStoredWidth(THREAD_STORAGE_KEY, width);
}

// The summary panel

export function getMaxSummaryWidth(windowWidth: number, leftWidth = SPLITTER_DEFAULT_WIDTH): number {
  return getMaxWidth(windowWidth - leftWidth, SUMMARY_MIN_WIDTH, SUMMARY_MAX_WIDTH, SIDE_PANEL_RATIO);
}

export function clampSummaryWidth(width: number, windowWidth: number, leftWidth?: number): number {
  return Math.max(SUMMARY_MIN_WIDTH, Math.min(getMaxSummaryWidth(windowWidth, leftWidth), width));
}

export function restoreSummaryWidth(): number {
  // The default of 360 lies above the minimum, so a stored 319 comes back wider than a stored 320.
  return restoreStoredWidth(SUMMARY_STORAGE_KEY, SUMMARY_MIN_WIDTH, SUMMARY_MAX_WIDTH, SUMMARY_DEFAULT_WIDTH);
}

export function persistSummaryWidth(width: number): void {
  persistStoredWidth(SUMMARY_STORAGE_KEY, width);
}
