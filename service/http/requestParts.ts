import { DeviceFlag } from '@/imClient/frames';
import { type Group, getGroup, requireReader } from '../domain/groups';
import type { Device } from '../domain/logins';
import type { Preferences } from '../domain/preferences';
import { invalid } from '../domain/Refusal';
import { type Channel, enterRoom, type Room } from '../domain/rooms';
import type { Call } from './api';
import { Fields } from './Fields';

// What the requests of several areas have in common.

export const MAX_REMARK_LENGTH = 64;

export function channelIn(fields: Fields): Channel {
  return { id: fields.text('channel_id'), type: fields.count('channel_type') };
}

/** The room that `channel_id` and `channel_type` name, if the caller may read it. */
export function roomIn({ service, uid, body }: Call, fields = body): Room {
  return enterRoom(service, uid, channelIn(fields));
}

/** The group that ":no" in the path names, if the caller may read it. */
export function groupIn({ service, uid, param }: Call): Group {
  const group = getGroup(service, param('no'));
  requireReader(group, uid);
  return group;
}

export function preferencesIn(body: Fields): Partial<Preferences> {
  return {
    mute: body.optionalFlag('mute'),
    top: body.optionalFlag('top'),
    save: body.optionalFlag('save'),
    receipt: body.optionalFlag('receipt'),
    remark: body.optionalText('remark', MAX_REMARK_LENGTH),
  };
}

export function choiceIn<Choice extends string>(fields: Fields, name: string, choices: readonly Choice[]): Choice {
  const choice = choices.find((each) => each === fields.text(name));
  if (!choice) throw invalid(name);
  return choice;
}

export function deviceFlagIn(fields: Fields): number {
  const flag = fields.count('flag', DeviceFlag.browser);
  if (flag > DeviceFlag.desktop) throw invalid('flag');
  return flag;
}

export function deviceIn(body: Fields): Device | undefined {
  const device = new Fields(body.all.device);
  const deviceId = device.optionalText('device_id');
  if (!deviceId) return undefined;
  return { deviceId, name: device.optionalText('device_name') ?? '', model: device.optionalText('device_model') ?? '' };
}

/** One page of a list; pages count from 1. Some calls name the two fields "page_index" and "page_size". */
export function pageOf<T>(items: T[], fields: Fields, defaultLimit: number, maxLimit = Number.POSITIVE_INFINITY) {
  const page = fields.optionalCount('page') || fields.optionalCount('page_index') || 1;
  const wanted = fields.optionalCount('limit') || fields.optionalCount('page_size') || defaultLimit;
  const limit = Math.min(wanted, maxLimit);
  const list = items.slice((page - 1) * limit, page * limit);
  return { list, page, limit, total: items.length, has_more: page * limit < items.length };
}

/** A test for the request's keyword: does any of the texts hold it, in any letter case? */
export function keywordIn(fields: Fields, name = 'keyword'): (...texts: string[]) => boolean {
  const keyword = (fields.optionalText(name) ?? '').trim().toLowerCase();
  return (...texts) => texts.some((text) => text.toLowerCase().includes(keyword));
}
