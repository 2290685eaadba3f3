import { type Document, documents } from '../../domain/documents';
import { isoTime } from '../../domain/time';
import type { Service } from '../../service';
import { SAMPLE_DOCUMENTS, SAMPLE_SPACES } from '../sampleIds';

const DOCUMENTS: (Pick<Document, 'id' | 'kind' | 'ownerUid' | 'title'> & { lines: string[] })[] = [
  {
    id: SAMPLE_DOCUMENTS.doc,
    kind: 'doc',
    ownerUid: 'sam',
    title: 'Exhibition brief',
    lines: [
      'One Day on the Ridge',
      'Five large prints of the same view, from dawn to night.',
      'Visitors walk through the day from left to right, and the light dims with them.',
      'We open on Friday at 18:00.',
    ],
  },
  {
    id: SAMPLE_DOCUMENTS.board,
    kind: 'board',
    ownerUid: 'li1',
    title: 'Floor plan',
    lines: ['Entrance', 'Dawn to dusk', 'Dark room', 'Bar'],
  },
  {
    id: SAMPLE_DOCUMENTS.sheet,
    kind: 'sheet',
    ownerUid: 'tess',
    title: 'Budget',
    lines: ['Item\tPlanned\tSpent', 'Prints\t900\t840', 'Frames\t600\t655', 'Drinks\t300\t120'],
  },
  {
    id: SAMPLE_DOCUMENTS.html,
    kind: 'html',
    ownerUid: 'wang',
    title: 'Invitation page',
    lines: [
      'You are invited',
      'Friday, 18:00, at the Old Boathouse.',
      'Entry is free. Bring somebody who likes hills.',
    ],
  },
  {
    id: SAMPLE_DOCUMENTS.secret,
    kind: 'doc',
    ownerUid: 'tess',
    title: 'Surprise for Sam',
    lines: ['Not a word to Sam', 'The cake comes at eight, through the back door.'],
  },
];

export function addDocuments(service: Service, people: string[], time: number): void {
  for (const { lines, ...fields } of DOCUMENTS) {
    documents(service).set(fields.id, {
      ...fields,
      spaceId: SAMPLE_SPACES.showroom,
      readers: fields.id === SAMPLE_DOCUMENTS.secret ? [] : people.filter((uid) => uid !== fields.ownerUid),
      text: lines.join('\n'),
      updatedAt: isoTime(time),
    });
  }
}
