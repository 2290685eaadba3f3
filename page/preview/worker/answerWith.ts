export type Reply<Answer> = { answer: Answer } | { failure: string };

/** The worker's side of `askWorker`. */
export function answerWith<Question, Answer>(work: (question: Question) => Answer): void {
  const reply = (message: Reply<Answer>) => self.postMessage(message);
  self.onmessage = ({ data }: MessageEvent<Question>) => {
    try {
      reply({ answer: work(data) });
    } catch (error) {
      reply({ failure: error instanceof Error ? error.message : '' });
    }
  };
}
