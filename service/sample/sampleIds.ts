// The fixed names of the sample data, on which people and tests rely. A user's uid is the user name.

export const SAMPLE_PASSWORD = 'sunny-day-1';

export const SAMPLE_SPACES = {
  acme: 'ac3e0000000000000000000000000001',
  blueLab: 'b10e0000000000000000000000000002',
  fullHouse: 'f0110000000000000000000000000003',
  showroom: '5a0e0000000000000000000000000004',
  workshop: '30b50000000000000000000000000019',
  harbor: '4a4b0000000000000000000000000007',
} as const;

export const SAMPLE_GROUPS = {
  design: 'design',
  launch: 'launch',
  everyone: 'everyone',
  reference: 'reference',
  showcase: 'showcase',
  crew: 'crew',
} as const;

/** The short ids of the two threads of "Launch", of the archived one of "全员" and of the one of "Showcase". */
export const SAMPLE_THREADS = {
  releaseNotes: 'release-notes',
  pressKit: 'press-kit',
  officeMove: 'office-move',
  packingList: 'packing-list',
} as const;

export const SAMPLE_BOT = 'helper';

/** Ivy's two bots, the group "Ops" and the short id of its thread. */
export const WORKSHOP = { pilot: 'pilot', dormant: 'dormant', ops: 'ops', deploys: 'deploys' } as const;

/** The app bots. Rota is Workshop's; the others are offered everywhere. */
export const SAMPLE_APPS = { weather: 'weather', translate: 'translate', rota: 'rota' } as const;

/** Ann's categories in Acme. */
export const SAMPLE_CATEGORIES = { product: 'product', people: 'people', later: 'later' } as const;

/** One document of each kind, which all of Showroom may read, and one that only Tess may; then Bo's three in Acme. */
export const SAMPLE_DOCUMENTS = {
  doc: 'brief',
  board: 'floor-plan',
  sheet: 'budget',
  html: 'invitation',
  secret: 'secret',
  routeCardBrief: 'route-card-brief',
  routeBudget: 'route-budget',
  onboardingGuide: 'onboarding-guide',
} as const;

/** The summaries that stand as cards in "全员". */
export const SAMPLE_SHARES = { route: 'share-route', interviews: 'share-interviews' } as const;
