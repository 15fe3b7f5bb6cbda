/*
 * Fills an engine's database with random English and Russian messages, so that benchmarks have
 * much to load and search. `addMessages` reads the threads with their latest message, appends each
 * new message to a random thread, and finally writes the new ends of the threads back. Meanwhile
 * the thread objects in memory hold the current state. The database must already contain a thread
 * if `count` is above zero.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import Libsql from 'libsql';

const wordStems = {
  en: 'the and that with this when garden invoice letter window summer kitchen travel market station paper number answer question thing child house river morning evening doctor school carpet silver yellow quiet broken early little second other order price plan report budget meeting train ticket'.split(
    ' ',
  ),
  ru: 'это что как когда письмо договор счёт окно лето кухня поездка рынок вокзал бумага число ответ вопрос вещь дом река утро вечер врач школа ковёр серебро тихий ранний второй другой заказ цена план отчёт встреча поезд билет квартира сосед'.split(
    ' ',
  ),
};
/**
 * The empty ending is there three times, so that three in ten words stay bare stems.
 */
const wordEndings = {
  en: ['', '', '', 's', 'ing', 'ed', 'ly', 'ness', 'er', 'less'],
  ru: ['', '', '', 'ов', 'ами', 'ного', 'ение', 'ский', 'ость', 'ть'],
};

/**
 * Returns a function for random integers below a limit. The seed makes every run measure the same
 * texts.
 */
function createRandom(seed) {
  let state = seed;
  return (limit) => {
    // `>>> 0` makes the state unsigned. A negative one would give negative results, which are no
    // valid indexes.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * limit);
  };
}

/** Creates a text in which a few words are frequent and most are rare, as in any language. */
function createText(random, language) {
  const [stems, endings] = [wordStems[language], wordEndings[language]];
  const createWord = () => {
    if (random(40) === 0) return String(random(100_000));
    // The second factor, 0 to 0.99, pulls the index towards the start of the list, so early stems
    // are frequent. For example, a draw of 40 scaled by 0.25 picks stem 10.
    const stem = stems[Math.floor(random(stems.length) * (random(100) / 100))];
    return stem + endings[random(endings.length)];
  };
  // One text in twenty has 400 words, the others have 4 to 43.
  const length = random(20) === 0 ? 400 : 4 + random(40);
  return Array.from({ length }, createWord).join(' ');
}

/** Occurs only in the first message of each thread, which no page has loaded. */
export const rareWord = 'kumquat';

/** Writes messages directly into the engine's database, spread over its threads. */
export function addMessages(dataFolder, count) {
  const db = new Libsql(join(dataFolder, 'tolva.db'));
  const threads = db
    .prepare(
      `SELECT id, threads.accountId, leafId, lastAt FROM threads
        LEFT JOIN branchesRead AS mine ON threadId = id AND mine.accountId = threads.accountId`,
    )
    .all();
  const insertMessage = db.prepare(
    `INSERT INTO messages (id, accountId, threadId, parentId, at, record)
      VALUES (?, ?, ?, ?, ?, ?)`,
  );
  const selectBranch = db.prepare(
    'INSERT OR REPLACE INTO branchesRead (threadId, accountId, leafId) VALUES (?, ?, ?)',
  );
  const updateThread = db.prepare('UPDATE threads SET lastAt = ? WHERE id = ?');
  const random = createRandom(7);
  // A single transaction spares a commit for each message, and readers see either none of the
  // messages or all of them.
  db.exec('BEGIN IMMEDIATE');
  for (let index = 0; index < count; index += 1) {
    const thread = threads[random(threads.length)];
    const message = {
      id: randomUUID(),
      role: index % 2 === 0 ? 'user' : 'bot',
      kind: 'text',
      text: `${thread.hasMessages ? '' : rareWord} ${createText(random, index % 4 < 2 ? 'en' : 'ru')}`,
      at: thread.lastAt + 1,
      parentId: thread.leafId,
    };
    const { id, at, parentId } = message;
    insertMessage.run(id, thread.accountId, thread.id, parentId, at, JSON.stringify(message));
    // The next message in this thread takes this one as its parent, is one millisecond later, and
    // goes without the rare word.
    Object.assign(thread, { leafId: id, lastAt: at, hasMessages: true });
  }
  for (const { id, accountId, leafId, lastAt } of threads) {
    // A thread that had no branch and got no message still has no leaf to select.
    if (leafId) selectBranch.run(id, accountId, leafId);
    updateThread.run(lastAt, id);
  }
  db.exec('COMMIT');
  db.close();
}
