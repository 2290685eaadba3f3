/*
 * Looks up a chapter's drawing by its `image` name and sets it in an SVG frame of 640 × 400, the
 * space in which the drawings place their shapes.
 */
import type { ComponentType } from 'react';
import type { PictureName } from '../config';
import type { ResolvedSection } from '../sections';
import { FollowingPicture, GroupMdPicture, OrganizationPicture, ThreadsPicture } from './teamPictures';
import { BrowserExtensionPicture, CreateBotPicture, SmartSummaryPicture, WebhookPicture } from './toolPictures';
import './ImageVisual.css';

/**
 * The record type demands an entry for each `PictureName`, so a new name fails type checking until
 * it has a drawing here.
 */
const PICTURES: Record<PictureName, ComponentType> = {
  organization: OrganizationPicture,
  threads: ThreadsPicture,
  following: FollowingPicture,
  groupMd: GroupMdPicture,
  smartSummary: SmartSummaryPicture,
  webhook: WebhookPicture,
  browserExtension: BrowserExtensionPicture,
  createBot: CreateBotPicture,
};

/** A chapter's picture in its frame. Without an alternative text it is decoration. */
export function ImageVisual({ section: { image, imageAlt } }: { section: ResolvedSection }) {
  // The name is also the group's key below, so another picture mounts a fresh group instead of
  // updating the old one.
  const Picture = PICTURES[image];
  return (
    <svg className="vz-picture" viewBox="0 0 640 400" role="img" aria-label={imageAlt} aria-hidden={!imageAlt}>
      <g key={image} className="vz-picture__drawing">
        <Picture />
      </g>
    </svg>
  );
}
