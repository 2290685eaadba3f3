/*
 * Lets a client upload packages and icons by way of a ticket: it states the size, gets a presigned
 * URL, and sends the bytes there in a request of its own. A package then needs two more calls, one
 * that parses it and one that reads the outcome from the upload's record. Icons end with the
 * ticket, and their keys are not recorded here.
 */
import { downloadUrl, objectKey } from '../../domain/objects';
import { presign } from '../../domain/presigning';
import { randomId } from '../../domain/secrets';
import { API_PREFIX, type Call, languageOf, type RouteSet } from '../../http/api';
import { tooLarge } from '../../http/requestBody';
import { viewerOf } from '../plugins';
import { invalidInput } from '../refusals';
import { getSkillUpload, openSkillUpload, parseUpload, type SkillUpload } from './skillUploads';

const MAX_PACKAGE_BYTES = 20 * 1024 * 1024;
const MAX_ICON_BYTES = 2 * 1024 * 1024;
const VALID_SECONDS = 3600;

export function uploadRoutes(market: RouteSet): void {
  const uploadIn = (call: Call) => getSkillUpload(call.service, viewerOf(call).uid, call.param('id'));

  market.post('skill_uploads', (call) => {
    const { service, uid } = viewerOf(call);
    // Checked before the record is opened, so an excessive size leaves nothing behind in the
    // table.
    const size = sizeIn(call, MAX_PACKAGE_BYTES);
    const { id, key } = openSkillUpload(service, uid, call.body.text('file_name', 255));
    return { data: { skill_upload_id: id, ...ticket(call, key, size, 'application/zip') } };
  });
  // Parsing runs to its end within this call, and the task id is simply the upload's id. A refused
  // package still gets a normal answer here; the client learns of the refusal from the task.
  market.post('skill_uploads/:id/parse', (call) => {
    const upload = uploadIn(call);
    parseUpload(call.service, upload);
    return { data: { skill_parse_task_id: upload.id } };
  });
  market.get('skill_parse_tasks/:id', (call) => ({ data: taskRecord(call, uploadIn(call)) }));

  market.post('skill_icon_uploads', (call) => {
    viewerOf(call);
    const key = objectKey('market', `${randomId()}.png`);
    return { data: { object_key: key, ...ticket(call, key, sizeIn(call, MAX_ICON_BYTES), 'image/png') } };
  });
  market.post('mcp_icon_uploads', (call) => {
    viewerOf(call);
    const type = call.body.text('content_type');
    // The pattern covers the whole value: "image/webp" passes, "image/png; q=1" does not, as
    // parameters are not allowed.
    if (!/^image\/[\w.+-]{1,60}$/.test(type)) throw invalidInput('请选择图片文件', 'This is no picture.');
    const key = objectKey('market', randomId());
    const upload = ticket(call, key, sizeIn(call, MAX_ICON_BYTES), type);
    return { data: { download_url: downloadUrl(call.origin, key), ...upload } };
  });
}

function sizeIn({ body }: Call, maxBytes: number): number {
  const size = body.count('file_size');
  // The limit itself still passes: a package of exactly 20,971,520 bytes is accepted.
  if (size > maxBytes) throw tooLarge(maxBytes);
  return size;
}

/**
 * The content type goes both into the presigned data and into the headers the client is told to
 * send, so the two must stay the same value.
 */
function ticket({ service, origin }: Call, key: string, size: number, contentType: string) {
  return {
    presigned_url: presign(service, origin, `${API_PREFIX}file/store/object`, { key, size, contentType }),
    method: 'PUT',
    headers: { 'content-type': contentType },
    expires_in: VALID_SECONDS,
  };
}

function taskRecord({ http }: Call, { id, parsed, fault }: SkillUpload) {
  const task = { skill_parse_task_id: id };
  if (fault) {
    const message = fault.texts[languageOf(http)];
    return { ...task, status: 'failed', error: { code: fault.code, message } };
  }
  // Holds until a parse call has left a result. A first parse that found no object also ends here,
  // since it threw before setting either field.
  if (!parsed) return { ...task, status: 'pending' };
  const { name, description, tags, version, skillMd, package: file } = parsed;
  const result = { name, description, tags, version, readme_content: skillMd };
  const facts = { file_name: file.fileName, file_size: file.size, file_sha256: file.hash };
  return { ...task, status: 'success', result: { ...result, ...facts } };
}
