/*
 * Follows one package from the opened upload to the parsed skill. openSkillUpload stores a record,
 * parseUpload later writes `parsed` or `fault` into that same object, and getParsedSkill hands out
 * the result. The bytes must lie under the record's key before parseUpload runs.
 */
import { objectKey, objects } from '../../domain/objects';
import { type Language, notFound, Refusal } from '../../domain/Refusal';
import { randomId } from '../../domain/secrets';
import type { Service } from '../../service';
import { table } from '../../store/table';
import { type ParsedSkill, parseSkillPackage, type StoredPackage } from './skillPackage';

/** A package on its way into the market. It stays, since a save that failed is sent again. */
export interface SkillUpload {
  id: string;
  uid: string;
  key: string;
  fileName: string;
  parsed?: ParsedSkill & { package: StoredPackage };
  fault?: { code: string; texts: Record<Language, string> };
}

const uploads = table<SkillUpload>('marketUploads');

export function openSkillUpload(service: Service, uid: string, fileName: string): SkillUpload {
  const id = randomId();
  const upload = { id, uid, key: objectKey('market', `${id}/package.zip`), fileName };
  uploads(service).set(id, upload);
  return upload;
}

export function getSkillUpload(service: Service, uid: string, id: string): SkillUpload {
  const upload = uploads(service).get(id);
  // An unknown id and somebody else's upload get the same answer, so a caller can't learn which
  // ids exist.
  if (upload?.uid !== uid) throw notFound('file');
  return upload;
}

export function parseUpload(service: Service, upload: SkillUpload): void {
  const object = objects(service).get(upload.key);
  if (!object) throw notFound('file');
  const { blobId, size, hash } = object;
  try {
    const parsed = parseSkillPackage(Buffer.from(service.store.blobs.read(blobId, 0, size)));
    upload.parsed = { ...parsed, package: { key: upload.key, fileName: upload.fileName, size, hash } };
  } catch (error) {
    // A Refusal is a finding about the package and is kept as the outcome; any other error goes on
    // to the caller and leaves the record as it was.
    if (!(error instanceof Refusal)) throw error;
    // Both languages are stored because the outcome is read in a later call, which brings its own
    // language.
    const textIn = (language: Language) => error.toBody(language).msg;
    upload.fault = { code: error.code, texts: { 'zh-CN': textIn('zh-CN'), 'en-US': textIn('en-US') } };
  }
}

export function getParsedSkill(service: Service, uid: string, id: string) {
  const { parsed } = getSkillUpload(service, uid, id);
  if (!parsed) throw notFound('file');
  return parsed;
}
