import type { Service } from '../service';
import { table } from '../store/table';
import type { Content, Plugin, PluginType } from './plugins';

/** A request to list a plugin in its space, or a new version of it. It outlives the plugin. */
export interface Review {
  id: string;
  pluginId: string;
  pluginName: string;
  pluginType: PluginType;
  pluginIcon: string;
  spaceId: string;
  status: 'pending' | 'approved' | 'rejected' | 'canceled';
  kind: 'first' | 'upgrade';
  version: string;
  /** What is listed while the request is open. */
  listedVersion?: string;
  changelog: string;
  content: Content;
  applicantUid: string;
  submittedAt: string;
  /** Absent when the space's policy decided. */
  reviewerUid?: string;
  reason?: string;
  reviewedAt?: string;
}

export const reviews = table<Review>('marketReviews');

const lastReviewOf = (service: Service, { lastReviewId = '' }: Plugin) => reviews(service).get(lastReviewId);

export function openReviewOf(service: Service, plugin: Plugin): Review | undefined {
  const last = lastReviewOf(service, plugin);
  return last?.status === 'pending' ? last : undefined;
}

export function displayStatusOf(service: Service, plugin: Plugin): string {
  const status = lastReviewOf(service, plugin)?.status;
  if (status === 'pending') return 'pending_review';
  return status === 'rejected' ? 'rejected' : plugin.listing;
}
