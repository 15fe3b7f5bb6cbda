import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseAst } from 'rolldown/parseAst';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..', '..');

/**
 * The patterns in these files read only short texts: addresses, names, a line of a setting, the
 * user's request in a message.
 */
const filesWithShortInput = [
  'local-engine/bot/practice/routineIntents.ts',
  'local-engine/bot/practice/serverIntent.ts',
  'local-engine/bot/practice/chatIntents.ts',
  'local-engine/bot/tools/normalizeSchema.ts',
  'local-engine/bot/turn/formatModelFailure.ts',
  'local-engine/bot/turn/threadTitle.ts',
  'local-engine/workspaces/files/office/workbook.ts',
  'local-engine/people/inviteByCommand.ts',
  'local-engine/integrations/browser/sensitiveLabels.ts',
  'local-engine/integrations/computers/openSsh.ts',
  'local-engine/integrations/connectors/sendMutation.ts',
  'local-engine/integrations/models/helperProviders.ts',
  'local-engine/integrations/models/modelServer.ts',
  'local-engine/integrations/models/ollama.ts',
  'local-engine/integrations/models/imageServices.ts',
  'local-engine/integrations/models/textToSpeech/openai.ts',
  'local-engine/integrations/models/textToSpeech/systemVoice.ts',
  'local-engine/integrations/voice/liveService.ts',
  'local-engine/integrations/voice/speechToTextServices.ts',
  'local-engine/routes/email.ts',
  'src/engine/client/addresses.ts',
  'src/engine/migration/text.ts',
  'src/i18n/messageText.ts',
];

const repeatedPieces = [
  ...[' ', '\t', '\n', '\r\n', '\n\t', '-', '/', '.', '=', '!', '*', '_', '#', '<', '>', '|', '`'],
  ...[
    '~',
    '"',
    "'",
    '(',
    '[',
    '{',
    '\\',
    '&',
    ':',
    ',',
    '?',
    '»',
    '–',
    'a',
    'A',
    '0',
    'ф',
    'a ',
    'a.',
  ],
  ...[
    'a-',
    '@a.',
    '0 ',
    '[a](',
    '![](',
    '<a ',
    '<h1>',
    '<!--',
    'a="',
    '```\n',
    '| a ',
    '|\n',
    '\n- ',
  ],
];
/** The short texts come first, because some patterns would take hours for a long one. */
const texts = [1500, 12_000].flatMap((length) =>
  repeatedPieces.flatMap((piece) => {
    const text = piece.repeat(length / piece.length);
    return [text, `x${text}\0`, `${text}x\n`];
  }),
);
/** Returns the processor time in microseconds, which a busy machine hardly changes. */
function measureCost(pattern: RegExp, text: string): number {
  const before = process.cpuUsage();
  text.replace(pattern, '');
  const { user, system } = process.cpuUsage(before);
  return user + system;
}

/**
 * A pattern is slow only if all attempts are slow, because the first ones include its
 * compilation.
 */
const attempts = [1, 2, 3];
/** Slightly less than the cost of a pattern with quadratic time on this machine. */
const MAX_COST = 0.6 * Math.min(...attempts.map(() => measureCost(/x+\0/, 'x'.repeat(12_000))));

const isSlow = (pattern: RegExp, text: string): boolean =>
  attempts.every(() => measureCost(pattern, text) > MAX_COST);

interface Node {
  [key: string]: unknown;
}

function findPatterns(node: unknown): RegExp[] {
  if (typeof node !== 'object' || node === null) return [];
  const { regex, ...parts } = node as Node & { regex?: { pattern: string; flags: string } };
  const own = regex ? [new RegExp(regex.pattern, regex.flags)] : [];
  return [...own, ...Object.values(parts).flatMap(findPatterns)];
}

test('no regular expression takes quadratic time on long untrusted text', () => {
  const slow: string[] = [];
  for (const folder of ['local-engine', 'src/engine', 'src/i18n']) {
    for (const name of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
      const file = `${folder}/${name.replaceAll('\\', '/')}`;
      const isRead = /\.ts$/.test(file) && !/\.test\.ts$|\/testing\/|\/test[A-Z]/.test(file);
      if (!isRead || filesWithShortInput.includes(file)) continue;
      const code = parseAst(readFileSync(join(root, file), 'utf8'), { lang: 'ts' });
      for (const pattern of findPatterns(code)) {
        if (texts.some((text) => isSlow(pattern, text))) slow.push(`${file} ${pattern}`);
      }
    }
  }
  expect(slow).toEqual([]);
});
