/*
 * Checks the way from pasted text to a summarized package, using a shared Grok Bot export as
 * input. The first test follows the result on into packageToMigration, because the cards shown to
 * the user are built there. The others cover the rejected inputs and the redaction of secrets.
 */
import { expect, test } from 'vitest';
import type { AgentPackage } from '../../engine/migration/agentPackage';
import { packageToMigration } from '../../engine/migration/packageToMigration';
import { grokBotExport } from '../testing/grokBotExport';
import { EXPORT_TEXT_LIMIT, readAgentExportText } from './readAgentExportText';

test('converts a Grok Bot export to a package with disabled routines', () => {
  const summary = readAgentExportText(
    `Here it is:\n\`\`\`json\n${JSON.stringify(grokBotExport)}\n\`\`\``,
  );
  const { package: content } = summary.document as AgentPackage;
  // The array lengths are compared as well, so an additional agent would fail here.
  expect(content.agents).toMatchObject([
    { key: 'ada', skills: ['mail'], connections: ['notes'] },
    { key: 'grok-bot-2' },
  ]);
  const memory = content.agents[0]?.seed?.memory ?? {};
  expect(memory['MEMORY.md']).toBe(
    '# Notes from Grok Bot\n\n## What I remember\n\n- Likes tea\n- Has a cat\n',
  );
  // A routine without a schedule is kept as a memory file, and it must not appear among the
  // routines checked below.
  expect(memory['memory/grok-bot-event-routines.md']).toContain('- Trigger: event');
  const [ada] = packageToMigration({ ...summary.document }, 'grok_bot').agents;
  expect(ada?.passport.cards.map(({ body }) => body)).toEqual([
    'Likes tea',
    'Has a cat',
    'On mail; Trigger: event; Answer',
  ]);
  expect(content.routines).toMatchObject([
    {
      key: 'ada-morning',
      schedule: { expression: '0 9 * * *', timeZone: 'Europe/Berlin' },
      enabledAfterInstall: false,
    },
  ]);
  expect(content.connections).toMatchObject([
    { mcp: { transport: 'sse', url: 'https://notes.example/sse' } },
  ]);
  // The slice leaves room for a redaction warning, which is added after those of the converter.
  expect(summary.warnings.slice(0, 2)).toEqual([
    'Ada: event-based or unreadable schedules were saved to memory but not activated.',
    'Ада: connections require setup again; addresses containing secrets were not transferred.',
  ]);
  expect(summary.agents[0]).toEqual({ name: 'Ada', skills: 1, routines: 1, memories: 2 });
});

// Each text passes the checks before its own and fails at a different one. The last is too long by
// just the JSON around the name.
test.each([
  ['', /Choose a file or paste/],
  ['[1]', /not an array/],
  ['Sorry, I cannot do that.', /Could not parse/],
  ['{"a":1}', /does not look like/],
  [JSON.stringify({ ...grokBotExport, version: 2 }), /newer Grok Bot version/],
  [`{"bots":[{"name":"${'x'.repeat(EXPORT_TEXT_LIMIT)}"}]}`, /over 4 MB/],
])('explains why a text cannot be imported: %.30s', (text, expected) => {
  expect(() => readAgentExportText(text)).toThrow(expected);
});

test('redacts and counts the secrets of a pasted package', () => {
  const text = 'Sure! {"bots":[{"key":"a","name":"Ada","apiToken":"abc"}]} Anything else?';
  const { sourceLabel, warnings, document } = readAgentExportText(text);
  expect(sourceLabel).toBe('Agent package');
  // The count is read from the last warning, so redaction has to append its message after all
  // others.
  expect(warnings.at(-1)).toContain('Hidden secret values: 1');
  expect(JSON.stringify(document)).not.toContain('abc');
});
