import type { Language } from '../../domain/Refusal';
import { HEADINGS, type Kind, kindOf, wantedKinds } from './kinds';
import { plainLine, quotableLine, shorten, withoutCode } from './plainText';
import { sharedWords, subjectWords } from './words';

/** Something that can be quoted: a message of a chat or a paragraph of a document. */
export interface Passage {
  text: string;
  sender: string;
  senderUid: string;
  /** With a time zone. */
  sentAt: string;
  /** A message's place in its chat, or a paragraph's in its document. */
  seq: number;
}

/** What one chat or document offers to a reader, oldest first. */
export interface Material {
  name: string;
  /** A direct chat's id joins both uids by "@". */
  channel?: { id: string; type: number };
  document?: { id: string; version: number };
  passages: Passage[];
}

export interface CitedMessage {
  sender: string;
  sender_uid: string;
  content: string;
  sent_at: string;
  message_seq?: number;
}

/** In the fields of the wire, so that it can be stored and answered as it is. */
export interface Citation extends CitedMessage {
  index: number;
  source: string;
  channel_id: string;
  channel_type?: number;
  document_id?: string;
  document_version?: number;
  document_chunk?: number;
  context_before: CitedMessage[];
  context_after: CitedMessage[];
}

export interface TeamCitation {
  index: number;
  user_id: string;
  user_name: string;
}

/** Markdown with the markers "[n]" or "[Pn]", and a citation or a team citation for each of them. */
export interface SummaryText {
  title: string;
  abstract: string;
  content: string;
  citations: Citation[];
  team_citations: TeamCitation[];
}

export interface SummaryRequest {
  /** What the user asked for, in their words. */
  request: string;
  /** That of the headings; quotations stay as they are. */
  language: Language;
  /** At least one passage in all. */
  material: Material[];
}

interface Candidate {
  material: Material;
  passage: Passage;
  /** Its place in the material. */
  place: number;
  words: Set<string>;
  kind: Kind;
  score: number;
}

const MAX_LINES = 12;
/** Of a short chat, so that its summary is shorter still. */
const QUOTED_SHARE = 2 / 3;
const NEIGHBOURS = 2;
const MAX_TITLE_LENGTH = 60;
const MAX_ABSTRACT_LENGTH = 140;
/** What a message of another chat must have in common with a point to speak for it too. */
const SUPPORTING_WORDS = 2;
const SUPPORTING_SHARE = 0.2;

/**
 * Writes a summary without understanding a word: it quotes the messages that share words with the request or sound
 * like a decision, a task or a question.
 */
export function summarise({ request, language, material }: SummaryRequest): SummaryText {
  const subject = subjectWords(request);
  const wanted = wantedKinds(request);
  const candidates = material.flatMap((one) => candidatesIn(one, subject, wanted));
  const chosen = choose(candidates);
  const lines = chosen.map((candidate) => ({ candidate, cited: [candidate, ...supportOf(candidate, candidates)] }));

  const cited = [...new Set(lines.flatMap((line) => line.cited))].sort(
    (a, b) => material.indexOf(a.material) - material.indexOf(b.material) || a.place - b.place,
  );
  const markers = (line: Candidate[]) => line.map((candidate) => `[${cited.indexOf(candidate) + 1}]`).join('');
  const kinds = [...new Set<Kind>([...wanted, 'decision', 'task', 'question', 'other'])];
  const sections = kinds.flatMap((kind) => {
    const own = lines.filter(({ candidate }) => candidate.kind === kind);
    if (own.length === 0) return [];
    const items = own.map(({ candidate, cited }) => `- ${quotation(candidate, subject)} ${markers(cited)}`);
    return [`## ${HEADINGS[kind][language]}\n\n${items.join('\n')}`];
  });

  const title = titleFor(request, language);
  const content = [title, ...sections].join('\n\n');
  const citations = cited.map((candidate, index) => citationOf(candidate, index + 1));
  return { title, abstract: abstractOf(content), content, citations, team_citations: [] };
}

/** What was said that has most in common with a question, if anything has. */
export function closestQuotation(question: string, material: Material[]): string | undefined {
  const subject = subjectWords(question);
  let closest: Candidate | undefined;
  let most = 0;
  for (const candidate of material.flatMap((one) => candidatesIn(one, subject, []))) {
    const shared = sharedWords(subject, candidate.words);
    if (shared > most) [closest, most] = [candidate, shared];
  }
  return closest && quotation(closest, subject);
}

/** A request's first line, as it would stand over a text. */
export function titleFor(request: string, language: Language): string {
  const [line = ''] = request.trim().split('\n');
  const title = plainLine(line).replace(/[\s.。:：!！]+$/, '');
  if (!title) return language === 'zh-CN' ? '总结' : 'Summary';
  return shorten(
    title.replace(/^\p{Ll}/u, (letter) => letter.toUpperCase()),
    MAX_TITLE_LENGTH,
  );
}

/** The first point of a summary, as plain text. */
export function abstractOf(content: string): string {
  const lines = content.split('\n');
  const line = lines.find((one) => /^\s*[-*+] /.test(one)) ?? lines.find((one) => one.trim()) ?? '';
  return shorten(plainLine(line.replace(/ ?\[P?\d+\](?!\()/g, '')), MAX_ABSTRACT_LENGTH);
}

/**
 * The text for readers to whom nothing may be cited. A number in brackets is a marker only if something is cited by
 * it, and never within code.
 */
export function withoutMarkers(text: Pick<SummaryText, 'content' | 'citations'> & Partial<SummaryText>): string {
  const { content, citations, team_citations = [] } = text;
  const markers = new Set([
    ...citations.map(({ index }) => `${index}`),
    ...team_citations.map(({ index }) => `P${index}`),
  ]);
  return content.replace(/`[^`]*`| ?\[(P?\d+)\](?!\()/g, (all, marker) => (markers.has(marker) ? '' : all));
}

/** Chinese when the request has a Chinese character; the fallback when it has no letter at all. */
export function languageOfRequest(request: string, fallback: Language): Language {
  if (/\p{Script=Han}/u.test(request)) return 'zh-CN';
  return /\p{L}/u.test(request) ? 'en-US' : fallback;
}

function candidatesIn(material: Material, subject: Set<string>, wanted: Kind[]): Candidate[] {
  return material.passages.map((passage, place) => {
    const prose = withoutCode(passage.text);
    const words = subjectWords(prose);
    const kind = kindOf(prose);
    const score =
      3 * sharedWords(subject, words) +
      (kind === 'other' ? 0 : 2) +
      (wanted.includes(kind) ? 2 : 0) +
      Math.min(words.size, 12) / 6 +
      place / material.passages.length;
    return { material, passage, place, words, kind, score };
  });
}

/** The best of each source first, so that none goes unheard; then the best of all. In the order they were said. */
function choose(candidates: Candidate[]): Candidate[] {
  const byScore = [...candidates].sort((a, b) => b.score - a.score);
  const bestOfEach = new Map(byScore.toReversed().map((candidate) => [candidate.material, candidate]));
  const chosen = [...new Set([...bestOfEach.values(), ...byScore])].slice(
    0,
    Math.min(MAX_LINES, Math.ceil(candidates.length * QUOTED_SHARE)),
  );
  return chosen.sort((a, b) => a.passage.sentAt.localeCompare(b.passage.sentAt) || a.place - b.place);
}

/** The message of another source that says the most similar thing, if one does. */
function supportOf({ material, words }: Candidate, candidates: Candidate[]): Candidate[] {
  let best: Candidate | undefined;
  let most = Math.max(SUPPORTING_WORDS, words.size * SUPPORTING_SHARE) - 1;
  for (const other of candidates) {
    if (other.material === material) continue;
    const shared = sharedWords(words, other.words);
    if (shared > most) [best, most] = [other, shared];
  }
  return best ? [best] : [];
}

function quotation({ material, passage, kind }: Candidate, subject: Set<string>): string {
  const weight = (line: string) => sharedWords(subject, subjectWords(line)) + (kindOf(line) === kind ? 1 : 0);
  const quote = `“${quotableLine(passage.text, weight)}”`;
  return material.document ? quote : `${plainLine(passage.sender)}: ${quote}`;
}

function citationOf({ material, passage, place }: Candidate, index: number): Citation {
  const { name, channel, document, passages } = material;
  const cite = ({ text, sender, senderUid, sentAt, seq }: Passage): CitedMessage => ({
    sender,
    sender_uid: senderUid,
    content: text,
    sent_at: sentAt,
    ...(channel && { message_seq: seq }),
  });
  return {
    index,
    source: name,
    ...cite(passage),
    channel_id: channel?.id ?? '',
    ...(channel && { channel_type: channel.type }),
    ...(document && { document_id: document.id, document_version: document.version, document_chunk: passage.seq }),
    context_before: passages.slice(Math.max(0, place - NEIGHBOURS), place).map(cite),
    context_after: passages.slice(place + 1, place + 1 + NEIGHBOURS).map(cite),
  };
}
