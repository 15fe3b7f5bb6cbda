/*
 * Runs converted exports through one import ledger and checks what counts as added, updated or
 * unchanged on a later import. Recording changes the ledger, whereas marking only compares a
 * document with it, so the order of the calls decides each expected result.
 */
import { expect, test } from 'vitest';
import { convertClaudeExport } from '../../migration/converters/claude';
import { writeZip } from '../../migration/testing/writeZip';
import { newMigrationAgent } from './buildDocument';
import { listLedgerRecords, markPassportDiffs, parseImportLedger, recordInLedger } from './ledger';
import type { MigrationDocument } from './migrationDocument';
import { addMemoryCards } from './passport';

test('recognizes messages and notes that were imported before', async () => {
  // The text goes into both a message with an id and the memory, so changing it affects both. The
  // second message has no id and stays the same.
  const chat = (text: string) =>
    convertClaudeExport(
      writeZip([
        {
          name: 'conversations.json',
          content: JSON.stringify([
            { uuid: 'c', chat_messages: [{ uuid: 'm', sender: 'human', text }, { text: 'old' }] },
          ]),
        },
        { name: 'memories.json', content: JSON.stringify({ memory: `Tea. ${text}` }) },
      ]),
      5000,
    );
  const ledger = parseImportLedger('{"v":2}');
  const record = async (text: string) => recordInLedger(ledger, await chat(text), { now: 7 });
  expect(await record('One')).toMatchObject({ added: 2, total_in_archive: 2 });
  const [before] = markPassportDiffs(await chat('Two'), ledger).agents;
  expect(before?.passport.cards[0]).toMatchObject({
    diff_state: 'updated',
    existing_body: 'Tea. One',
    enabled: true,
  });
  // The engine also knows what other devices have imported.
  const reviewed = await chat('Two');
  const [card] = reviewed.agents[0]?.passport.cards ?? [];
  // Stands for a card that was already marked and switched off. By this ledger alone it would be
  // "updated", since only "One" is recorded, yet the existing mark must survive.
  Object.assign(card ?? {}, { diff_state: 'unchanged', enabled: false });
  const [kept] = markPassportDiffs(reviewed, ledger).agents;
  expect(kept?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  // A trailing line break does not count as a change.
  expect(await record('One\r\n')).toMatchObject({ unchanged: 2, added: 0 });
  expect(await record('Two')).toMatchObject({ updated: 1, unchanged: 1, total_in_archive: 2 });
  // The ledger goes through JSON here, as it must still recognize the memory after being stored.
  const [after] = markPassportDiffs(
    await chat('Two'),
    parseImportLedger(JSON.stringify(ledger)),
  ).agents;
  expect(after?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  expect(listLedgerRecords(ledger)).toMatchObject([
    { record_id: 'claude_duet:claude-main', messages_in_archive: 2, last_synced_at: 7 },
  ]);
});

/**
 * Fills in only the platform and the agent; the cast hides that all other document fields are
 * undefined.
 */
const createDocument = (...texts: string[]) => {
  const agent = newMigrationAgent('chatgpt', '', 'ChatGPT', 0);
  addMemoryCards(agent, texts, 'export');
  const source = { platform: 'chatgpt_dots' };
  return { source, agents: [agent] } as unknown as MigrationDocument;
};

test('calls a memory updated only if its earlier text is gone from the export', () => {
  const ledger = parseImportLedger(null);
  const bank = 'My bank is in Bonn.';
  recordInLedger(ledger, createDocument(`${bank} Pay rent.`, 'Dr. Meier helps.'), { now: 1 });
  const mark = (...texts: string[]) =>
    markPassportDiffs(createDocument(...texts), ledger).agents[0]?.passport.cards.map(
      (card) => card.existing_body ?? card.diff_state,
    );
  // The rent text is still present, so the other bank memory is new despite its equal first
  // sentence. Sharing just "Dr." does not make Klein an update of Meier.
  expect(mark(`${bank} Pay rent.`, `${bank} Never call.`, 'Dr. Klein helps.')).toEqual([
    'unchanged',
    'new',
    'new',
  ]);
  // Both texts resemble the lost one, but only the first may replace it.
  expect(mark(`${bank} Never call.`, `${bank} Ask Ida.`)).toEqual([`${bank} Pay rent.`, 'new']);
  // A heading above the text does not prevent the match.
  expect(mark(`## Money\n${bank} Never call.`)).toEqual([`${bank} Pay rent.`]);
});
