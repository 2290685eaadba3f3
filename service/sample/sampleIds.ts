// The fixed names of the sample data, on which people and tests rely. A user's uid is the user name.

export const SAMPLE_PASSWORD = 'sunny-day-1';

export const SAMPLE_SPACES = {
  acme: 'ac3e0000000000000000000000000001',
  blueLab: 'b10e0000000000000000000000000002',
  fullHouse: 'f0110000000000000000000000000003',
} as const;

export const SAMPLE_GROUPS = { design: 'design', launch: 'launch', everyone: 'everyone' } as const;

/** The short ids of the two threads of "Launch". */
export const SAMPLE_THREADS = { releaseNotes: 'release-notes', pressKit: 'press-kit' } as const;

export const SAMPLE_BOT = 'helper';
