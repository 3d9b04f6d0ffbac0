// The document database under the real client library, set up as the app has it.
import type { Page } from '@playwright/test';
import type * as PlainWrites from 'firebase/firestore';
import type * as Auth from '#stores/services/firebase/auth.ts';
import type * as Firestore from '#stores/services/firebase/firestore.ts';
import type { Backend, Fields } from '../helpers/backend.ts';
import { expect, test } from '../fixtures.ts';
import { setLine } from '../helpers/lines.ts';

declare const firebase: {
  auth: typeof Auth;
  firestore: typeof Firestore &
    Pick<typeof PlainWrites, 'addDoc' | 'increment' | 'runTransaction' | 'setDoc' | 'updateDoc' | 'writeBatch'>;
};
/** What the listeners below have shown last, by the name of their list. */
declare const shown: Record<string, Fields[] | string>;

async function openSdk(page: Page) {
  await page.goto('/dev/firebase/');
  await page.waitForFunction(() => 'firebase' in window);
  await page.evaluate(() => firebase.auth.auth!.authStateReady());
}

/** Keeps a list in `shown`: the senior's routines, newest first, with their ids; or why they may not be seen. */
function listenToRoutines(page: Page, seniorProfileId: string, most = 1000) {
  return page.evaluate(
    ([seniorProfileId, most]) => {
      const { collection, db, documentId, limit, onSnapshot, orderBy, query, where } = firebase.firestore;
      const found = where('seniorProfileId', '==', seniorProfileId);
      Object.assign(window, { shown: {} });
      onSnapshot(
        query(collection(db!, 'routines'), found, orderBy(documentId(), 'desc'), limit(most)),
        ({ docs }) => (shown.routines = docs.map((one) => ({ id: one.id, ...one.data() }))),
        ({ code }) => (shown.routines = code)
      );
    },
    [seniorProfileId, most] as const
  );
}

const titles = (page: Page) =>
  page.evaluate(() => (Array.isArray(shown.routines) ? shown.routines.map(({ title }) => title) : shown.routines));

/** Runs one write after another and answers "ok" or the code of its failure. */
function write(page: Page, path: string, fields: Fields, how: 'set' | 'update' = 'set') {
  return page.evaluate(
    async ([path, fields, how]) => {
      const { db, doc, setDoc, updateDoc } = firebase.firestore;
      const writing = how === 'set' ? setDoc(doc(db!, path), fields) : updateDoc(doc(db!, path), fields);
      return writing.then(
        () => 'ok',
        ({ code }: { code: string }) => code
      );
    },
    [path, fields, how] as const
  );
}

const link = (backend: Backend, senior: { uid: string }, carer: { uid: string }) =>
  backend.documents.set(`profileLinks/${senior.uid}_${carer.uid}`, {
    seniorProfileId: senior.uid,
    caregiverProfileId: carer.uid,
    accessLevelCode: 'care-manager'
  });

test('eight tabs of a senior and her carer stay live, and a stranger sees nothing', async ({ newPerson, backend }) => {
  test.slow();
  const [anna, ben, stranger] = await Promise.all([newPerson(), newPerson(), newPerson()]);
  await link(backend, anna, ben);
  const more = await Promise.all(Array.from({ length: 6 }, () => anna.context.newPage()));
  const tabs = [anna.page, ...more, ben.page];
  await Promise.all([...tabs, stranger.page].map(openSdk));
  await Promise.all([...tabs, stranger.page].map((tab) => listenToRoutines(tab, anna.uid)));
  for (const [index, tab] of tabs.entries()) {
    const routine = { seniorProfileId: anna.uid, time: `0${index}:00`, title: `from tab ${index}` };
    expect(await write(tab, `routines/${anna.uid}-${index}`, routine)).toBe('ok');
  }
  for (const tab of tabs) await expect.poll(async () => (await titles(tab)).length).toBe(8);
  expect(await titles(stranger.page)).toBe('permission-denied');
  expect(await write(stranger.page, `routines/${anna.uid}-1`, { title: 'mine' }, 'update')).toBe('permission-denied');

  await backend.documents.update(`profileLinks/${anna.uid}_${ben.uid}`, { isDeleted: true });
  await write(anna.page, `routines/${anna.uid}-0`, { title: 'not for Ben' }, 'update');
  await expect.poll(() => titles(ben.page)).toBe('permission-denied');
});

test('what was written without a network arrives once, in order', async ({ newPerson, backend }) => {
  const { page, context, uid } = await newPerson();
  const path = (name: string) => `routines/${uid}-${name}`;
  const routine = (title: string) => ({ seniorProfileId: uid, time: title, title });
  for (const title of ['1', '2', '3', '4']) await backend.documents.set(path(title), routine(title));
  await openSdk(page);
  await listenToRoutines(page, uid, 2);
  await expect.poll(() => titles(page)).toEqual(['4', '3']);

  await setLine(context, 'off');
  await page.evaluate((path) => {
    const { db, doc, increment, updateDoc } = firebase.firestore;
    const missing = updateDoc(doc(db!, 'routines/missing'), { title: 'nobody' });
    Object.assign(window, { failure: missing.catch(({ code }: { code: string }) => code) });
    for (let i = 0; i < 5; i++) void updateDoc(doc(db!, path), { taken: increment(1) });
  }, path('3'));
  await backend.documents.delete(path('4'));
  await setLine(context, 'good');

  await expect.poll(() => titles(page)).toEqual(['3', '2']);
  expect(await page.evaluate(() => (window as unknown as { failure: Promise<string> }).failure)).toBe('not-found');
  await expect.poll(async () => (await backend.documents.get(path('3')))?.taken).toBe(5);
});

test('people who change one record at the same moment lose nothing', async ({ newPerson, backend, allowErrors }) => {
  allowErrors(/400 \(Bad Request\)/);
  const anna = await newPerson();
  const tabs = [anna.page, await anna.context.newPage()];
  await Promise.all(tabs.map(openSdk));
  const path = `routines/${anna.uid}`;
  await backend.documents.set(path, { seniorProfileId: anna.uid, answers: 0 });
  const answerFiveTimes = (tab: Page) =>
    tab.evaluate(async (path) => {
      const { db, doc, runTransaction } = firebase.firestore;
      const answer = () =>
        runTransaction(
          db!,
          async (transaction) => {
            const answers = (await transaction.get(doc(db!, path))).get('answers') as number;
            transaction.update(doc(db!, path), { answers: answers + 1 });
          },
          { maxAttempts: 50 }
        );
      await Promise.all(Array.from({ length: 5 }, answer));
    }, path);
  await Promise.all(tabs.map(answerFiveTimes));
  expect((await backend.documents.get(path))?.answers).toBe(10);
});
