/*
 * Registers two routes on the same control path that act on the service's recogniser: posting
 * queues phrases, changes configuration or stores a document, and getting returns the feedback and
 * transcription it holds.
 */
import { recogniserOf, voiceDocuments } from '../domain/voice';
import type { Api } from '../http/api';
import { rowKey } from '../store/table';

/** Puts words into the recogniser's mouth, and tells what it has been sent. */
export function voiceControlRoutes(api: Api): void {
  api.site.post('__control/voice', ({ service, body }) => {
    const recogniser = recogniserOf(service);
    if (body.has('say')) recogniser.phrases.push(...body.texts('say'));
    // Merges into the existing keys, while `local_config` below replaces the whole object.
    if (body.has('config')) Object.assign(recogniser.config, body.record('config'));
    if (body.has('local_config')) recogniser.localConfig = body.record('local_config');
    if (!body.has('document')) return;
    for (const language of ['zh-CN', 'en-US'])
      voiceDocuments(service).set(rowKey('asr_service_doc', language), body.text('document'));
  });

  api.site.get('__control/voice', ({ service }) => {
    const { feedback, transcription } = recogniserOf(service);
    return { feedback, transcription };
  });
}
