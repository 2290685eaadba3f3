import { type Cancel, type Clock, systemClock } from '@/imClient/clock';

/** Lets every wait pass at once and notes how long it would have been. */
export class HurriedClock implements Clock {
  readonly waits: number[] = [];
  time = 0;

  now(): number {
    return this.time;
  }

  after(ms: number, run: () => void): Cancel {
    this.waits.push(ms);
    this.time += ms;
    return systemClock.after(0, run);
  }
}
