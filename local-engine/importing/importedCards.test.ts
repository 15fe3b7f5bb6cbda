import { afterEach, expect, it, vi } from 'vitest';
import { newMigrationAgent } from '../../src/engine/migration/buildDocument';
import {
  addEarlierTexts,
  markPassportDiffs,
  parseImportLedger,
  recordInLedger,
} from '../../src/engine/migration/ledger';
import type { MigrationDocument, PassportCard } from '../../src/engine/migration/migrationDocument';
import { addMemoryCards } from '../../src/engine/migration/passport';
import { expectOthersAnswered } from '../../src/engine/testSpeed';
import { TestEngine } from '../testEngine';
import { openEarlierImports } from '../testing/imports-2026/ImportingPage';

let engine: TestEngine;
afterEach(() => engine.remove());

/** Returns the lines of all memory notes of a bot, without headings and daily logs. */
const readMemory = (botId = ''): string[] =>
  engine.engine.db
    .all<{ text: string }>(
      "SELECT text FROM notes WHERE botId = ? AND path NOT LIKE 'memory/log/%' ORDER BY path",
      botId,
    )
    .flatMap(({ text }) => text.split('\n').filter((line) => line.startsWith('- ')));

/** What the private Claude of an earlier version knows after an import of the third edition. */
const expected = [
  '- Ada is allergic to nuts.',
  '- Dr. Meier is her dentist.',
  // Ada has changed this line, and deleted "Green tea" below it.
  '- She lives in Gdynia.',
  '- Likes: Old maps',
  '- Dr. Klein is her GP.',
  '- She learns Portuguese.',
];

it('asks the page for memories that an early version has not noted', async () => {
  const opened = await openEarlierImports();
  engine = opened.engine;
  engine.engine.db.exec(`
    DELETE FROM importedParts WHERE kind = 'memory';
    INSERT INTO importedParts SELECT botId, 'memory', '', '', '', '' FROM importedAgents;
    CREATE TRIGGER failure BEFORE INSERT ON importedParts
      WHEN EXISTS (SELECT 1 FROM importedParts WHERE kind = 'memory' AND version <> '')
      BEGIN SELECT RAISE(ABORT, 'The disk is full.'); END;
  `);
  // An import that fails after the first note. Each of its steps takes long enough to be stored.
  let time = 0;
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 100));
  await expect(opened.page.import('claude', 3)).rejects.toThrow();
  clock.mockRestore();
  engine.engine.db.exec('DROP TRIGGER failure');
  for (const _ of ['first', 'again']) {
    const { answer } = await opened.page.import('claude', 3);
    expect(readMemory(answer.bots[0]?.id)).toEqual(expected);
  }
});

it('completes the memories of an earlier version, and returns nothing that was deleted', async () => {
  const opened = await openEarlierImports();
  engine = opened.engine;
  const { page } = opened;
  const { answer, document } = await page.import('claude', 3);
  const states = document.agents[0]?.passport.cards.map((card) => card.diff_state);
  expect(states?.filter((state) => state === 'new')).toHaveLength(2);
  const [private_, garden] = answer.bots;
  expect(readMemory(private_?.id)).toEqual(expected);
  expect(readMemory(garden?.id)).toEqual(['- **Garden** — All about the orchard']);

  // Her other account did not get what both accounts know.
  const work = (await page.import('claudeAtWork', 3)).answer.bots[0]?.id;
  const atWork = ['- She leads the sales team.', '- Ada is allergic to nuts.'];
  expect(readMemory(work)).toEqual(atWork);

  const [, letters, , researcher] = (await page.import('grokBots', 3)).answer.bots;
  expect(readMemory(letters?.id)).toEqual(['- Пишет письма маме', '- Мама живёт в Минске']);
  // This bot was created twice, and only the first one got the memory.
  expect(readMemory(researcher?.id)).toEqual(['- Reads the trade press']);

  for (const name of ['claude', 'claudeAtWork', 'grokBots'] as const) await page.import(name, 3);
  expect([readMemory(private_?.id), readMemory(work)]).toEqual([expected, atWork]);
  expect(readMemory(letters?.id)).toHaveLength(2);
});

/** An export of ChatGPT with the memories of one or two agents. */
function createDocument(...memories: string[]): MigrationDocument {
  const agents = memories.map((text, at) => {
    const agent = newMigrationAgent(`agent ${at}`, '', `Agent ${at}`, 0);
    addMemoryCards(agent, [text], 'export');
    return agent;
  });
  const source = { platform: 'chatgpt_dots', channel: 'zip_archive', source_account: 'ada' };
  return {
    format: 'tolva.migration/v1',
    migration_id: 'mig_1',
    source,
    agents,
  } as unknown as MigrationDocument;
}

/** Removes what earlier versions did not know. */
function asEarlierVersion(document: MigrationDocument): MigrationDocument {
  for (const { passport } of document.agents) {
    passport.cards = passport.cards.map(({ former, ...card }): PassportCard => {
      const [first] = former ?? [];
      return { ...card, ...first };
    });
  }
  return document;
}

const importDocument = async (document: MigrationDocument, more = {}) => {
  const path = '/api/tolva-migration/import';
  const { body } = await engine.call<{ bots: { id: string }[] }>('POST', path, {
    document,
    ...more,
  });
  return body.bots.map(({ id }) => id);
};

it('gives one line of an earlier version to all memories that share it', async () => {
  engine = await TestEngine.start();
  const [bot] = await importDocument(asEarlierVersion(createDocument('- Nuts\n- Tea')));
  expect(readMemory(bot)).toEqual(['- Nuts', '- Tea']);
  const memory = 'Allergies:\n- Nuts\nLikes:\n- Nuts\n- Tea';
  await importDocument(createDocument(memory));
  expect(readMemory(bot)).toEqual(['- Allergies: Nuts', '- Likes: Nuts', '- Likes: Tea']);
  // Later, the same words can be a new memory.
  await importDocument(createDocument(`${memory}\nSells:\n- Nuts`));
  expect(readMemory(bot)).toContain('- Sells: Nuts');
  expect(readMemory(bot)).toHaveLength(4);
});

it('gives each bot its own choice of a memory that several have', async () => {
  engine = await TestEngine.start();
  const document = createDocument('- Nuts\n- Tea', '- Nuts\n- Tea');
  const [first, second] = document.agents.map(({ passport }) => passport.cards);
  const [nuts, tea] = first ?? [];
  if (!nuts || !tea || !second?.[0]) throw new Error('The export has no memories.');
  second[0].enabled = false;
  // Pages of earlier versions also list the cards, as if all bots had the same choice.
  const ids = await importDocument(document, { disabled_card_ids: [nuts.id, tea.id] });
  expect(ids.map(readMemory)).toEqual([['- Nuts'], []]);
  const { body } = await engine.call<MigrationDocument>('POST', '/api/tolva-migration/preview', {
    document: createDocument('- Nuts\n- Tea', '- Nuts\n- Tea'),
  });
  const states = body.agents.map(({ passport }) => passport.cards.map(({ enabled }) => enabled));
  expect(states).toEqual([
    [false, true],
    [true, true],
  ]);
});

it('follows a changed memory only where its earlier text still stands', async () => {
  engine = await TestEngine.start();
  const ledger = parseImportLedger(null);
  const importReviewed = async (...texts: string[]) => {
    const document = addEarlierTexts(createDocument(texts.join('\n\n')), ledger);
    const path = '/api/tolva-migration/preview';
    const { body } = await engine.call<MigrationDocument>('POST', path, { document });
    const reviewed = markPassportDiffs(body, ledger);
    const [bot = ''] = await importDocument(reviewed);
    recordInLedger(ledger, reviewed, { now: 1 });
    const cards = reviewed.agents[0]?.passport.cards ?? [];
    return { bot, states: cards.map((card) => `${card.diff_state} ${card.enabled}`) };
  };
  const rest = 'word '.repeat(200).trim();
  const { bot } = await importReviewed(
    'Ada paints. Oil.',
    'Tea.',
    `**Cats**\n\nMiso is ill. ${rest}`,
  );
  engine.engine.db.run("UPDATE notes SET text = REPLACE(text, '- Ada paints. Oil.', '')");
  const { states } = await importReviewed(
    'Ada paints. Ink.',
    'Tea.',
    `**Cats**\n\nMiso is ill. Call the vet. ${rest}`,
  );
  expect(states).toEqual(['updated false', 'unchanged false', 'updated true']);
  expect(readMemory(bot)).toEqual(['- Tea.', `- Cats: Miso is ill. Call the vet. ${rest}`]);
  const again = await importReviewed('Ada paints. Gold.', '**Animals**\n\nMiso is ill. Call Ida.');
  expect(again.states).toEqual(['updated false', 'updated true']);
  expect(readMemory(bot)).toEqual(['- Tea.', '- Animals: Miso is ill. Call Ida.']);
});

it('follows a changed memory that another device has imported', async () => {
  engine = await TestEngine.start();
  const [bot = ''] = await importDocument(createDocument('Ada paints. Oil.\n\nTea.'));
  const review = async (text: string) => {
    const document = createDocument(text);
    const path = '/api/tolva-migration/preview';
    const { body } = await engine.call<MigrationDocument>('POST', path, { document });
    await importDocument(body);
    const cards = body.agents[0]?.passport.cards ?? [];
    return cards.map((card) => [card.diff_state, card.enabled, card.existing_body]);
  };
  expect(await review('Ada paints. Ink.\n\nTea.')).toEqual([
    ['updated', true, 'Ada paints. Oil.'],
    ['unchanged', false, undefined],
  ]);
  expect(readMemory(bot)).toEqual(['- Ada paints. Ink.', '- Tea.']);
  engine.engine.db.run("UPDATE notes SET text = REPLACE(text, '- Ada paints. Ink.', '')");
  expect(await review('Ada paints. Gold.')).toEqual([['updated', false, '']]);
  expect(await review('Ada paints. Oil.')).toEqual([['unchanged', false, undefined]]);
  expect(readMemory(bot)).toEqual(['- Tea.']);
});

it('keeps all changed memories, also if their note has no room for them', async () => {
  engine = await TestEngine.start();
  const createMemories = (length: number) => {
    const document = createDocument('- Tea');
    const [agent] = document.agents;
    const [card] = agent?.passport.cards ?? [];
    if (!agent || !card) throw new Error('The export has no memories.');
    agent.passport.cards = Array.from({ length: 110 }, (_, at) => {
      const body = `Fact ${at}: ${'tea '.repeat(length / 4)}`;
      return { ...card, id: `${at} ${length}`, title: `Fact ${at}`, body, former: [] };
    });
    return document;
  };
  await importDocument(createMemories(1600));
  const path = '/api/tolva-migration/preview';
  const { body } = await engine.call('POST', path, { document: createMemories(3200) });
  const [bot] = await importDocument(body as unknown as MigrationDocument);
  const lengths = readMemory(bot).map((line) => line.length);
  expect(lengths).toHaveLength(110);
  expect(Math.min(...lengths)).toBeGreaterThan(3200);
});

it('reads no daily logs, of which a bot can have many years', async () => {
  engine = await TestEngine.start();
  const document = createDocument('- Nuts\n- Tea');
  const [bot = ''] = await importDocument(document);
  const { db } = engine.engine;
  const log = '- 10:00 talked about the garden\n'.repeat(1000);
  db.transaction(() => {
    const sql = 'INSERT INTO notes (botId, path, text, modifiedAt) VALUES (?, ?, ?, 0)';
    for (let day = 0; day < 3000; day++) db.run(sql, bot, `memory/log/${day}.md`, log);
  });
  await expectOthersAnswered(() => importDocument(document));
  expect(readMemory(bot)).toEqual(['- Nuts', '- Tea']);
});
