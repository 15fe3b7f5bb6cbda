/*
 * Checks the round trip of a Grok Bot export: it is read into a package, converted to a migration
 * document, and built into a package again with some memory cards switched off.
 */
import { expect, test } from 'vitest';
import { packageToMigration } from '../../engine/migration/packageToMigration';
import { grokBotExport } from '../testing/grokBotExport';
import { migrationToPackage } from './migrationToPackage';
import { readAgentExportText } from './readAgentExportText';

test('keeps agents, routines and connections when a reviewed package is rebuilt', () => {
  const { document } = readAgentExportText(JSON.stringify(grokBotExport));
  const reviewed = packageToMigration(
    document as Record<string, unknown>,
    'grok_bot',
    undefined,
    5,
  );
  // Switches off all cards of the first agent except its first one. The total of two saved cards
  // therefore means that the second agent contributes one, and its notes file must report one
  // note.
  const off = new Set(reviewed.agents[0]?.passport.cards.slice(1).map(({ id }) => id));
  const { saved, skipped, document: again } = migrationToPackage(reviewed, off);
  expect([saved, skipped]).toEqual([2, off.size]);
  expect(again.package).toMatchObject({
    id: `grok-bot-${reviewed.migration_id.slice(4, 12)}`,
    agents: [{ key: 'ada', skills: ['mail'], connections: ['notes'] }, { key: 'grok-bot-2' }],
    routines: [{ agent: 'ada', schedule: { expression: '0 9 * * *' } }],
    connections: [{ key: 'notes' }],
  });
  const [path] = Object.keys(again.package.agents[0]?.seed?.memory ?? {});
  expect(path).toBe('memory/migration-passport-grok-bot-ada.md');
  expect(again.package.agents[0]?.seed?.memory['MEMORY.md']).toContain(`${path} (1 notes)`);
});
