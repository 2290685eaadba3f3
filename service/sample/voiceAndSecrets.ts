/*
 * Seeds the terms of voice input in two languages and two stored secrets that belong to ann. The
 * terms are kept as HTML, one row for each language. The secrets are created first and then given
 * a past by changing the returned objects.
 */
import { randomId } from '../domain/secrets';
import { createSecret } from '../domain/storedSecrets';
import { isoTime, nowInSeconds } from '../domain/time';
import { voiceDocuments } from '../domain/voice';
import type { Service } from '../service';
import { rowKey } from '../store/table';

const HOUR = 3600;

const TERMS = {
  'en-US': `<h2>Terms of voice input</h2>
<p>Voice input turns what you say into text. The microphone is open only while you are recording.</p>
<h3>What is sent</h3>
<ul>
<li>The recording, and the text that you ask to have edited.</li>
<li>The last ten messages of the open chat and the names of its members.</li>
<li>If you agree below: what was recognised, and the message that you then sent.</li>
</ul>
<h3>Your choice</h3>
<p>You can turn voice input off at any time. The <a href="/product-docs">product manual</a> says more.</p>`,
  'zh-CN': `<h2>语音输入服务说明</h2>
<p>语音输入会把你说的话转成文字。麦克风只在录音时开启。</p>
<h3>会发送哪些内容</h3>
<ul>
<li>录音，以及你要求修改的文字。</li>
<li>当前会话最近的十条消息和成员的名字。</li>
<li>如果你在下方同意：识别结果，以及你随后发出的消息。</li>
</ul>
<h3>你的选择</h3>
<p>你可以随时关闭语音输入。详见<a href="/product-docs">产品手册</a>。</p>`,
};

export function addVoiceAndSecrets(service: Service): void {
  // The language is part of the row's key, so another entry in TERMS is all that a further
  // language needs here.
  for (const [language, html] of Object.entries(TERMS))
    voiceDocuments(service).set(rowKey('asr_service_doc', language), html);

  const hoursAgo = (hours: number) => isoTime(nowInSeconds() - hours * HOUR);
  // A random value with a fixed ending, so its last four characters are the same on every run.
  const model = createSecret(service, 'ann', { name: 'Team model key', kind: 'llm', value: `${randomId()}7f3a` });
  const maps = createSecret(service, 'ann', { name: 'Maps', kind: 'external', value: `${randomId()}c91e` });
  // Overwrites the creation time. Only the first secret gets a time of last use here.
  Object.assign(model, { createdAt: hoursAgo(12 * 24), lastUsedAt: hoursAgo(3) });
  Object.assign(maps, { createdAt: hoursAgo(2 * 24) });
}
