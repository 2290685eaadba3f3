/*
 * Moves files into and out of the object store. For chat files a signed-in call checks the details
 * and returns a presigned address, and the bytes then go by PUT to an open route that relies on
 * the signed query instead of a session. A multipart upload runs from init through sign-parts and
 * one PUT for each part to complete; its state is kept by the domain and found again by id, uid
 * and key. Stickers are posted directly, and downloads find their object by key.
 */
import {
  completeUpload,
  getUpload,
  openUpload,
  PART_SIZE,
  partCountOf,
  sizeOfPart,
  storePart,
} from '../domain/multipartUploads';
import { downloadUrl, keyOfAddress, objectKey, objects, previewPath, putObject } from '../domain/objects';
import { checkPresigned, presign } from '../domain/presigning';
import { invalid, notFound } from '../domain/Refusal';
import { API_PREFIX, type Api, type Call, type OpenCall } from '../http/api';
import type { Fields } from '../http/Fields';
import { objectResponse } from '../http/objectResponse';
import { readBytes, tooLarge } from '../http/requestBody';
import { storeUploadedImage } from '../http/uploadedImage';

/**
 * Checked against the announced size in `fileIn`, so it holds for direct and multipart uploads
 * alike, before a byte is sent.
 */
const MAX_FILE_BYTES = 1024 * 1024 * 1024;
const MAX_STICKER_BYTES = 1024 * 1024;

export function fileRoutes(api: Api): void {
  directUploadRoutes(api);
  multipartUploadRoutes(api);
  stickerUploadRoutes(api);
  downloadRoutes(api);
}

function directUploadRoutes(api: Api): void {
  api.get('file/upload/credentials', ({ service, origin, query }) => {
    const { key, size, contentType } = fileIn(query);
    // Key, size and content type are all signed here, so the PUT below can take them from its
    // query without the checks of `fileIn`.
    const uploadUrl = presign(service, origin, `${API_PREFIX}file/store/object`, { key, size, contentType });
    return { uploadUrl, downloadUrl: downloadUrl(origin, key), contentType };
  });

  api.open.put('file/store/object', async (call) => {
    const { service, query, http } = call;
    // The arguments are evaluated before `putObject` runs, so a bad signature or a wrong size
    // stores nothing.
    const { hash } = putObject(service, query.text('key'), await presignedBytes(call), query.text('contentType'));
    return http.body(null, 200, { etag: `"${hash}"` });
  });
}

function multipartUploadRoutes(api: Api): void {
  // Sign-parts and complete find their upload by the id together with the caller's uid and the
  // key, the same three values that the grant of a part carries.
  const uploadIn = ({ service, uid, body }: Call) =>
    getUpload(service, body.text('uploadId'), { uid, key: body.text('objectKey') });

  api.post('file/upload/multipart/init', ({ service, uid, origin, body }) => {
    const file = { ...fileIn(body), uid, hash: body.text('hash') };
    const address = { objectKey: file.key, downloadUrl: downloadUrl(origin, file.key) };
    // Key and hash must both match. The same content under another key is uploaded again.
    if (objects(service).get(file.key)?.hash === file.hash) return { ...address, existed: true };

    const upload = openUpload(service, file, body.optionalText('uploadId') ?? '');
    // Lists the parts that are already stored, so a resuming client sends only the missing ones
    // and still has the etags of the others for complete.
    const parts = upload.parts.map(({ partNumber, etag }) => ({ partNumber, etag }));
    return {
      ...address,
      existed: false,
      uploadId: upload.id,
      partSize: PART_SIZE,
      partCount: partCountOf(upload),
      parts,
    };
  });

  api.post('file/upload/multipart/sign-parts', (call) => {
    const upload = uploadIn(call);
    const parts = call.body.items('parts').map((part) => {
      const partNumber = part.count('partNumber');
      // The exact size of the part is signed, and `presignedBytes` holds the PUT to it. For a file
      // of `PART_SIZE + 1` bytes, part 2 is signed for 1 byte.
      const grant = { uploadId: upload.id, uid: upload.uid, key: upload.key, size: sizeOfPart(upload, partNumber) };
      return {
        partNumber,
        uploadUrl: presign(call.service, call.origin, `${API_PREFIX}file/store/part/${partNumber}`, grant),
      };
    });
    return { parts };
  });

  api.open.put('file/store/part/:number', async (call) => {
    const { service, query, http } = call;
    // Must come before the lookup: there is no session here, so the uid and the key below count
    // only once the signature over the query has been checked.
    const bytes = await presignedBytes(call);
    const upload = getUpload(service, query.text('uploadId'), { uid: query.text('uid'), key: query.text('key') });
    return http.body(null, 200, { etag: storePart(service, upload, Number(call.param('number')), bytes) });
  });

  api.post('file/upload/multipart/complete', (call) => {
    const upload = uploadIn(call);
    const parts = call.body
      .items('parts')
      .map((part) => ({ partNumber: part.count('partNumber'), etag: part.text('etag') }));
    // Throws if a part is missing or the joined bytes don't have the announced hash, so the
    // address below is told only for a finished file.
    completeUpload(call.service, upload, parts);
    return { downloadUrl: downloadUrl(call.origin, upload.key) };
  });
}

function stickerUploadRoutes(api: Api): void {
  // Only tells where to post. The address isn't signed, because the POST is itself a signed-in
  // call.
  api.get('file/upload', ({ origin, query }) => {
    if (query.text('type') !== 'sticker') throw invalid('type');
    return { url: `${origin}${API_PREFIX}file/upload?type=sticker` };
  });

  api.post('file/upload', async (call) => {
    const { key, extension } = await storeUploadedImage(call, 'sticker', MAX_STICKER_BYTES);
    return { path: previewPath(key), ext: extension };
  });
}

function downloadRoutes(api: Api): void {
  api.get('file/download/url', ({ service, origin, query }) => {
    const key = keyOfAddress(query.text('path'));
    // An address without a key and a key without an object get the same answer.
    if (!key || !objects(service).has(key)) throw notFound('file');
    // Anything but `inline` counts as `attachment`, so only these two words are signed and reach
    // the header.
    const disposition = query.optionalText('disposition') === 'inline' ? 'inline' : 'attachment';
    // `||` also replaces an empty name, which `??` would keep.
    const filename = query.optionalText('filename') || 'file';
    return { url: presign(service, origin, downloadUrl(origin, key), { disposition, filename }) };
  });

  // Image and video elements send no token, so an object is open to whoever knows its key, which can't be guessed.
  api.site.get('file/:key{.+}', (call) => {
    const { service, query, http } = call;
    // An object doesn't change under its key, since a second PUT is refused, so a browser may keep
    // it for 365 days.
    const headers: Record<string, string> = { 'cache-control': 'private, max-age=31536000, immutable' };
    // A plain address needs no signature. One that names a disposition does, because its query
    // decides a response header.
    if (query.has('disposition')) {
      checkPresigned(service, http.req.url);
      // `encodeURIComponent` leaves `'`, `(`, `)` and `*` as they are, but the `filename*` form
      // doesn't allow them bare; `(` becomes `%28`.
      const filename = encodeURIComponent(query.text('filename')).replace(
        /['()*]/g,
        (sign) => `%${sign.charCodeAt(0).toString(16)}`,
      );
      headers['content-disposition'] = `${query.text('disposition')}; filename*=UTF-8''${filename}`;
    }
    return objectResponse(call, call.param('key'), headers);
  });
}

/**
 * Reads the query of the direct route and the body of the multipart one, so both accept the same
 * files.
 */
function fileIn(fields: Fields) {
  const size = fields.count('fileSize');
  const contentType = fields.optionalText('contentType') || 'application/octet-stream';
  if (size > MAX_FILE_BYTES) throw tooLarge(MAX_FILE_BYTES);
  if (fields.text('type') !== 'chat') throw invalid('type');
  // Allows 1 to 200 printable ASCII characters, from space to `~`, which shuts out line breaks.
  if (!/^[ -~]{1,200}$/.test(contentType)) throw invalid('contentType');
  return { key: objectKey('chat', fields.text('path')), size, contentType };
}

/** The body of a PUT to a presigned address, which must have exactly the size that was signed. */
async function presignedBytes({ service, query, http }: OpenCall): Promise<Uint8Array> {
  checkPresigned(service, http.req.url);
  // The signed size is also the reading limit: a longer body fails here with 413, a shorter one at
  // the next line with 400.
  const bytes = await readBytes(http, query.count('size'));
  if (bytes.length !== query.count('size')) throw invalid('size');
  return bytes;
}
