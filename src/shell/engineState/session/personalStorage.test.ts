// @vitest-environment jsdom
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';
import { getKeyOwner } from '../../../engine/deviceKeys';
import type { Session } from '../../../engine/records/types';
import {
  archivePersonalData,
  getPersonId,
  hasDataOfOtherPerson,
  hashPersonLabel,
  restorePersonalData,
} from './personalStorage';

/** Strings that look like storage keys but name something else. */
const ignoredNames = [
  // The service worker's caches, which hold no personal data.
  'tolva-',
  // The names of databases. Each entry in them names the person or the storage key that it
  // belongs to.
  'tolva-outbox-v1',
  'tolva-latest-writes-v1',
  // The data under these names can only be found with a key that belongs to a person.
  'tolva-kept-history-v1',
  'tolva-outbox-flush',
  'tolva-search-note',
  'tolva-web-notify',
  'tolva.ticket.',
  'tolva-c2-ticket.',
];

const src = join(import.meta.dirname, '../../..');
const usesStorage = /[dD]eviceStorage|tabStorage|storedValue|(local|session)Storage|openDB/;
/**
 * The first group holds the text before the name on the same line, which findKeys examines for a
 * hint that the string is a key.
 */
const names = /(.*)(?<!type: )['"`](tolva[._-][\w.:-]*)/g;

/**
 * Finds all strings in the client's code that look like storage keys, in files that store
 * something.
 */
function findKeys(): string[] {
  // Tests are skipped because their keys may be made up, and deviceKeys because it is the table
  // being checked.
  const found = readdirSync(src, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file) && !/\.test\.|deviceKeys/.test(file))
    .flatMap((file) => {
      const code = readFileSync(join(src, file), 'utf8');
      // A name counts if its file uses storage, or if the text before it looks like a key
      // definition: "const PERSON_KEY = " matches through KEY and the equals sign. The draft name
      // gets a final dot, so the test below checks "tolva.draft.v1.x".
      return [...code.matchAll(names)]
        .filter(([, before = '']) => usesStorage.test(code) || /(key|prefix)\b.*[=:]/i.test(before))
        .map(([, , name = '']) => (name === 'tolva.draft.v1' ? 'tolva.draft.v1.' : name));
    });
  return [...new Set(found)].filter((name) => !ignoredNames.includes(name));
}

/**
 * Runs while the tests are being collected, since it.each needs the complete list before any test
 * starts.
 */
const keys = findKeys();
const [anna, bea] = ['anna@example.org', 'bea@example.org'].map(hashPersonLabel) as [
  string,
  string,
];

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

// Guards the search itself: if the patterns stopped matching, the test for each key would have too
// few cases to notice a key without an owner.
it('finds the storage keys in the client code', () => {
  expect(keys).toEqual(expect.arrayContaining(['tolva.bookmarks69.v1', 'tolva-memory-drafts']));
  expect(keys.length).toBeGreaterThan(80);
});

it.each(keys)(
  'assigns an owner to the key %s, and restores its data only for that owner',
  (key) => {
    const owner = getKeyOwner(key);
    expect(owner, `${key}: say in engine/deviceKeys.ts whose it is`).not.toBeNull();
    // These two belong to the archiving itself: the current person's id and the prefix of the
    // archived entries.
    if (['tolva.person', 'tolva.aside.'].includes(key)) return;

    const areas = [localStorage, sessionStorage];
    // The added x turns a prefix into a full key, so prefixes and complete names go through the
    // same steps.
    const read = () => areas.map((area) => area.getItem(`${key}x`));
    const there = ['on the device', 'in the tab'];
    const isSeen = (isThere: boolean) => expect(read()).toEqual(isThere ? there : [null, null]);
    // Writes Anna's id into both areas. Without an id, archivePersonalData would leave personal
    // data where it is.
    restorePersonalData(anna);
    for (const [at, area] of areas.entries()) area.setItem(`${key}x`, there[at] ?? '');

    // The same person signs in again after the session has expired.
    expect(hasDataOfOtherPerson(anna)).toBe(false);
    // Both areas already name Anna, so this call changes nothing.
    restorePersonalData(anna);
    isSeen(true);

    expect(hasDataOfOtherPerson(bea)).toBe(true);
    archivePersonalData();
    // Device data stays for everybody, personal data has moved to Anna's archive, and session data
    // is deleted.
    isSeen(owner === 'device');
    restorePersonalData(bea);
    isSeen(owner === 'device');
    // Removes Bea's id again; restorePersonalData skips an area that still names somebody.
    archivePersonalData();
    restorePersonalData(anna);
    // Personal data is back and device data never left, so session data alone is missing.
    isSeen(owner !== 'session');
  },
);

it('uses the same person id on the computer of the engine and on a paired phone', () => {
  const session: Session = { kind: 'session', id: 's', label: 'Tolva', scopes: [], expiresAt: 0 };
  // Both sides give "owner": the session through its label, the loopback through its kind.
  expect(getPersonId(session)).toBe(getPersonId({ kind: 'loopback', scopes: [] }));
  expect(anna).not.toContain('anna');
});

it('assigns data stored without an owner to the first person to sign in', () => {
  localStorage.setItem('tolva.bookmarks69.v1', 'old');
  expect(hasDataOfOtherPerson(anna)).toBe(false);
  restorePersonalData(anna);
  expect(localStorage.getItem('tolva.bookmarks69.v1')).toBe('old');
});

it('restores the data of two tabs to one tab each', () => {
  const key = 'tolva-memory-drafts';
  const tabs = ['first', 'second'];
  for (const text of tabs) {
    sessionStorage.clear();
    // The id is written directly, because restorePersonalData would bring back the text that the
    // first tab has just archived.
    sessionStorage.setItem('tolva.person', anna);
    sessionStorage.setItem(key, text);
    archivePersonalData();
  }
  const opened = tabs.map(() => {
    // An empty sessionStorage stands for a new tab, while localStorage keeps the archives of both.
    sessionStorage.clear();
    restorePersonalData(anna);
    return sessionStorage.getItem(key);
  });
  expect(opened).toEqual(['first', 'second']);
});

it('loses no data of either person when the storage is full', () => {
  const key = 'tolva.bookmarks69.v1';
  restorePersonalData(bea);
  localStorage.setItem(key, 'of bea');
  archivePersonalData();
  restorePersonalData(anna);
  localStorage.setItem(key, 'of anna');

  // Kept before the spy replaces it, so that the mock can pass other writes on without calling
  // itself.
  const setItem = Storage.prototype.setItem;
  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (
    this: Storage,
    name,
    value,
  ) {
    if (name.startsWith('tolva.aside.')) throw new DOMException('', 'QuotaExceededError');
    setItem.call(this, name, value);
  });
  // Archiving fails for Anna's bookmark, so it stays in place together with her id. The next call
  // therefore skips localStorage, and Bea's text remains in her archive.
  archivePersonalData();
  restorePersonalData(bea);
  full.mockRestore();
  expect(Object.values(localStorage)).toEqual(expect.arrayContaining(['of anna', 'of bea']));
});
