// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest';
import type { Session } from '../../../engine/records/types';
import { makeBot, makeThread } from '../testEngine';
import {
  archivePersonalData,
  getPersonId,
  hashPersonLabel,
  migratePersonId,
  restorePersonalData,
} from './personalStorage';
import { recoverPersonalData } from './recoverPersonalData';
import { mergeStoredEntries } from './storedEntries';

/**
 * Without a person the property is absent, as in a session from an engine that sends no person
 * ids.
 */
const sessionOf = (label: string, person?: string): Session => ({
  kind: 'session',
  id: `session of ${label}`,
  label,
  scopes: [],
  expiresAt: 0,
  ...(person && { person }),
});

/** All users of this browser had the same label before the engine knew names. */
const device = 'Tolva · Chrome · Linux';
/**
 * Neither id may contain the other, because recovery recognizes an owner by finding an id anywhere
 * in the text.
 */
const bots = { anna: 'bot-of-anna', bea: 'bot-of-bea' };
const [anna, bea] = (['anna', 'bea'] as const).map((name) => ({
  name,
  session: sessionOf(`${name}@example.org`, `id-of-${name}`),
  bots: [makeBot(bots[name], { tasks: [makeThread(`thread-of-${name}`)] })],
})) as [Person, Person];
interface Person {
  name: 'anna' | 'bea';
  session: Session;
  bots: ReturnType<typeof makeBot>[];
}

const pins = 'tolva-r18-pinned-bots';
const marks = 'tolva.bookmarks69.v1';
const apps = 'tolva.canvas.library.seq78.local';
const followUps = 'tolva-follow-ups-v1';
/**
 * The id can differ from the owner: markOf('anna', 'bea') has the id "bea" but names Anna's bot.
 */
const markOf = (name: 'anna' | 'bea', id = name) => ({ id, botId: bots[name], threadId: 't' });

const read = (key: string, area = localStorage) => JSON.parse(area.getItem(key) ?? 'null');
const keep = (key: string, value: unknown, area = localStorage) =>
  area.setItem(key, JSON.stringify(value));

/** Does what the current version does after a sign-in. */
function signIn({ session, bots }: Person): void {
  // The order matters. The id is migrated first, so that archiving uses the current one. Archiving
  // then frees the areas for the new person, and recovery comes last because it merges into what
  // has been restored.
  migratePersonId(session);
  archivePersonalData();
  restorePersonalData(getPersonId(session));
  recoverPersonalData(session, bots);
}

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it('keeps the same person when the engine starts to send person ids', () => {
  for (const [label, person] of [
    [device, 'id-of-anna'],
    ['anna@example.org', 'id-of-anna'],
  ] as const) {
    localStorage.setItem('tolva.person', hashPersonLabel(label));
    migratePersonId(sessionOf(label, person));
    expect(localStorage.getItem('tolva.person')).toBe(person);
  }
  // The stored id is by now "id-of-anna", which differs from the hash of Bea's label, so it is not
  // replaced.
  migratePersonId(sessionOf('bea@example.org', 'id-of-bea'));
  expect(localStorage.getItem('tolva.person')).toBe('id-of-anna');
});

it('restores data saved under a device name only to its owner', () => {
  // Saves everything under the hash of the shared label, which does not tell Anna from Bea.
  restorePersonalData(hashPersonLabel(device));
  keep(pins, [bots.anna]);
  keep(marks, [markOf('anna')]);
  // Names no bot or thread, so it can come back only along with the other data.
  keep(apps, [{ id: 'x', html: '<p>' }]);
  keep('tolva.split70.draft.thread-of-anna', 'half a thought');
  keep(followUps, [{ queueId: 'q', botId: bots.anna, text: 'later' }], sessionStorage);
  archivePersonalData();

  signIn(bea);
  // Nothing in the archive contains an id of Bea's, so no entry counts as hers and all of it stays
  // archived.
  for (const key of [pins, marks, apps]) expect(read(key)).toBeNull();
  keep(marks, [markOf('bea')]);

  // The user has stored something new in the meantime.
  migratePersonId(anna.session);
  // The steps of signIn are written out here to store a mark between restoring and recovering.
  archivePersonalData();
  restorePersonalData(getPersonId(anna.session));
  keep(marks, [markOf('anna', 'bea')]);
  expect(recoverPersonalData(anna.session, anna.bots)).toBe(true);
  expect(read(pins)).toEqual([bots.anna]);
  // The mark already present comes first, and the recovered one is added after it.
  expect(read(marks).map(({ id }: { id: string }) => id)).toEqual(['bea', 'anna']);
  // The app list follows because other entries are Anna's and nothing left over names a different
  // bot or thread.
  expect(read(apps)).toHaveLength(1);
  expect(read('tolva.split70.draft.thread-of-anna')).toBe('half a thought');
  expect(read(followUps, sessionStorage)).toMatchObject([{ text: 'later', refusal: /./ }]);
  // Recovered entries have left the archive, so a second run finds nothing of hers.
  expect(recoverPersonalData(anna.session, anna.bots)).toBe(false);
  signIn(bea);
  expect(read(marks)).toEqual([markOf('bea')]);
});

it('separates the data that two people saved under the same name', () => {
  restorePersonalData(hashPersonLabel(device));
  keep(marks, [markOf('anna'), markOf('bea')]);
  // Here the bot ids are the keys of the record. Splitting looks at key and value together, so
  // each appearance still finds its owner.
  keep('tolva-2a-bot-appearances-v1', { [bots.anna]: { hue: 1 }, [bots.bea]: { hue: 2 } });
  keep(apps, [{ id: 'of one of them' }]);
  archivePersonalData();
  for (const person of [anna, bea]) {
    signIn(person);
    // Anna's sign-in takes her mark out and writes the rest back to the archive, where Bea's
    // sign-in finds it.
    expect(read(marks)).toEqual([markOf(person.name)]);
    expect(Object.keys(read('tolva-2a-bot-appearances-v1'))).toEqual([bots[person.name]]);
  }
});

// The list names no bot, so the ids prove nothing. It comes back because the archive's owner
// equals the hash of Anna's address, which Bea's label does not produce.
it('restores all data saved under the email address of a person', () => {
  restorePersonalData(hashPersonLabel('anna@example.org'));
  keep(apps, [{ id: 'x' }]);
  archivePersonalData();
  signIn(bea);
  expect(read(apps)).toBeNull();
  signIn(anna);
  expect(read(apps)).toEqual([{ id: 'x' }]);
});

// On a conflict the present value wins: "a" stays 1 although the added record says 2. Null means
// that the two texts cannot be merged.
it.each([
  ['a list', '["a","b"]', '["b","c"]', '["a","b","c"]'],
  ['a record', '{"a":1}', '{"a":2,"b":3}', '{"a":1,"b":3}'],
  ['a record of one selection stays unchanged', '{"botId":"a"}', '{"botId":"b"}', null],
  ['a text stays unchanged', 'mine', 'other', null],
])('merges only missing entries into stored data: %s', (_, present, added, merged) => {
  const result = mergeStoredEntries(present, added);
  // Compares parsed values, so the order of keys in a record does not matter, and passes null
  // through unparsed.
  expect(result && JSON.parse(result)).toEqual(merged && JSON.parse(merged));
});
