// The maker's HTTP API, as the app calls it.
import type { Context } from '../context.ts';
import { serverTime } from '../firestore/documents.ts';
import { FunctionError } from '../functions.ts';
import { type Endpoints, type Handler, HttpError, readJson, sendJson, textOf } from '../http.ts';
import { createFiles } from './files.ts';
import { passwordResetEndpoints } from './passwordReset.ts';
import { downloadSocialPhoto } from './socialPhoto.ts';
import { textEndpoints } from './texts.ts';

/** Error reports and statistics: kept for people and tests to read. */
const reportPaths = ['/api/multi/send-action', '/api/multi/activation-static'];

const deviceFacts = ['deviceType', 'deviceBrand', 'deviceModel', 'deviceOsVersion'];

/** A device tells what it is before anybody has signed in on it, so this must never touch a linked one. */
function registerDevice({ documents }: Context, fields: Record<string, unknown>): void {
  const { deviceId } = fields;
  if (typeof deviceId !== 'string' || !/^[^/]{1,128}$/.test(deviceId)) throw new HttpError(400, 'No valid device id.');
  const path = `devices/${deviceId}`;
  const stored = documents.get(path) as { linkedSeniorProfileIds?: string[]; [fact: string]: unknown } | undefined;
  if (stored?.linkedSeniorProfileIds?.length) return;
  const facts = deviceFacts
    .filter((name) => typeof fields[name] === 'string' && !stored?.[name])
    .map((name) => [name, String(fields[name]).slice(0, 200)]);
  if (stored && !facts.length) return;
  const begin = stored ? {} : { linkedSeniorProfileIds: [], linkedSeniors: {}, createdAt: serverTime };
  const data = { deviceId, ...Object.fromEntries(facts), ...begin, updatedAt: serverTime };
  documents.commit([{ set: path, data, merge: true }]);
}

function accountEndpoints({ accounts, documents, verifyToken }: Context): Endpoints {
  return {
    // The identity stays: whoever signs in again gets the profile back, but no device that was signed in before.
    'POST /api/tovira/deactivate-account'({ idToken }) {
      const user = verifyToken(textOf(idToken));
      if (!user) throw new HttpError(401, 'Sign in again to close your account.');
      const profile = `profiles/${user.uid}`;
      if (documents.get(profile)) documents.commit([{ update: profile, data: { isDeleted: true, status: 'D' } }]);
      accounts.endSignIns(user.uid);
    }
  };
}

export function createApi(context: Context, careEndpoints: Endpoints): Handler {
  const { accounts, functions, reports } = context;
  const files = createFiles(context);
  functions.register('downloadSocialPhoto', downloadSocialPhoto(files.store));
  functions.register('generateCustomToken', (_data, { uid, provider }) => {
    if (provider === 'anonymous') throw new FunctionError('PERMISSION_DENIED', 'Only a member can pass a sign-in on.');
    return { token: accounts.customToken(uid) };
  });

  const endpoints: Endpoints = {
    ...textEndpoints(),
    ...passwordResetEndpoints(context),
    ...accountEndpoints(context),
    'POST /registerdevice': (fields) => registerDevice(context, fields),
    ...careEndpoints,
    ...Object.fromEntries(reportPaths.map((path) => [`POST ${path}`, (body) => reports.add(path, body)])),
    // The newest version outside the store is the one that everybody has.
    'GET /api/multi/get-sideloaded-app-version': () => ({
      version: '26.04.14',
      buildNumber: 2604141,
      downloadUrlPrefix: '/downloads/tovira',
      reviewTriggerSuccessCount: 5
    })
  };

  return {
    async handle(request, response, url) {
      if (await files.handle(request, response, url)) return true;
      if (url.pathname === '/ip') return sendJson(response, 200, { ip: '127.0.0.1' });
      const endpoint = endpoints[`${request.method} ${url.pathname}`];
      if (!endpoint) return false;
      const fields = request.method === 'GET' ? Object.fromEntries(url.searchParams) : await readJson(request);
      return sendJson(response, 200, { data: (await endpoint(fields)) ?? null });
    }
  };
}
