/*
 * Takes a plugin from unlisted to listed or delisted, with a stored review in between unless the
 * plugin is private. publish and submitVersion first make sure that no review is open; then the
 * plugin is listed directly, or openReview stores a pending request with its own copy of the
 * content. Approval copies that content and version back to the plugin, while rejecting or
 * canceling only closes the request. In a space that approves everything, openReview itself
 * applies the approval at once. Both ways to a listing end in list, which also records the
 * version.
 */
import { forbidden, Refusal } from '../domain/Refusal';
import { randomId } from '../domain/secrets';
import { isoTime } from '../domain/time';
import type { Service } from '../service';
import { table } from '../store/table';
import { type Content, getOwnPlugin, type Plugin, plugins, requireSpaceAdmin, type Viewer } from './plugins';
import { conflict, invalidInput, unknownPlugin } from './refusals';
import { openReviewOf, type Review, reviews } from './reviewStates';
import { recordVersion, versionToSave, versionToSubmit } from './versions';

interface Policy {
  approvesAll: boolean;
  updatedAt?: string;
}

const policies = table<Policy>('marketPolicies');

export function policyOf(service: Service, spaceId: string): Policy {
  // A space without a row reviews by hand, and has no updatedAt.
  return policies(service).get(spaceId) ?? { approvesAll: false };
}

/** Requests that are open already stay open. */
export function setPolicy(service: Service, spaceId: string, approvesAll: boolean): void {
  policies(service).set(spaceId, { approvesAll, updatedAt: isoTime() });
}

/** Lists a private plugin at once, and puts any other up for review. */
export function publish(viewer: Viewer, id: string, wanted: { version?: string; changelog?: string }): Plugin {
  const plugin = getOwnPlugin(viewer, id);
  requireNoOpenReview(viewer, plugin);
  if (plugin.listing === 'published') throw conflict('already_published');
  const isPrivate = plugin.visibility === 'private';
  const version = (isPrivate ? versionToSave : versionToSubmit)(plugin.version, wanted.version);
  // An empty changelog counts as none, so the plugin keeps its current one.
  const changelog = wanted.changelog || plugin.changelog;
  if (isPrivate) list(plugin, version, changelog);
  else openReview(viewer, plugin, { version, changelog, content: plugin });
  return plugin;
}

/** Puts a new version of a listed plugin up for review. What is listed stays until that is approved. */
export function submitVersion(
  viewer: Viewer,
  plugin: Plugin,
  { version, changelog, content }: { version: string; changelog: string; content: Content },
): Review {
  requireNoOpenReview(viewer, plugin);
  if (plugin.visibility === 'private')
    throw invalidInput('仅自己可见的插件无需审核', 'A private plugin needs no review.');
  return openReview(viewer, plugin, { version: versionToSubmit(plugin.version, version), changelog, content });
}

export function requireNoOpenReview({ service }: Viewer, plugin: Plugin): void {
  if (openReviewOf(service, plugin)) throw conflict('review_pending');
}

function openReview(
  { service, uid, spaceId }: Viewer,
  plugin: Plugin,
  { version, changelog, content }: Pick<Review, 'version' | 'changelog' | 'content'>,
): Review {
  // Read before an automatic approval can change the plugin. A listed plugin at 1.2.0 gives an
  // 'upgrade' with listedVersion 1.2.0; any other gives 'first' and no listedVersion.
  const isListed = plugin.listing === 'published';
  // Callers may pass a whole plugin as content, so just these three fields are taken. They are
  // cloned below, which keeps later edits of the plugin out of the request.
  const { manifestJson, pluginJson, relations } = content;
  const review: Review = {
    id: randomId(),
    pluginId: plugin.id,
    pluginName: plugin.name,
    pluginType: plugin.type,
    pluginIcon: plugin.icon,
    spaceId,
    status: 'pending',
    kind: isListed ? 'upgrade' : 'first',
    version,
    listedVersion: isListed ? plugin.version : undefined,
    changelog,
    content: structuredClone({ manifestJson, pluginJson, relations }),
    applicantUid: uid,
    submittedAt: isoTime(),
  };
  reviews(service).set(review.id, review);
  // Must come before the automatic approval, which clears it again through setListing.
  plugin.lastReviewId = review.id;
  if (policyOf(service, spaceId).approvesAll) applyApproval(service, review);
  return review;
}

export function approve(viewer: Viewer, id: string): void {
  const review = reviewToDecide(viewer, id);
  review.reviewerUid = viewer.uid;
  applyApproval(viewer.service, review);
}

function applyApproval(service: Service, review: Review): void {
  // Looked up before the review is closed, so that a plugin that is gone leaves the request
  // pending.
  const plugin = plugins(service).get(review.pluginId);
  if (!plugin) throw unknownPlugin();
  close(review, 'approved');
  // A missing or empty name keeps the old one. Labels that aren't strings are dropped; an empty
  // array clears the tags, but anything other than an array keeps them.
  const { plugin_name: name, labels } = review.content.manifestJson;
  if (typeof name === 'string' && name) plugin.name = name;
  if (Array.isArray(labels)) plugin.tags = labels.filter((label) => typeof label === 'string');
  Object.assign(plugin, structuredClone(review.content));
  list(plugin, review.version, review.changelog);
}

function list(plugin: Plugin, version: string, changelog: string): void {
  setListing(plugin, 'published');
  Object.assign(plugin, { version, changelog });
  recordVersion(plugin);
}

/**
 * The plugin isn't touched: whatever was listed stays listed, and lastReviewId still leads to the
 * reason.
 */
export function reject(viewer: Viewer, id: string, reason: string): void {
  const review = reviewToDecide(viewer, id);
  Object.assign(review, { reviewerUid: viewer.uid, reason: reason.trim() });
  close(review, 'rejected');
}

/** Only the applicant withdraws a request. */
export function cancel(viewer: Viewer, id: string): void {
  const review = getReview(viewer, id);
  // getReview also lets admins of the space through, so this check is needed on top.
  if (review.applicantUid !== viewer.uid) throw forbidden();
  requirePending(review);
  close(review, 'canceled');
}

export function cancelOpenReview(service: Service, plugin: Plugin): void {
  const review = openReviewOf(service, plugin);
  if (review) close(review, 'canceled');
}

export function delist(viewer: Viewer, id: string, reason: string | undefined): Plugin {
  requireSpaceAdmin(viewer);
  const plugin = plugins(viewer.service).get(id);
  if (plugin?.spaceId !== viewer.spaceId) throw unknownPlugin();
  if (plugin.listing !== 'published' || plugin.visibility === 'private') throw conflict('not_published');
  // An upgrade left open could be approved later, and would then list the plugin again.
  cancelOpenReview(viewer.service, plugin);
  setListing(plugin, 'delisted', reason);
  return plugin;
}

/** From then on nobody needs to know how an earlier request ended. */
function setListing(plugin: Plugin, listing: Plugin['listing'], delistReason?: string): void {
  // Written even when undefined, so that a new listing wipes the reason of an earlier delisting.
  Object.assign(plugin, { listing, delistReason, lastReviewId: undefined, updatedAt: isoTime() });
}

/** A request of the current space, for its applicant and its reviewers. */
export function getReview(viewer: Viewer, id: string): Review {
  const review = reviews(viewer.service).get(id);
  // A request of another space gets the same answer as an id that doesn't exist.
  if (review?.spaceId !== viewer.spaceId)
    throw new Refusal(404, 'NOT_FOUND', '审核申请不存在', 'This request does not exist.');
  if (review.applicantUid !== viewer.uid) requireSpaceAdmin(viewer);
  return review;
}

function reviewToDecide(viewer: Viewer, id: string): Review {
  // getReview lets applicants pass without being admins, so deciding needs a check of its own.
  requireSpaceAdmin(viewer);
  const review = getReview(viewer, id);
  requirePending(review);
  return review;
}

function requirePending({ status }: Review): void {
  if (status !== 'pending')
    throw new Refusal(409, 'CONFLICT', '该申请已处理', 'This request has already been decided.');
}

function close(review: Review, status: Review['status']): void {
  Object.assign(review, { status, reviewedAt: isoTime() });
}
