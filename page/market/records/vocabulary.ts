/*
 * Holds the words that the market's service uses for kinds, visibilities and states, and turns
 * them into typed values, translated labels and badge tones. Values from the service first pass a
 * check such as toVisibility, which answers undefined or a given fallback for a word it doesn't
 * know. The label functions then look up a text key and translate it at the time of the call. The
 * tables are constant and shared by the checks and the lookups, so a new word has to be added to
 * both its type and its table.
 */
import { type TextKey, t } from '@/framework/text/i18n';

export type PluginType = 'skill' | 'connector' | 'expert' | 'expert_team';
export type Visibility = 'private' | 'space' | 'public' | 'system';
export type ListingState = 'draft' | 'published' | 'delisted';
export type DisplayStatus = 'draft' | 'pending_review' | 'published' | 'rejected' | 'delisted';
/**
 * A request is either still pending or in one of the handled states.
 */
export type ReviewStatus = 'pending' | HandledStatus;
export type HandledStatus = 'approved' | 'rejected' | 'canceled';
/** The look of a status badge. */
export type StatusTone = 'draft' | 'pending' | 'published' | 'rejected' | 'delisted';
/** The kinds as the tables of publications and reviews name them. */
export type RowType = 'skill' | 'connector' | 'expert' | 'squad';

export const HANDLED_STATUSES: readonly HandledStatus[] = ['approved', 'rejected', 'canceled'];
/**
 * Built from the handled ones, so the two lists can't drift apart. Pending comes first.
 */
export const STATUSES: readonly ReviewStatus[] = ['pending', ...HANDLED_STATUSES];

/**
 * Typed as plain strings so that includes() accepts any text, while "satisfies" still checks each
 * entry against the type. It doesn't notice a missing entry: a visibility added to the type alone
 * would be taken for unknown.
 */
const VISIBILITIES: readonly string[] = ['private', 'space', 'public', 'system'] satisfies Visibility[];
const LISTING_STATES: readonly string[] = ['draft', 'published', 'delisted'] satisfies ListingState[];

/**
 * A map and not a plain object, because the keys looked up come from outside: a word such as
 * "constructor" finds nothing here, but would find an inherited member on an object.
 */
const PLUGIN_TYPE_KEYS = new Map<string, TextKey>([
  ['skill', 'skillMarket.plugin.typeSkill'],
  ['connector', 'skillMarket.plugin.typeConnector'],
  ['expert', 'skillMarket.plugin.typeExpert'],
  ['expert_team', 'skillMarket.plugin.typeExpertTeam'],
]);

/**
 * The record type demands a key for each visibility, so a new one fails to compile until it has a
 * label. Public and system share one.
 */
const VISIBILITY_KEYS: Record<Visibility, TextKey> = {
  private: 'skillMarket.plugin.visibilityPrivate',
  space: 'skillMarket.plugin.visibilitySpace',
  public: 'skillMarket.plugin.visibilitySystem',
  system: 'skillMarket.plugin.visibilitySystem',
};

/**
 * Serves as the list of known states too: toDisplayStatus accepts exactly these keys.
 */
const DISPLAY_STATUSES = new Map<string, { key: TextKey; tone: StatusTone }>([
  ['draft', { key: 'skillMarket.plugin.statusDraft', tone: 'draft' }],
  ['pending_review', { key: 'skillMarket.plugin.statusPendingReview', tone: 'pending' }],
  ['published', { key: 'skillMarket.plugin.statusPublished', tone: 'published' }],
  ['rejected', { key: 'skillMarket.plugin.statusRejected', tone: 'rejected' }],
  ['delisted', { key: 'skillMarket.plugin.statusDelisted', tone: 'delisted' }],
]);

/**
 * Reviews borrow the tones of publications: approved looks like published, and canceled like a
 * draft.
 */
const REVIEW_STATUSES = new Map<string, { key: TextKey; tone: StatusTone }>([
  ['pending', { key: 'skillMarket.review.statusPending', tone: 'pending' }],
  ['approved', { key: 'skillMarket.review.statusApproved', tone: 'published' }],
  ['rejected', { key: 'skillMarket.plugin.statusRejected', tone: 'rejected' }],
  ['canceled', { key: 'skillMarket.review.statusCanceled', tone: 'draft' }],
]);

/** Undefined for a value that this client doesn't know. */
export function toListingState(value: unknown): ListingState | undefined {
  // The cast only satisfies the compiler. A value that is no string, such as undefined or 7,
  // simply isn't found, and "Draft" isn't either, since case counts.
  return LISTING_STATES.includes(value as string) ? (value as ListingState) : undefined;
}

export function toDisplayStatus(value: unknown): DisplayStatus | undefined {
  return DISPLAY_STATUSES.has(value as string) ? (value as DisplayStatus) : undefined;
}

/** The kinds of asset differ in what they take an unknown visibility for. */
export function toVisibility(value: unknown, unknown: Visibility): Visibility {
  // The second parameter is the fallback; mapSkill passes "private".
  return VISIBILITIES.includes(value as string) ? (value as Visibility) : unknown;
}

// An unknown value is shown as it came.
export const pluginTypeLabel = (type: string): string => labelOf(PLUGIN_TYPE_KEYS.get(type), type);
/**
 * Has no fallback for unknown words, so a raw value has to go through toVisibility first.
 */
export const visibilityLabel = (visibility: Visibility): string => t(VISIBILITY_KEYS[visibility]);
export const displayStatusLabel = (status: string): string => labelOf(DISPLAY_STATUSES.get(status)?.key, status);
export const reviewStatusLabel = (status: string): string => labelOf(REVIEW_STATUSES.get(status)?.key, status);

export function reviewKindLabel(kind: string): string {
  // Every kind but "upgrade" is labelled as a first publication, an unknown one too.
  return t(kind === 'upgrade' ? 'skillMarket.review.kindUpgrade' : 'skillMarket.review.kindFirst');
}

/**
 * An unknown status gets the tone of a draft, while its label shows the raw word.
 */
export const displayStatusTone = (status: string): StatusTone => DISPLAY_STATUSES.get(status)?.tone ?? 'draft';
export const reviewStatusTone = (status: string): StatusTone => REVIEW_STATUSES.get(status)?.tone ?? 'draft';

/**
 * The way from a table's row to the service's word; rowTypeOf goes back. Only "squad" differs,
 * being "expert_team" there.
 */
export const WIRE_TYPE: Record<RowType, PluginType> = {
  skill: 'skill',
  connector: 'connector',
  expert: 'expert',
  squad: 'expert_team',
};

/** The row type of a plugin; a skill's for a plugin of an unknown kind. */
export function rowTypeOf(pluginType: string | undefined): RowType {
  if (pluginType === 'expert_team') return 'squad';
  return pluginType === 'connector' || pluginType === 'expert' ? pluginType : 'skill';
}

const SPACE_ROLE_ADMIN = 1;
const SPACE_ROLE_OWNER = 2;

/** Whether a member with this role decides what the space publishes. */
export function isSpaceReviewerRole(role: number | undefined): boolean {
  // Compares with the two roles and not by size, so any other number, and a role that isn't known
  // yet, counts as no reviewer.
  return role === SPACE_ROLE_ADMIN || role === SPACE_ROLE_OWNER;
}

function labelOf(key: TextKey | undefined, value: string): string {
  // Without a key the raw value is the label, so a new word of the service is visible and not
  // blank.
  return key ? t(key) : value;
}
