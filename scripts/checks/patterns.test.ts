import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { parseAst } from 'rolldown/parseAst';
import { expect, test } from 'vitest';

const root = join(import.meta.dirname, '..', '..');

/** These read only what is short: addresses, names, a line of a setting, the wish of a message. */
const short = [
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
  'local-engine/sharing/protectedFiles.ts',
  'src/engine/client/addresses.ts',
  'src/engine/migration/text.ts',
  'src/i18n/messageText.ts',
];

const repeated = [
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
/** The short ones come first: some patterns would take hours over a long one. */
const texts = [1500, 12_000].flatMap((length) =>
  repeated.flatMap((piece) => {
    const text = piece.repeat(length / piece.length);
    return [text, `x${text}\0`, `${text}x\n`];
  }),
);
/** What the processor does for it, in microseconds: a busy machine takes longer, and not more. */
function costOf(pattern: RegExp, text: string): number {
  const before = process.cpuUsage();
  text.replace(pattern, '');
  const { user, system } = process.cpuUsage(before);
  return user + system;
}

/** The least of several, because the first looks also make the pattern ready. */
const tries = [1, 2, 3];
/** Somewhat less than on this machine a pattern costs that reads on from each character. */
const MOST = 0.6 * Math.min(...tries.map(() => costOf(/x+\0/, 'x'.repeat(12_000))));

const isSlow = (pattern: RegExp, text: string): boolean =>
  tries.every(() => costOf(pattern, text) > MOST);

interface Node {
  [key: string]: unknown;
}

function patternsIn(node: unknown): RegExp[] {
  if (typeof node !== 'object' || node === null) return [];
  const { regex, ...parts } = node as Node & { regex?: { pattern: string; flags: string } };
  const own = regex ? [new RegExp(regex.pattern, regex.flags)] : [];
  return [...own, ...Object.values(parts).flatMap(patternsIn)];
}

test('no pattern stands still over a long text that a stranger has written', () => {
  const slow: string[] = [];
  for (const folder of ['local-engine', 'src/engine', 'src/i18n']) {
    for (const name of readdirSync(join(root, folder), { recursive: true, encoding: 'utf8' })) {
      const file = `${folder}/${name.replaceAll('\\', '/')}`;
      const isRead = /\.ts$/.test(file) && !/\.test\.ts$|\/testing\/|\/test[A-Z]/.test(file);
      if (!isRead || short.includes(file)) continue;
      const code = parseAst(readFileSync(join(root, file), 'utf8'), { lang: 'ts' });
      for (const pattern of patternsIn(code)) {
        if (texts.some((text) => isSlow(pattern, text))) slow.push(`${file} ${pattern}`);
      }
    }
  }
  expect(slow).toEqual([]);
});
