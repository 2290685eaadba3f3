/*
 * Sends files over real HTTP to the sample service and reads them back. `credentials` and
 * `beginUpload` do the signed-in part and return addresses, or functions bound to one upload, so
 * that each test picks its own order of PUTs, resumption and completion. Contents are compared by
 * text or by hash.
 */
import { expect, it } from 'vitest';
import { PART_SIZE } from '../domain/multipartUploads';
import { sha256 } from '../domain/secrets';
import { PALETTE } from '../sample/attachments';
import { serveSampleData } from '../testing/sampleService';

const { service, as } = serveSampleData();

/**
 * Sends no token, because a presigned address carries its own grant.
 */
const put = (url: string, body: BodyInit) => fetch(url, { method: 'PUT', body });

async function credentials(path: string, fileSize: number) {
  const query = new URLSearchParams({ path, type: 'chat', contentType: 'text/html', fileSize: String(fileSize) });
  return (await as('ann')).get<{ uploadUrl: string; downloadUrl: string }>(`file/upload/credentials?${query}`);
}

it('stores exactly what a presigned address grants, once', async () => {
  const { uploadUrl, downloadUrl } = await credentials('/2/design/报告 100%.html', 10);
  // The key is part of the signed query, so putting another group into it breaks the signature,
  // although the body has the right length.
  expect((await put(uploadUrl.replace('design', 'launch'), '0123456789')).status).toBe(403);
  // The address was signed for 10 bytes; this body has 9 and the next one 12. Neither failed try
  // uses the address up, since the right body is still accepted after them.
  expect((await put(uploadUrl, 'too short')).status).toBe(400);
  expect((await put(uploadUrl, 'far too long')).status).toBe(413);
  expect((await put(uploadUrl, '0123456789')).headers.get('etag')).toBeTruthy();
  // This body has 10 bytes too, so only the object already stored can cause the 409.
  expect((await put(uploadUrl, 'swapped it')).status).toBe(409);
  await expect(credentials('/2/../../avatar/x', 1)).rejects.toMatchObject({ status: 400 });

  const download = await fetch(downloadUrl);
  expect(await download.text()).toBe('0123456789');
  // The file was uploaded as `text/html`; `sandbox` keeps a browser from running its scripts as
  // part of the service's origin.
  expect(download.headers.get('content-security-policy')).toBe('sandbox');

  const query = new URLSearchParams({ path: downloadUrl, filename: '报告.html' });
  const { url } = await (await as('bo')).get<{ url: string }>(`file/download/url?${query}`);
  expect((await fetch(url)).headers.get('content-disposition')).toBe(
    "attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A.html",
  );
});

// Both ends of a range are included. A missing start counts from the end, and an end past the last
// byte is cut back to it. The ten digits have offsets 0 to 9, so a range from 10 has nothing to
// give.
it.each([
  ['bytes=2-4', 206, '234'],
  ['bytes=7-', 206, '789'],
  ['bytes=-2', 206, '89'],
  ['bytes=8-99', 206, '89'],
  ['bytes=10-', 416, ''],
])('answers the range %s', async (range, status, body) => {
  const { uploadUrl, downloadUrl } = await credentials('/1/bo/digits', 10);
  await put(uploadUrl, '0123456789');
  const response = await fetch(downloadUrl, { headers: { range } });
  expect([response.status, await response.text()]).toEqual([status, body]);
});

/**
 * `hash` can be given apart from the bytes, which lets a test announce a file it doesn't send.
 */
async function beginUpload(bytes: Buffer<ArrayBuffer>, hash = sha256(bytes)) {
  const ann = await as('ann');
  const file = { type: 'chat', path: `/2/design/${hash}.mp4`, fileSize: bytes.length, hash };
  const init = (uploadId?: unknown) => ann.post('file/upload/multipart/init', { ...file, uploadId });
  const { objectKey, uploadId } = await init();
  async function putPart(partNumber: number) {
    const request = { objectKey, uploadId, parts: [{ partNumber }] };
    const { parts } = await ann.post<{ parts: [{ uploadUrl: string }] }>('file/upload/multipart/sign-parts', request);
    // Part numbers count from 1, so part 1 starts at offset 0. `subarray` stops at the end of the
    // buffer, which makes the last part as short as it has to be.
    const response = await put(
      parts[0].uploadUrl,
      bytes.subarray((partNumber - 1) * PART_SIZE, partNumber * PART_SIZE),
    );
    return { partNumber, etag: response.headers.get('etag') };
  }
  const complete = (...parts: unknown[]) =>
    ann.post<{ downloadUrl: string }>('file/upload/multipart/complete', { objectKey, uploadId, parts });
  return { uploadId, init, putPart, complete };
}

it('resumes a multipart upload, and knows the file afterwards', async () => {
  // One byte more than a part holds makes two parts, the second with a single byte.
  const bytes = Buffer.alloc(PART_SIZE + 1, 'video');
  const { uploadId, init, putPart, complete } = await beginUpload(bytes);
  // The second part goes first: parts may arrive in any order, and the resumed upload lists the
  // one it has.
  const second = await putPart(2);
  expect(await init(uploadId)).toMatchObject({ uploadId, partCount: 2, parts: [second] });
  await expect(init('forgotten')).rejects.toThrow('重新 init');
  // Part 1 is still missing. The refusal leaves the upload open, so the same `complete` succeeds
  // below.
  await expect(complete(second)).rejects.toMatchObject({ status: 400 });

  const { downloadUrl } = await complete(await putPart(1), second);
  expect(sha256(await (await fetch(downloadUrl)).bytes())).toBe(sha256(bytes));
  // Without an upload id, the finished file is found by its key and hash, and nothing needs to be
  // sent again.
  expect(await init()).toMatchObject({ existed: true, downloadUrl });
});

it("does not let an upload take another file's hash", async () => {
  const { init, putPart, complete } = await beginUpload(Buffer.from('forged'), sha256('genuine'));
  await expect(complete(await putPart(1))).rejects.toThrow('hash');
  // After the failed completion the announced hash is still unknown, so the forged bytes were not
  // kept under it.
  expect(await init()).toMatchObject({ existed: false });
});

it('takes only real pictures as avatars and stickers, and only for oneself', async () => {
  const ann = await as('ann');
  const png = Buffer.from(PALETTE.bytes());
  function upload(url: string, content: BlobPart) {
    const body = new FormData();
    // Each upload claims to be a PNG in both type and name, so the SVG below can only be refused
    // for its content.
    body.set('file', new Blob([content], { type: 'image/png' }), 'picture.png');
    return fetch(url, { method: 'POST', body, headers: { token: ann.session.token } });
  }
  const avatarUrl = `${service().apiUrl}users/ann/avatar`;

  expect((await upload(avatarUrl, '<svg onload="alert(1)"/>')).status).toBe(400);
  // The picture is a real one here, so the 403 is about whose avatar it would replace.
  expect((await upload(`${service().apiUrl}users/bo/avatar`, png)).status).toBe(403);
  await upload(avatarUrl, png);
  expect(sha256(await (await fetch(avatarUrl)).bytes())).toBe(sha256(png));

  const { url } = await ann.get<{ url: string }>('file/upload?type=sticker&filename=a.png');
  const { path, ext } = await (await upload(url, png)).json();
  expect(ext).toBe('.png');
  // Without `preview/` the path is the object's own address, which is fetched here without a
  // token.
  expect((await fetch(`${service().origin}/${path.replace('preview/', '')}`)).status).toBe(200);
});
