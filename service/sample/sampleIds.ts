// The fixed names of the sample data, on which people and tests rely. A user's uid is the user name.

export const SAMPLE_PASSWORD = 'sunny-day-1';

export const SAMPLE_SPACES = {
  acme: 'ac3e0000000000000000000000000001',
  blueLab: 'b10e0000000000000000000000000002',
  fullHouse: 'f0110000000000000000000000000003',
  showroom: '5a0e0000000000000000000000000004',
} as const;

export const SAMPLE_GROUPS = {
  design: 'design',
  launch: 'launch',
  everyone: 'everyone',
  showcase: 'showcase',
} as const;

/** The short ids of the two threads of "Launch" and of the one of "Showcase". */
export const SAMPLE_THREADS = {
  releaseNotes: 'release-notes',
  pressKit: 'press-kit',
  packingList: 'packing-list',
} as const;

export const SAMPLE_BOT = 'helper';

/** Ann's categories in Acme. */
export const SAMPLE_CATEGORIES = { product: 'product', people: 'people', later: 'later' } as const;

/** One document of each kind, which all of Showroom may read, and one that only Tess may. */
export const SAMPLE_DOCUMENTS = {
  doc: 'brief',
  board: 'floor-plan',
  sheet: 'budget',
  html: 'invitation',
  secret: 'secret',
} as const;
