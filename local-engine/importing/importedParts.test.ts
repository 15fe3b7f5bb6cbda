/*
 * Runs imports through the engine's HTTP route and checks both the counts in the answer and the
 * rows left in the database. Most tests import a first document, change something as a user would,
 * then import a newer or reordered one and compare what was stored, known or left. They share one
 * engine, so each works with bots and names of its own. Tests that need the data of an earlier
 * release, or that count whole tables, open their own engine and remove it at the end.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import {
  addUpContents,
  IMPORT_KINDS,
  type ImportContents,
} from '../../src/engine/migration/importContents';
import { packageToMigration } from '../../src/engine/migration/packageToMigration';
import { expectOthersAnswered } from '../../src/engine/testSpeed';
import { convertExportZip } from '../../src/migration/converters/convertExportZip';
import { grokExportToPackage } from '../../src/migration/converters/grokBot';
import { createZip } from '../../src/migration/testing/writeZip';
import { TestEngine } from '../testEngine';
import { type ExportName, exportsOf } from '../testing/imports-2026/exports';
import { ImportingPage, openEarlierImports } from '../testing/imports-2026/ImportingPage';

let engine: TestEngine;
beforeAll(async () => {
  engine = await TestEngine.start();
});
afterAll(() => engine.remove());

/**
 * The two lists run parallel: contents[0] tells what became of the parts meant for bots[0]. A test
 * that looks up a bot by name can therefore use its index for both.
 */
interface Answer {
  bots: { id: string }[];
  contents: ImportContents[];
}

/**
 * Returns the body whatever the outcome, so a refusal comes back as an object with a code and a
 * field instead of being thrown. The headers matter only to the test of repeated requests, which
 * sets an idempotency key.
 */
const importDocument = async (document: object, headers = {}) =>
  (await engine.call<Answer>('POST', '/api/tolva-migration/import', { document }, headers)).body;

/**
 * Gives one line per skill of a bot, sorted by name, so that a single comparison covers names,
 * texts, and which skills are switched on. Without a bot id it looks for the empty id.
 */
const readSkills = ({ engine: { db } }: TestEngine, botId = '') =>
  db
    .all<{ name: string; text: string; isEnabled: number }>(
      'SELECT name, text, isEnabled FROM skills WHERE botId = ? ORDER BY name',
      botId,
    )
    .map(({ name, text, isEnabled }) => {
      // Takes what follows the last "---" line, which leaves out the header of the skill, and
      // keeps 30 characters. Expected texts of long documents have to be cut to the same length.
      const content = text.split('---\n').at(-1)?.trim().slice(0, 30);
      return `${name}: ${content}${isEnabled ? ' (on)' : ''}`;
    });

/**
 * Builds the expected counts of one kind of content. Here "left" holds the reasons why something
 * was not stored, each with its number, and is empty unless a test names some.
 */
const counts = (stored: number, known: number, left = {}) => ({ stored, known, left });

/** Exports a project. Its name is also its id. */
const convertProject = (name: string, instructions: string, docs: [string, string][]) =>
  convertExportZip(
    createZip({
      'users.json': [{ uuid: 'ada' }],
      'projects.json': [
        {
          ...{ uuid: name.toLowerCase(), name, prompt_template: instructions },
          docs: docs.map(([filename, content]) => ({ filename, content })),
        },
      ],
    }),
  );
/**
 * Makes a text long enough to be split: "oldest old" gives 11 × 5000 − 1 = 54,999 characters,
 * which end up in three skills, while "new" gives 19,999, which fit into one.
 */
const long = (words: string) => `${words} `.repeat(5000).trim();

// Each file name tells what happens to its skill between the imports: one stays the same, one
// stays off, one is switched on, one is deleted, and one is long enough to be stored in pieces.
it('adds what is new in the documents of a project, and revives nothing', async () => {
  const convert = (instructions: string, files: Record<string, string>) =>
    convertProject('Garden', instructions, Object.entries(files));
  const first = await convert('Be kind.', {
    'same.md': 'Clay',
    'off.md': 'Old 1',
    'on.md': 'Old 2',
    'deleted.md': 'Old 3',
    'long.md': long('oldest old'),
  });
  const one = await importDocument(first);
  const botId = one.bots[0]?.id ?? '';
  // The long document counts once, although it is stored as three skills. The counts are of
  // documents, not of rows.
  expect(one.contents).toMatchObject([{ documents: counts(5, 0), instructions: counts(1, 0) }]);
  // A skill that the user has switched on must keep its text and stay on. The newer version is
  // expected beside it as "claude-garden-on-2", switched off.
  await engine.call('PATCH', `/api/bots/${botId}/skills/claude-garden-on`, { enabled: true });
  engine.engine.db.run("DELETE FROM skills WHERE name = 'claude-garden-deleted'");

  const newer = await convert('Be brief.', {
    'new.md': 'New 1',
    'same.md': 'Clay',
    'off.md': 'New 2',
    'on.md': 'New 3',
    'deleted.md': 'New 4',
    'long.md': long('new'),
  });
  // A new version takes the old name only where that name is free again, as with the deleted
  // skill. Elsewhere it gets the next number: the long text already holds three names, so its new
  // version becomes "claude-garden-long-4". The cuts at 50 and 52 are the name and colon, 20 or 22
  // characters, plus the 30 that readSkills keeps.
  const stored = [
    'claude-garden-deleted: New 4',
    `claude-garden-long: ${'oldest old '.repeat(3)}`.slice(0, 50),
    `claude-garden-long-2: ${'oldest old '.repeat(3)}`.slice(0, 52),
    `claude-garden-long-3: ${'oldest old '.repeat(3)}`.slice(0, 52),
    `claude-garden-long-4: ${'new '.repeat(7)}ne`,
    'claude-garden-new: New 1',
    'claude-garden-off: Old 1',
    'claude-garden-off-2: New 2',
    'claude-garden-on: Old 2 (on)',
    'claude-garden-on-2: New 3',
    'claude-garden-same: Clay',
  ];
  // Both imports finish before the first check, because the array is built first. The first stores
  // five documents and knows only "same.md"; the second, with the same file, knows all six.
  for (const [index, { contents }] of [
    await importDocument(newer),
    await importDocument(newer),
  ].entries())
    expect(contents).toMatchObject([
      index === 0
        ? { documents: counts(5, 1), instructions: counts(1, 0) }
        : { documents: counts(0, 6), instructions: counts(0, 1) },
    ]);
  expect(readSkills(engine, botId)).toEqual(stored);
  // An older file does not bring the old versions back.
  await importDocument(first);
  expect(readSkills(engine, botId)).toEqual(stored);
  const read = async () => (await engine.call('GET', `/api/bots/${botId}/instructions`)).body.text;
  expect(await read()).toBe('Be brief.');
  // Instructions that the user has written win over those of any later file, and so do emptied
  // ones. The import reports them as kept, and does so again when the same file returns, so they
  // never turn into known ones.
  for (const own of ['Be funny.', '']) {
    await engine.call('PATCH', `/api/bots/${botId}`, { instructions: own });
    const last = await importDocument(await convert('Be exact.', {}));
    expect(last.contents).toMatchObject([{ instructions: counts(0, 0, { kept: 1 }) }]);
    expect(await read()).toBe(own);
  }
});

// A document is recognised by its name together with its text: "Screws" occurs under two names and
// is stored twice, and two files called "notes.md" stay two documents.
it('keeps documents of one name apart, and brings all pieces of a changed one', async () => {
  const importShed = async (...docs: [string, string][]) => {
    const { bots, contents } = await importDocument(await convertProject('Shed', '', docs));
    // Cuts off "claude-shed-", which has 12 characters, so that the lists below show only the part
    // of the name that varies.
    const names = readSkills(engine, bots[0]?.id).map((skill) => skill.split(':')[0]?.slice(12));
    return { documents: contents[0]?.documents, names };
  };
  // Three words of 9,999 characters each and two spaces make 29,999 characters, which are stored
  // as two skills, "plan" and "plan-2".
  const plans = ['a', 'b', 'c'].map((word) => long(word).slice(0, 9999)).join(' ');
  const notes: [string, string][] = [
    ['notes.md', 'Nails'],
    ['notes.md', 'Screws'],
    ['same.md', 'Screws'],
  ];
  const first = await importShed(...notes, ['plan', plans]);
  const names = ['notes', 'notes-2', 'plan', 'plan-2', 'same'];
  expect(first).toEqual({ documents: counts(4, 0), names });
  // The same documents in another order must all be known, so recognition cannot depend on their
  // places in the file.
  const reordered = await importShed(['plan', plans], ...notes.toReversed());
  expect(reordered).toEqual({ documents: counts(0, 4), names });
  // Only the end of the text differs, yet two skills are added, because a changed document is
  // brought as a whole. Bringing just the changed piece would leave the user with a new ending
  // that has no matching beginning. The old pieces keep their names, so the new ones become
  // "plan-2-2" and "plan-3".
  const grown = await importShed(['plan', `${plans} d`]);
  expect(grown.documents).toEqual(counts(1, 0));
  expect(grown.names).toEqual([...names.slice(0, 4), 'plan-2-2', 'plan-3', 'same']);
});

it('adds new routines, whatever their names and time zones, and leaves those of the user alone', async () => {
  /** Routines without a time begin by events. */
  const importRoutines = (
    timeZone: string,
    ...routines: [name: string, prompt: string, at?: string][]
  ) =>
    importDocument(
      packageToMigration(
        {
          agents: [{ key: 'vera', name: 'Vera', soul: 'Be kind.' }],
          routines: routines.map(([name, prompt, expression]) => ({
            ...{ agent: 'vera', name, prompt },
            ...(expression && { schedule: { type: 'cron', expression, timeZone } }),
          })),
        },
        'grok_bot',
      ),
    );
  // The first import stores three routines with a time. The fourth has none, so it goes into a
  // note instead of the table of routines.
  const first = await importRoutines(
    'Europe/Berlin',
    ['Tea', 'Brew tea', '0 9 * * *'],
    ['Deleted', 'Sing', '0 9 * * *'],
    ['Given away', 'Paint', '0 9 * * *'],
    ['On mail', 'Sort it'],
  );
  const botId = first.bots[0]?.id ?? '';
  const { db } = engine.engine;
  const list = () =>
    db
      .all<{ text: string }>(
        `SELECT name || ': ' || prompt || ' ' || (schedule ->> '$.expression') AS text
          FROM routines WHERE botId = ? ORDER BY rowid`,
        botId,
      )
      .map(({ text }) => text);
  // Reads the note that collects routines without a time. The checks skip its first two lines and
  // compare only the list.
  const readNote = () =>
    db.first<{ text: string }>(
      "SELECT text FROM notes WHERE botId = ? AND path = 'memory/routines-from-grok-bot.md'",
      botId,
    )?.text;
  // Three things that a user may do between imports: delete a routine, give one to another bot,
  // and rename one. None of them may make the old routine come back.
  db.run("DELETE FROM routines WHERE name = 'Deleted'");
  const { id: other } = await engine.mainBot();
  db.run("UPDATE routines SET botId = ? WHERE name = 'Given away'", other);
  db.run("UPDATE routines SET name = 'Mine' WHERE name = 'Tea'");
  // Of the seven routines, three are known by prompt and time despite another name or time zone:
  // "Brew tea" at nine, "Sing" and "Sort it". A changed prompt or hour makes a routine new, as
  // with "Paint in oil" and the tea at eight, hence four new ones. The second round knows all
  // seven.
  for (const expected of [counts(4, 3), counts(0, 7)]) {
    const { contents } = await importRoutines(
      'Asia/Tokyo',
      ['Tea time', 'Brew tea', '0 9 * * *'],
      ['Deleted', 'Sing', '0 9 * * *'],
      ['Given away', 'Paint in oil', '0 9 * * *'],
      ['Mine', 'Read the mail', '0 9 * JAN-MAR MON-FRI,SUN'],
      ['Mine', 'Brew tea', '0 8 * * *'],
      ['On mail', 'Sort it'],
      ['On mail', 'Answer it'],
    );
    expect(contents).toMatchObject([{ routines: expected }]);
    // Names of months and days are stored as numbers: JAN-MAR becomes 1-3, and MON-FRI,SUN becomes
    // 1-5,0.
    expect(list()).toEqual([
      'Mine: Brew tea 0 9 * * *',
      'Given away: Paint in oil 0 9 * * *',
      'Mine: Read the mail 0 9 * 1-3 1-5,0',
      'Mine: Brew tea 0 8 * * *',
    ]);
    expect(readNote()?.trimEnd().split('\n').slice(2)).toEqual([
      '- **On mail** — Sort it',
      '- **On mail** — Answer it',
    ]);
  }
  // The routine that was given away must still be with the other bot, with its old prompt, and
  // exactly once.
  expect(db.all("SELECT 1 FROM routines WHERE prompt = 'Paint' AND botId = ?", other)).toHaveLength(
    1,
  );
});

it('gives Russian skills names of their own, and knows them again in another order', async () => {
  // Exports of Grok Bot are converted to packages, in which each skill has its own name.
  const importSkills = (...skills: [name: string, instructions: string][]) => {
    const bot = {
      name: 'Tea master',
      skills: skills.map(([name, instructions]) => ({ name, instructions })),
    };
    const { document } = grokExportToPackage({ bots: [bot] });
    return importDocument(packageToMigration(document, 'grok_bot'));
  };
  // Two skills share a name, and the names are not in Latin letters. They are stored as "chay",
  // "chay-2" and "kofe".
  await importSkills(['Чай', 'Green'], ['Чай', 'Black'], ['Кофе', 'White']);
  const { bots, contents } = await importSkills(
    ['Кофе', 'White'],
    ['Чай', 'Black, hot'],
    ['Чай', 'Green'],
  );
  // "White" and "Green" are known although their places have changed, so only "Black, hot" is
  // stored. A match by number would fail here, since "Green" is now the second of its name.
  expect(contents).toMatchObject([{ skills: counts(1, 2) }]);
  expect(readSkills(engine, bots[0]?.id)).toEqual([
    'chay: Green',
    'chay-2: Black',
    'chay-3: Black, hot',
    'kofe: White',
  ]);
});

it('adds only what an earlier release cannot have brought', async () => {
  const { engine: earlier, page } = await openEarlierImports();
  // The user deletes a skill of the earlier import. The list below must not show it again.
  earlier.engine.db.run("DELETE FROM skills WHERE name = 'claude-garden-soil'");
  const { answer } = await page.import('claude', 3);
  const garden = answer.bots.findIndex(({ name }) => name === 'Garden');
  const { id } = answer.bots[garden] ?? {};
  expect(answer.contents?.[garden]).toMatchObject({
    documents: counts(2, 2),
    instructions: counts(0, 0, { kept: 1 }),
  });
  expect(readSkills(earlier, id)).toEqual([
    'claude-garden-pests: Ladybirds eat aphids.',
    'claude-garden-pruning: Cut in winter.',
    'claude-garden-pruning-2: Cut in winter, never in frost.',
    'claude-garden-water: Twice a week. (on)',
  ]);
  const { body } = await earlier.call('GET', `/api/bots/${id}/instructions`);
  expect(body.text).toBe('Answer like my grandmother.');
  await earlier.remove();
});

it('brings new skills, documents and routines to bots of an earlier release', async () => {
  const { engine: earlier } = await openEarlierImports();
  const importThere = async (document: object) =>
    (await earlier.call<Answer>('POST', '/api/tolva-migration/import', { document })).body.contents;
  const team = JSON.parse(exportsOf.tolvaTeam(1).text ?? '');
  const [planner] = team.bots;
  planner.skills.push({ name: 'Month', instructions: 'Plan it as well.' });
  // This copy differs from the first routine only in its key and name. The file then holds the
  // same prompt and time twice, and the import must know one of them and store the other, as the
  // counts of one and one show.
  team.routines.push({ ...team.routines[0], key: 'r2', name: 'Month' });
  expect((await importThere(packageToMigration(team, 'custom_other')))[0]).toMatchObject({
    ...{ skills: counts(1, 1), routines: counts(1, 1) },
  });
  const file = await exportsOf.claude(1).file?.arrayBuffer();
  const document = await convertExportZip(new Uint8Array(file ?? []));
  const text = { description: 'pests.md', instructions: 'Ladybirds eat aphids.' };
  // The file name makes this skill count as a document. The skill added to the planner above has
  // none and counts as a skill.
  document.agents[1]?.skills.push({ name: 'claude-garden-pests', ...text, file_name: 'pests.md' });
  expect((await importThere(document))[1]).toMatchObject({ documents: counts(1, 3) });
  await earlier.remove();
});

it('answers others while it adds thousands of skills with one name', async () => {
  const skills = Array.from({ length: 5000 }, (_, at) => ({
    ...{ name: 'tea', description: '', instructions: `Steep for ${at} minutes.` },
  }));
  // The helper may run the work more than once. A new agent for each run means that 5000 skills
  // are really added every time, instead of being recognised from the run before.
  let tries = 0;
  await expectOthersAnswered(async () => {
    tries += 1;
    const agents = [{ source_agent_id: `cook ${tries}`, name: `Cook ${tries}`, skills }];
    const { bots } = await importDocument({ format: 'tolva.migration/v1', agents });
    expect(readSkills(engine, bots[0]?.id)).toHaveLength(5000);
  });
});

it('names what is here only in part, and refuses more than people have', async () => {
  // The lengths have to be multiples of five, since the text is made of whole copies of "word "
  // with its space.
  const long = (length: number) => 'word '.repeat(length / 5);
  const skill = { name: 'Tea', description: '', instructions: long(200_005) };
  const routine = { name: 'Week', prompt: long(20_005), schedule_cron: '0 9 * * *' };
  const agent = { source_agent_id: 'a', name: 'Ada', soul: long(24_005) };
  const importAgent = (more: object) =>
    importDocument({ format: 'tolva.migration/v1', agents: [{ ...agent, ...more }] });
  // A shortened text is reported as such both when it is stored and when it is only recognised, so
  // the user still learns on the second import that a part is missing.
  for (const outcome of [counts(1, 0), counts(0, 1)]) {
    expect((await importAgent({ skills: [skill], routines: [routine] })).contents).toMatchObject([
      {
        instructions: { ...outcome, shortened: ['Ada'] },
        skills: { ...outcome, shortened: ['Tea'] },
        routines: { ...outcome, shortened: ['Week'] },
      },
    ]);
  }
  // The page has already cut these instructions.
  const { contents } = await importDocument(await convertProject('Saga', long(30_000), []));
  expect(contents).toMatchObject([{ instructions: { ...counts(1, 0), shortened: ['Saga'] } }]);
  const many = <Item>(count: number, item: Item) => Array.from({ length: count }, () => item);
  // Each document has too many of one thing only, and the key is the field that the refusal must
  // name.
  for (const [field, agents] of Object.entries({
    skill_count: [{ name: 'Bea', skills: many(25_001, { name: 'Tea', instructions: 'Steep' }) }],
    routine_count: [{ name: 'Bea', routines: many(5001, { name: 'Week' }) }],
    bot_count: many(1001, { name: 'Bea' }),
  }))
    expect(await importDocument({ format: 'tolva.migration/v1', agents })).toMatchObject({
      ...{ code: 'too_large', field },
    });
  // No bot called Bea may exist, so the refusal has to come before anything of the document is
  // written.
  const isThere = "SELECT 1 FROM bots WHERE record ->> '$.name' = 'Bea'";
  expect(engine.engine.db.all(isThere)).toEqual([]);
});

it('gives a chat or a skill that several bots name only to the first of them, and once', async () => {
  const message = { dedup: { source_message_id: 'm1' }, role: 'user', text: 'Hello' };
  const own = {
    skills: [{ name: 'Tea', description: '', instructions: 'Steep' }],
    archive_threads: [{ source_thread_id: 'shared', title: 'Shared', messages: [message] }],
  };
  // A file can also name them by their numbers.
  const named = { skills: [0, 0], archive_threads: [1, 1] };
  const agents = [own, named].map((more, at) => ({ name: `Heir ${at}`, ...more }));
  // The second heir gets zeros for known as well as stored: what belongs to the first is not
  // counted a second time.
  const { contents } = await importDocument({ format: 'tolva.migration/v1', agents });
  expect(contents).toMatchObject([
    { skills: counts(1, 0), chats: counts(1, 0) },
    { skills: counts(0, 0), chats: counts(0, 0) },
  ]);
});

it('counts what is in the database afterwards, whatever assistant it comes from', async () => {
  // The checks below count whole tables, so bots and notes of other tests would spoil them.
  const fresh = await TestEngine.start();
  const page = new ImportingPage(fresh);
  const importAll = async () => {
    const all: ImportContents[] = [];
    for (const name of Object.keys(exportsOf) as ExportName[]) {
      all.push(...((await page.import(name, 1)).answer.contents ?? []));
    }
    return addUpContents(all);
  };
  const count = (sql: string) =>
    fresh.engine.db.first<{ count: number }>(`SELECT COUNT(*) AS count FROM ${sql}`)?.count;
  const first = await importAll();
  const notes = fresh.engine.db.all<{ text: string }>('SELECT text FROM notes');
  // Compares the sums of all answers with the rows themselves. Memories have no rows of their own,
  // so the lines that begin with a dash in the notes are counted. Skills and documents share one
  // table and are added up.
  expect({
    memories: first.memories.stored,
    instructions: first.instructions.stored,
    skills: first.skills.stored + first.documents.stored,
    routines: first.routines.stored,
    chats: first.chats.stored,
  }).toEqual({
    memories: notes.flatMap(({ text }) => text.match(/^- /gm) ?? []).length,
    instructions: count(
      "bots WHERE id IN (SELECT botId FROM importedAgents) AND record ->> '$.instructions' <> ''",
    ),
    skills: count('skills WHERE botId IN (SELECT botId FROM importedAgents)'),
    routines: count('routines WHERE botId IN (SELECT botId FROM importedAgents)'),
    chats: count("threads WHERE record ->> '$.importedFrom' IS NOT NULL"),
  });
  const again = await importAll();
  // Whatever the first pass stored or knew must be known in the second: three stored and one known
  // become zero and four. The kind is part of the comparison so that a failure names it.
  for (const kind of IMPORT_KINDS) {
    const { stored, known } = first[kind];
    expect([kind, again[kind]]).toEqual([kind, { stored: 0, known: stored + known, left: {} }]);
  }
  await fresh.remove();
});

it('repeats its answer only to a request that is sent again', async () => {
  const document = await convertExportZip(
    createZip({
      'users.json': [{ uuid: 'bea' }],
      'conversations.json': [
        {
          uuid: 'letters',
          name: 'Letters',
          chat_messages: [
            {
              uuid: 'm1',
              sender: 'human',
              text: 'Shorter?',
              attachments: [{ file_name: 'a.txt', extracted_content: 'Dear' }],
              files: [{ file_name: 'photo.png' }, { file_name: 'id_rsa' }],
            },
          ],
        },
      ],
    }),
  );
  // The attachment comes with its text and is stored. The two other files come as names only, and
  // the one that looks like a private key is counted apart.
  const left = { name_only: 1, secret: 1 };
  const first = await importDocument(document, { 'idempotency-key': 'one' });
  expect(first.contents).toMatchObject([{ chats: counts(1, 0), files: counts(1, 0, left) }]);
  expect(await importDocument(document, { 'idempotency-key': 'one' })).toEqual(first);
  // Another key, or none, makes the import run again, so the chat and the file are now known. Two
  // requests without a key in a row show that they are not taken for a repetition. What was left
  // out is reported each time.
  for (const headers of [{ 'idempotency-key': 'two' }, {}, {}]) {
    const { contents } = await importDocument(document, headers);
    expect(contents).toMatchObject([{ chats: counts(0, 1), files: counts(0, 1, left) }]);
  }
});
