// Compresses the video named by its argument twice at once, and exits as soon as both encoders are at work.
import { runVideoJob } from '../videoJob';

const working = new Set<string>();
for (const jobId of ['first', 'second']) {
  void runVideoJob({ jobId, inputPath: process.argv[2] }, ({ stage }) => {
    if (working.add(jobId).size < 2) return;
    console.log(`exit during ${stage}`);
    process.exit();
  });
}
