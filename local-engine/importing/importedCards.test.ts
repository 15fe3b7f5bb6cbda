/*
 * Follows memory cards through preview, import and sync, and checks which lines end up in the
 * notes of the bots. The tests build small exports whose agents keep the same ids, so that a
 * second import meets the bots of the first. The review that a user makes between preview and
 * import is played by setting the flags of the cards. Each test has to start its own engine, which
 * is removed after it.
 */
import { afterEach, expect, it } from 'vitest';
import { newMigrationAgent } from '../../src/engine/migration/buildDocument';
import {
  addEarlierTexts,
  markPassportDiffs,
  parseImportLedger,
  recordInLedger,
} from '../../src/engine/migration/ledger';
import type { MigrationDocument } from '../../src/engine/migration/migrationDocument';
import { addMemoryCards } from '../../src/engine/migration/passport';
import { expectOthersAnswered } from '../../src/engine/testSpeed';
import { TestEngine } from '../testEngine';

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

/** An export of ChatGPT with the memories of one or two agents. */
function createDocument(...memories: string[]): MigrationDocument {
  // The ids come from the position alone. Two documents with the same number of memories therefore
  // name the same agents, whatever their texts are.
  const agents = memories.map((text, at) => {
    const agent = newMigrationAgent(`agent ${at}`, '', `Agent ${at}`, 0);
    // The text becomes several cards: the tests expect one for each list item or paragraph.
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

const importDocument = async (document: MigrationDocument, more = {}) => {
  const path = '/api/tolva-migration/import';
  const { body } = await engine.call<{ bots: { id: string }[] }>('POST', path, {
    document,
    ...more,
  });
  return body.bots.map(({ id }) => id);
};

it('gives each bot its own choice of a memory that several have', async () => {
  engine = await TestEngine.start();
  const document = createDocument('- Nuts\n- Tea', '- Nuts\n- Tea');
  const [first, second] = document.agents.map(({ passport }) => passport.cards);
  const [nuts, tea] = first ?? [];
  if (!nuts || !tea || !second?.[0]) throw new Error('The export has no memories.');
  second[0].enabled = false;
  // Pages of earlier versions also list the cards, as if all bots had the same choice.
  const ids = await importDocument(document, { disabled_card_ids: [nuts.id, tea.id] });
  // The list names both memories. “Nuts” is switched off on the card of the second bot only, so
  // the cards decide and the first bot keeps it. “Tea” is enabled on both cards, so the list
  // decides and neither bot gets it.
  expect(ids.map(readMemory)).toEqual([['- Nuts'], []]);
  const { body } = await engine.call<MigrationDocument>('POST', '/api/tolva-migration/preview', {
    document: createDocument('- Nuts\n- Tea', '- Nuts\n- Tea'),
  });
  // A memory that the bot already has comes switched off, here only “Nuts” of the first bot. What
  // was refused is offered again, because the user reviews a preview.
  const states = body.agents.map(({ passport }) => passport.cards.map(({ enabled }) => enabled));
  expect(states).toEqual([
    [false, true],
    [true, true],
  ]);
  // “Add what's new” has no review, so it does not bring what was refused.
  const newer = createDocument('- Nuts\n- Tea\n- Cats', '- Nuts\n- Tea');
  await engine.call('POST', '/api/tolva-migration/sync', { document: newer });
  expect(ids.map(readMemory)).toEqual([['- Nuts', '- Cats'], []]);
});

it('brings a changed memory beside the old one, and a deleted one only if the user wants it', async () => {
  engine = await TestEngine.start();
  const ledger = parseImportLedger(null);
  // Plays one full round: add the earlier texts from the ledger, preview, mark the differences,
  // choose, import and record. The states are read before the choice, so they show what the user
  // would see first.
  const importReviewed = async (texts: string[], wanted = '') => {
    const document = addEarlierTexts(createDocument(texts.join('\n\n')), ledger);
    const path = '/api/tolva-migration/preview';
    const { body } = await engine.call<MigrationDocument>('POST', path, { document });
    const reviewed = markPassportDiffs(body, ledger);
    const cards = reviewed.agents[0]?.passport.cards ?? [];
    const states = cards.map((card) => [card.diff_state, card.enabled, card.existing_body]);
    // This only switches cards on. The card with the wanted text joins those that are enabled
    // already, and the empty default matches none of them.
    for (const card of cards) card.enabled ||= card.body === wanted;
    const [bot = ''] = await importDocument(reviewed);
    // Recorded after the import, so that the next round compares its texts with this one.
    recordInLedger(ledger, reviewed, { now: 1 });
    return { states, memory: readMemory(bot) };
  };
  await importReviewed(['Ada paints. Oil.', 'Tea.', 'Chess.']);
  // Plays a user who edits the note. The line “Tea.” is gone from the bot, while the ledger still
  // knows it.
  engine.engine.db.run("UPDATE notes SET text = REPLACE(text, '- Tea.', '- Coffee.')");
  const newer = ['Ada paints. Ink.', 'Tea.', 'Chess.'];
  // The changed text is enabled and goes to the end, and its old line stays. “Tea.” counts as
  // unchanged in the export, so it stays off and the edit is respected.
  expect(await importReviewed(newer)).toEqual({
    states: [
      ['updated', true, 'Ada paints. Oil.'],
      ['unchanged', false, undefined],
      ['unchanged', false, undefined],
    ],
    memory: ['- Ada paints. Oil.', '- Coffee.', '- Chess.', '- Ada paints. Ink.'],
  });
  const all = ['- Ada paints. Oil.', '- Coffee.', '- Chess.', '- Ada paints. Ink.', '- Tea.'];
  // The second time, it is there already.
  for (const _ of ['first', 'again'])
    expect((await importReviewed(newer, 'Tea.')).memory).toEqual(all);
  // “Chess.” was never removed from the notes, so asking for it adds no second line.
  expect((await importReviewed(newer, 'Chess.')).memory).toEqual(all);
});

it('reads no daily logs, of which a bot can have many years', async () => {
  engine = await TestEngine.start();
  const document = createDocument('- Nuts\n- Tea');
  const [bot = ''] = await importDocument(document);
  const { db } = engine.engine;
  const log = '- 10:00 talked about the garden\n'.repeat(1000);
  // The logs go straight into the table, 3,000 of 32,000 bytes each, which makes 96 million bytes.
  // An import that read them all would keep other requests waiting.
  db.transaction(() => {
    const sql = 'INSERT INTO notes (botId, path, text, modifiedAt) VALUES (?, ?, ?, 0)';
    for (let day = 0; day < 3000; day++) db.run(sql, bot, `memory/log/${day}.md`, log);
  });
  // The same document again, so the import has to look at the existing notes to recognise its
  // memories. They must not appear twice afterwards.
  await expectOthersAnswered(() => importDocument(document));
  expect(readMemory(bot)).toEqual(['- Nuts', '- Tea']);
});
