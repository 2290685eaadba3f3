import type { Service } from '../service';
import { rowKey, table } from '../store/table';
import { appBots } from './appBots';
import { type Group, groupsOf } from './groups';
import { Refusal } from './Refusal';
import { type User, users } from './users';

// What a bot's creator decides about it: where it answers without an @, and which cards it sends.

export type CardKind = 'reasoning' | 'display' | 'interaction';

const CARD_KINDS: CardKind[] = ['reasoning', 'display', 'interaction'];
const MASTER_KEY = 'bot.card_enabled';
const keyOf = (kind: CardKind) => `bot.${kind}_enabled`;

/** A bot's own values, by bot and key. Without one, a kind of card is on. */
const ownValues = table<boolean>('botSettings');
const mentionFree = table<true>('mentionFreeGroups');
/** The bots for which the deployment has switched all cards off. */
const cardsOff = table<true>('botsWithoutCards');

/** The bot, for its creator only. App bots have none and cannot be configured. */
export function getOwnBot(service: Service, uid: string, caller: string): User {
  const bot = users(service).get(uid);
  if (!bot?.robot || appBots(service).has(uid)) {
    throw new Refusal(404, 'err.server.robot.not_found', 'Bot 不存在', 'This bot does not exist.');
  }
  if (bot.creatorUid !== caller) {
    throw new Refusal(403, 'err.server.robot.creator_only', '仅创建者可操作', 'Only the bot’s creator may do this.');
  }
  return bot;
}

export function invalidBotRequest(field: string): Refusal {
  const refusal = new Refusal(
    400,
    'err.server.robot.request_invalid',
    `参数有误：${field}`,
    `Invalid parameter: ${field}`,
  );
  return refusal.withDetails({ field });
}

/** An interactive card is a display card with controls, so it needs both switches. */
export function maySendCard(service: Service, uid: string, kind: CardKind): boolean {
  const isOn = (each: CardKind) => ownValues(service).get(rowKey(uid, keyOf(each))) ?? true;
  return !cardsOff(service).has(uid) && isOn(kind) && (kind !== 'interaction' || isOn('display'));
}

export function switchAllCards(service: Service, uid: string, on: boolean): void {
  if (on) cardsOff(service).delete(uid);
  else cardsOff(service).set(uid, true);
}

export function settingRecords(service: Service, uid: string) {
  const master = { key: MASTER_KEY, value: null, effective_value: !cardsOff(service).has(uid), source: 'env' };
  const kinds = CARD_KINDS.map(keyOf).map((key) => {
    const value = ownValues(service).get(rowKey(uid, key)) ?? null;
    return { key, value, effective_value: value ?? true, source: value === null ? 'default' : 'bot' };
  });
  return [master, ...kinds].map((item) => ({ ...item, type: 'bool', editable: item !== master }));
}

function editableKey(key: unknown): string {
  const known = CARD_KINDS.map(keyOf).find((each) => each === key);
  if (!known) throw invalidBotRequest('key');
  return known;
}

/** All of them, or none. */
export function changeSettings(service: Service, uid: string, items: Record<string, unknown>[]): void {
  const changes = items.map(({ key, value }) => {
    const row = rowKey(uid, editableKey(key));
    if (typeof value !== 'boolean') throw invalidBotRequest('value');
    return { row, value };
  });
  for (const { row, value } of changes) ownValues(service).set(row, value);
}

export function removeSetting(service: Service, uid: string, key: string): void {
  ownValues(service).delete(rowKey(uid, editableKey(key)));
}

/** The creator has to want it, and the group to allow it. */
export function answersWithoutMention(service: Service, uid: string, group: Group): boolean {
  return !group.botsNeedMention && mentionFree(service).has(rowKey(uid, group.no));
}

export function setMentionFree(service: Service, uid: string, group: Group, on: boolean): void {
  if (on) mentionFree(service).set(rowKey(uid, group.no), true);
  else mentionFree(service).delete(rowKey(uid, group.no));
}

/** The living groups that the bot is in. */
export function botGroupRecords(service: Service, uid: string) {
  return groupsOf(service, uid)
    .filter((group) => !group.disbanded)
    .map(({ no, name, botsNeedMention }) => ({
      group_no: no,
      name,
      no_mention: Number(mentionFree(service).has(rowKey(uid, no))),
      allow_no_mention: Number(!botsNeedMention),
    }));
}
