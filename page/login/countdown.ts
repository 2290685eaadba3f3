const RESEND_SECONDS = 60;

/** The seconds until a mailed code may be asked for again. */
export class Countdown {
  seconds = 0;

  readonly #notify: () => void;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(notify: () => void) {
    this.#notify = notify;
  }

  /** Counts by the clock, not by ticks: the window's timers slow down while the user is away reading the mail. */
  start(): void {
    this.stop();
    const endsAt = Date.now() + RESEND_SECONDS * 1000;
    const tick = () => {
      this.seconds = Math.max(0, Math.round((endsAt - Date.now()) / 1000));
      if (this.seconds === 0) this.stop();
      this.#notify();
    };
    this.#timer = setInterval(tick, 1000);
    tick();
  }

  stop(): void {
    clearInterval(this.#timer);
    this.seconds = 0;
  }
}
