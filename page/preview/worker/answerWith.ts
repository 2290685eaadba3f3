export type Reply<Answer> = 'ready' | { answer: Answer } | { failure: string; isTooLarge: boolean };

/** The worker's side of `askWorker`. A `RangeError` says that there is more than can be held. */
export function answerWith<Question, Answer>(work: (question: Question) => Answer): void {
  const reply = (message: Reply<Answer>) => self.postMessage(message);
  self.onmessage = ({ data }: MessageEvent<Question>) => {
    try {
      reply({ answer: work(data) });
    } catch (error) {
      // A `TypeError` is how a reader stumbles over a damaged file, in words that aren't meant for the user.
      const isTelling = error instanceof Error && !(error instanceof TypeError);
      reply({ failure: isTelling ? error.message : '', isTooLarge: error instanceof RangeError });
    }
  };
  reply('ready');
}
