// What an empty folder begins with: a family and the month behind it, so that the first look is alive.
//
//   POST /__local/demo      brings them into a backend that was started without, and answers their accounts
//   POST /__local/demo/tv   links the TV that waits with its code to Margaret
import { randomInt } from 'node:crypto';
import { isPassword } from '../auth/passwords.ts';
import type { Device } from '../care/people.ts';
import type { Context } from '../context.ts';
import { type Handler, HttpError, sendJson } from '../http.ts';
import { type DemoName, people } from './family.ts';
import { type Cast, liveMonth } from './month.ts';
import { seniorEntry } from './records.ts';

export type DemoAccount = { role: string; email: string; password: string };

const names = Object.keys(people) as DemoName[];
const emailOf = (name: DemoName) => `${name}@example.com`;

/** Twelve letters and digits that nobody mixes up, about 59 bits. */
function newPassword(): string {
  const signs = 'abcdefghjkmnpqrstuvwxyz23456789';
  const group = () => Array.from({ length: 4 }, () => signs[randomInt(signs.length)]).join('');
  return [group(), group(), group()].join('-');
}

export function createDemo(context: Context): Handler & { seed(): Promise<DemoAccount[]> } {
  const { accounts, documents, journal, clock } = context;
  let kept: DemoAccount[] = [];
  const save = journal.section<DemoAccount[]>('demoAccounts', {
    state: () => [kept],
    apply: (stored) => void (kept = stored)
  });

  /** A start that was cut short leaves accounts behind, and their records or none. */
  async function createPeople(): Promise<void> {
    const cast = {} as Cast;
    for (const name of names) {
      const own = { email: emailOf(name), displayName: people[name].nickname, emailVerified: true };
      cast[name] = { uid: (accounts.find('email', own.email) ?? accounts.create(own)).uid, email: own.email };
    }
    const created = names.map((name) => ({ role: people[name].role, email: emailOf(name), password: newPassword() }));
    const [records] = await Promise.all([
      documents.get(`profiles/${cast.margaret.uid}`) ? undefined : liveMonth(context, cast),
      ...names.map((name, index) => accounts.setPassword(cast[name].uid, created[index]!.password))
    ]);
    if (records) documents.commit(records);
    save((kept = created));
  }

  let creating: Promise<void> | undefined;

  /** Answers the accounts, today or months later, for the person at the terminal. */
  async function seed(): Promise<DemoAccount[]> {
    if (!kept.length) return (creating ??= createPeople()).then(() => kept);
    return Promise.all(
      kept.map(async (person) => {
        const hash = accounts.find('email', person.email)?.password;
        return hash && (await isPassword(person.password, hash)) ? person : { ...person, password: '(changed since)' };
      })
    );
  }

  function linkTv(): object {
    const seniorId = accounts.find('email', emailOf('margaret'))?.uid;
    if (!seniorId) throw new HttpError(404, 'This backend was started without the demo people.');
    const tv = documents
      .query<Device>('devices', { where: [['deviceType', '==', 'tv']], orderBy: ['createdAt', 'desc'] })
      .find(({ data }) => data.linkCode && !data.linkedSeniorProfileIds?.length);
    if (!tv) throw new HttpError(404, 'No TV is waiting for its first senior.');
    const entry = seniorEntry(tv.data.deviceName ?? '', tv.data.linkCode!, clock.now());
    const data = { linkedSeniorProfileIds: [seniorId], [`linkedSeniors.${seniorId}`]: entry, updatedAt: clock.now() };
    documents.commit([{ update: tv.path, data }]);
    return { deviceId: tv.id };
  }

  return {
    seed,
    async handle({ method }, response, { pathname }) {
      if (method !== 'POST') return false;
      if (pathname === '/__local/demo') return sendJson(response, 200, await seed());
      return pathname === '/__local/demo/tv' && sendJson(response, 200, linkTv());
    }
  };
}

/** Each device has a host name of its own: a browser keeps one sign-in for each. */
export function describeDemo(accounts: DemoAccount[], port: number): string {
  const ways = [
    ['a second person', `http://anna.localhost:${port}/members/`],
    ['phone', `http://phone.localhost:${port}/?__device=phone`],
    [
      'TV',
      `http://tv.localhost:${port}/?__device=tv  (arrow keys and Enter; "Link to Margaret" is in the panel at its right edge)`
    ],
    ['outbox and clock', `http://localhost:${port}/__local/`]
  ];
  const line = ([name, text]: string[]) => `  ${name!.padEnd(20)}  ${text}`;
  const signIns = accounts.map(({ role, email, password }) => [role, `${email.padEnd(20)}  ${password}`]);
  return ['', 'Sign in by e-mail as', ...signIns.map(line), '', 'Side by side with that', ...ways.map(line)].join('\n');
}
