// @vitest-environment node
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startBackend } from '../main.ts';

let backend: Awaited<ReturnType<typeof startBackend>>;
let url: string;
beforeAll(async () => {
  backend = await startBackend({ port: 0, folder: null, hasDemoPeople: false });
  url = `http://127.0.0.1:${backend.port}`;
});
afterAll(() => backend.close());

type Reply = { status: number; data: any; errorDescription?: string }; // eslint-disable-line @typescript-eslint/no-explicit-any

async function call(method: string, path: string, body?: unknown, token?: string): Promise<Reply> {
  const headers: Record<string, string> = token ? { authorization: `Bearer ${token}` } : {};
  const content = body instanceof FormData ? body : body ? JSON.stringify(body) : undefined;
  const response = await fetch(url + path, { method, headers, body: content });
  const reply = response.headers.get('content-type')?.includes('json') ? await response.json() : {};
  return { ...reply, status: response.status };
}

async function signIn(email: string, password: string, isNew = false) {
  const path = `/identitytoolkit.googleapis.com/v1/accounts:${isNew ? 'signUp' : 'signInWithPassword'}?key=local`;
  const response = await fetch(url + path, { method: 'POST', body: JSON.stringify({ email, password }) });
  const { localId: uid, idToken: token } = await response.json();
  return { status: response.status, uid, token };
}

const png = Buffer.from('89504e470d0a1a0a0000', 'hex');
function form(uid: string, content: Uint8Array<ArrayBuffer> = png) {
  const data = new FormData();
  data.set('file', new File([content], '../../me.png', { type: 'image/png' }));
  data.set('fileTypeCode', 'photo');
  data.set('uid', uid);
  return data;
}

test('texts come in every language, and only those that changed since the last time', async () => {
  const german = await call('GET', '/api/multi/get-strings?lag=DE&keymask=TOVIRA.&lastTimestamp=0');
  expect(german.data.find((text: { fullKey: string }) => text.fullKey === 'SHARED.COMMON.BUTTON.close')).toMatchObject({
    lag: 'DE',
    body: '[DE] Close'
  });
  expect((await call('GET', '/api/multi/get-strings?lag=US&lastTimestamp=20991231000000000')).data).toEqual([]);
});

test('a PIN opens the way to a new password once, and not for long', async () => {
  const email = 'forgetful@example.com';
  await signIn(email, 'old-password', true);
  const requestPin = async () => {
    expect((await call('POST', '/api/tovira/request-password-otp', { email: ` ${email} ` })).status).toBe(200);
    const response = await fetch(`${url}/__local/outbox`);
    return (await response.json())[0].code as string;
  };
  const verify = (pin: string) => call('POST', '/api/tovira/verify-password-otp', { email, pin });

  const lost = await requestPin();
  for (let tries = 0; tries < 5; tries++) expect((await verify('wrong!')).errorDescription).toBeTruthy();
  expect((await verify(lost)).status).toBe(400);

  const late = await requestPin();
  await call('POST', '/__local/clock', { advanceMinutes: 11 });
  expect((await verify(late)).status).toBe(400);

  const pin = await requestPin();
  const { resetToken: token } = (await verify(pin)).data;
  expect((await verify(pin)).status).toBe(400);
  const submit = () => call('POST', '/api/tovira/submit-new-password', { token, newPassword: 'new-password' });
  expect((await submit()).status).toBe(200);
  expect((await submit()).status).toBe(400);
  const google = await fetch(`${url}/__local/google-accounts`, { method: 'POST', body: JSON.stringify({ email }) });
  const postBody = `providerId=google.com&id_token=${(await google.json()).idToken}`;
  await call('POST', '/identitytoolkit.googleapis.com/v1/accounts:signInWithIdp?key=local', { postBody });
  expect((await signIn(email, 'new-password')).status).toBe(200);
  expect((await signIn(email, 'old-password')).status).toBe(400);
});

test('only pictures are stored, and only their owner deletes them', async () => {
  const owner = await signIn('owner@example.com', 'password', true);
  const stranger = await signIn('stranger@example.com', 'password', true);
  const upload = '/api/tovira/upload-file';
  expect((await call('POST', upload, form(owner.uid))).status).toBe(401);
  expect((await call('POST', upload, form(owner.uid), stranger.token)).status).toBe(403);
  expect((await call('POST', upload, form(owner.uid, Buffer.from('<svg>')), owner.token)).status).toBe(415);

  const { media } = (await call('POST', upload, form(owner.uid), owner.token)).data;
  expect(media).toMatchObject({ fileTypeCode: 'photo', fileExtension: 'png', fileSizeInBytes: png.length });
  const picture = await fetch(url + media.downloadUrl);
  expect(Buffer.from(await picture.arrayBuffer())).toEqual(png);

  const path = `/api/tovira/files/${media.id}`;
  expect((await call('DELETE', path, undefined, stranger.token)).status).toBe(403);
  expect((await call('DELETE', path, undefined, owner.token)).status).toBe(200);
  expect((await call('GET', path)).status).toBe(404);
});

test('a picture in a record is deleted by those who may change the record, whoever uploaded it', async () => {
  const join = (name: string) => signIn(`${name}@example.com`, 'password', true);
  const [senior, manager, monitor] = await Promise.all([join('senior'), join('manager'), join('monitor')]);
  type Member = typeof senior;
  const put = (path: string, fields: object) => call('PUT', `/__local/documents/${path}`, fields);
  const link = ({ uid }: Member, fields: object) =>
    put(`profileLinks/${senior.uid}_${uid}`, { seniorProfileId: senior.uid, caregiverProfileId: uid, ...fields });
  const upload = async ({ uid, token }: Member) =>
    (await call('POST', '/api/tovira/upload-file', form(uid), token)).data.media;
  const remove = async ({ id }: { id: string }, { token }: Member) =>
    (await call('DELETE', `/api/tovira/files/${id}`, undefined, token)).status;

  const [portrait, card, snapshot] = await Promise.all([upload(manager), upload(manager), upload(senior)]);
  await link(manager, { accessLevelCode: 'full-account-manager' });
  await put(`profiles/${senior.uid}`, { photoMedia: portrait, insuranceCardPhotos: [card] });
  await link(monitor, { accessLevelCode: 'family-monitor', seniorPhotos: [snapshot, portrait] });
  expect(await remove(portrait, monitor)).toBe(403);
  expect(await remove(snapshot, monitor)).toBe(200);

  await put(`profiles/${senior.uid}`, { photoMedia: null, insuranceCardPhotos: [card] });
  expect(await remove(portrait, senior)).toBe(200);
  const own = await upload(manager);
  await link(manager, { accessLevelCode: 'full-account-manager', photos: [own], isDeleted: true });
  expect([await remove(card, manager), await remove(own, manager)]).toEqual([403, 403]);
});

test('a social photo comes from the known hosts only', async () => {
  const { token } = await signIn('social@example.com', 'password', true);
  const download = async (oauthPhotoUrl: string) => {
    const path = '/demo-tovira/europe-west1/downloadSocialPhoto';
    return (await call('POST', path, { data: { oauthPhotoUrl } }, token)).status;
  };
  expect(await download('https://lh3.googleusercontent.com/a/photo=s96-c')).toBe(200);
  for (const address of [
    'http://lh3.googleusercontent.com/a',
    'https://googleusercontent.com.example.com/a',
    'https://169.254.169.254/latest/meta-data',
    'file:///etc/passwd'
  ]) {
    expect(await download(address)).toBe(400);
  }
});

test('a closed account keeps its identity', async () => {
  const { uid, token } = await signIn('leaving@example.com', 'password', true);
  await call('PUT', `/__local/documents/profiles/${uid}`, { id: uid, isDeleted: false, isSenior: true });
  expect((await call('POST', '/api/tovira/deactivate-account', { idToken: 'forged' })).status).toBe(401);
  expect((await call('POST', '/api/tovira/deactivate-account', { idToken: token })).status).toBe(200);
  const profile = await fetch(`${url}/__local/documents/profiles/${uid}`);
  expect(await profile.json()).toMatchObject({ isDeleted: true, isSenior: true });
  expect((await signIn('leaving@example.com', 'password')).status).toBe(200);
});

test('a device tells what it is, but changes nothing once it is linked', async () => {
  const tell = (deviceModel: string) =>
    call('POST', '/registerdevice', { deviceId: 'd1', deviceType: 'tv', deviceModel });
  const record = async () => (await call('GET', '/__local/documents/devices/d1')) as unknown as Record<string, unknown>;
  expect((await tell('Living room')).status).toBe(200);
  expect(await record()).toMatchObject({ deviceId: 'd1', deviceType: 'tv', deviceModel: 'Living room' });
  await call('PUT', '/__local/documents/devices/d1', { deviceId: 'd1', linkedSeniorProfileIds: ['s1'] });
  await tell('Somebody else');
  expect(await record()).not.toHaveProperty('deviceModel');
  expect((await call('POST', '/registerdevice', { deviceId: '../profiles/s1' })).status).toBe(400);
});
