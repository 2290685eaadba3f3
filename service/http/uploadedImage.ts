import { objectKey, putObject } from '../domain/objects';
import { invalid, Refusal } from '../domain/Refusal';
import { randomId } from '../domain/secrets';
import type { OpenCall } from './api';
import { readForm, tooLarge } from './requestBody';

const FORM_OVERHEAD_BYTES = 16 * 1024;

/** Known by their first bytes, as hexadecimal digits: the name and type that a form states prove nothing. */
const FORMATS = [
  { extension: '.png', type: 'image/png', start: /^89504e47/ },
  { extension: '.jpg', type: 'image/jpeg', start: /^ffd8ff/ },
  { extension: '.gif', type: 'image/gif', start: /^47494638/ },
  { extension: '.webp', type: 'image/webp', start: /^52494646.{8}57454250/ },
];

/** Puts the picture in the form field "file" into the object store. */
export async function storeUploadedImage({ service, http }: OpenCall, kind: string, maxBytes: number) {
  const file = (await readForm(http, maxBytes + FORM_OVERHEAD_BYTES)).get('file');
  if (!file || typeof file === 'string') throw invalid('file');
  if (file.size > maxBytes) throw tooLarge(maxBytes);

  const bytes = Buffer.from(await file.arrayBuffer());
  const format = FORMATS.find(({ start }) => start.test(bytes.toString('hex', 0, 12)));
  if (!format)
    throw new Refusal(400, 'err.server.file.bad_image', '不支持的图片格式', 'This picture format is not supported.');
  const key = objectKey(kind, randomId() + format.extension);
  putObject(service, key, bytes, format.type);
  return { key, extension: format.extension };
}
