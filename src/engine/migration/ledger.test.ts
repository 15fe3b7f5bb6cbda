import { expect, test } from 'vitest';
import { convertClaudeExport } from '../../migration/converters/claude';
import { writeZip } from '../../migration/testing/writeZip';
import { listLedgerRecords, markPassportDiffs, parseImportLedger, recordInLedger } from './ledger';

test('recognizes messages and notes that were imported before', async () => {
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
  Object.assign(card ?? {}, { diff_state: 'unchanged', enabled: false });
  const [kept] = markPassportDiffs(reviewed, ledger).agents;
  expect(kept?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  expect(await record('One\r\n')).toMatchObject({ unchanged: 2, added: 0 });
  expect(await record('Two')).toMatchObject({ updated: 1, unchanged: 1, total_in_archive: 2 });
  const [after] = markPassportDiffs(
    await chat('Two'),
    parseImportLedger(JSON.stringify(ledger)),
  ).agents;
  expect(after?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  expect(listLedgerRecords(ledger)).toMatchObject([
    { record_id: 'claude_duet:claude-main', messages_in_archive: 2, last_synced_at: 7 },
  ]);
});
