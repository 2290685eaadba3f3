import { type Document, documents } from '../domain/documents';
import { type DriveEntry, driveEntries } from '../domain/drive';
import { isoTime, nowInSeconds } from '../domain/time';
import type { Service } from '../service';
import { nextNumber } from '../store/table';
import { SAMPLE_DOCUMENTS, SAMPLE_SPACES } from './sampleIds';

const HOUR = 3600;
const FIELD_NOTES = 60;
const TRAIL_MAPS = 25;
const WEATHER = ['Dry and windy', 'Fog until noon', 'Light rain', 'Sun all day', 'First snow on the pass'];

const twoDigits = (number: number) => String(number).padStart(2, '0');

/** Acme's documents and drive, enough of each for more than one page. */
export function addLibrary(service: Service): void {
  const now = nowInSeconds();
  const hoursAgo = (hours: number) => ({ spaceId: SAMPLE_SPACES.acme, updatedAt: isoTime(now - hours * HOUR) });
  const team = ['ann', 'bo', 'chen', 'liming'];
  const sharedBy = (ownerUid: string) => ({ ownerUid, readers: team.filter((uid) => uid !== ownerUid) });
  const addDocument = (document: Document) => documents(service).set(document.id, document);
  function addEntry(entry: Omit<DriveEntry, 'id'>): void {
    const id = nextNumber(service, 'driveEntry');
    driveEntries(service).set(String(id), { id, ...entry });
  }

  for (let number = 1; number <= FIELD_NOTES; number++) {
    addDocument({
      id: `field-note-${twoDigits(number)}`,
      kind: 'doc',
      title: `Field note ${twoDigits(number)}`,
      text: `Day ${number} in the field\n${WEATHER[number % WEATHER.length]}. We walked ${8 + (number % 9)} km.`,
      ownerUid: 'ann',
      readers: [],
      ...hoursAgo(number * 24),
    });
  }
  const brief = { ...sharedBy('bo'), ...hoursAgo(6) };
  addDocument({
    id: SAMPLE_DOCUMENTS.routeCardBrief,
    kind: 'doc',
    title: 'Route card brief',
    text: 'What a route card has to say\nAscent first, then distance, then time.\nIt must be readable in full sun.',
    ...brief,
  });
  addDocument({
    id: SAMPLE_DOCUMENTS.routeBudget,
    kind: 'sheet',
    title: 'Route budget',
    text: 'Item\tPlanned\nSurvey of each route\t1200\nPhotos\t400',
    ownerUid: 'bo',
    readers: [],
    ...hoursAgo(9),
  });

  addEntry({ type: 'doc', name: 'Route card brief', path: [], documentId: SAMPLE_DOCUMENTS.routeCardBrief, ...brief });
  addEntry({ type: 'folder', name: 'Maps', path: [], ...sharedBy('ann'), ...hoursAgo(12) });
  for (let number = 1; number <= TRAIL_MAPS; number++) {
    addEntry({
      type: 'blob',
      name: `Trail map ${twoDigits(number)}.pdf`,
      path: ['Maps'],
      size: 180_000 + number * 23_456,
      text: `Sheet ${number} of ${TRAIL_MAPS}, at a scale of 1:25,000.`,
      ...sharedBy('ann'),
      ...hoursAgo(number * 12),
    });
  }
}
