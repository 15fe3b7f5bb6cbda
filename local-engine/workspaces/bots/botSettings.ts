/*
 * Checks bot settings against one table that pairs each changeable field with its reader.
 * `readBotSettings` returns the values for a change, while `checkBot` runs the same table over a
 * stored record and drops the results, since there it matters whether a reader throws or corrects
 * the input. How strict the readers are depends on the `Input` that the caller passes.
 */
import type { Input } from '../../base/http/input';
import {
  APPROVAL_MODES,
  COMPUTERS,
  readModelSelection,
  readSentFields,
} from '../settings/settingsInput';
import type { BotSettings } from './bots';

/** Reads the settings of a bot that a person or a program can change. */
export const readBotSettings = (input: Input): Partial<BotSettings> =>
  readSentFields<BotSettings>(input, {
    name: (field) => input.text(field, { max: 120 }).trim(),
    title: (field) => input.optionalText(field, { mayBeBlank: true }),
    description: (field) => input.optionalText(field, { max: 4000, mayBeBlank: true }),
    instructions: (field) => input.optionalText(field, { max: 24_000, mayBeBlank: true }),
    color: (field) => input.optionalText(field, { max: 40 }),
    hidden: (field) => input.flag(field),
    // Null stays in the stored JSON, whereas undefined would make `JSON.stringify` drop the key.
    computer: (field) => input.optionalOneOf(field, COMPUTERS) ?? null,
    browser: (field) => input.flag(field),
    approvalMode: (field) => input.oneOf(field, APPROVAL_MODES),
    autoApprove: (field) => input.flag(field),
    // Null means all servers, so it must not reach `texts`, which for a `StoredInput` would delete
    // the field and return an empty list.
    mcpServers: (field) => (input.isNull(field) ? null : input.texts(field)),
    modelSelection: (field) => readModelSelection(input.record(field)),
    fallback: (field) => input.records(field, 5).map(readModelSelection),
    liveVoice: (field) => input.optionalText(field) ?? null,
    liveOverride: (field) => input.optionalRecord(field)?.fields ?? null,
    speakReplies: (field) => input.flag(field),
    voiceNotes: (field) => input.flag(field),
    voiceNoteEveryReply: (field) => input.optionalFlag(field) ?? null,
    voicePlaybackRate: (field) => input.optionalNumber(field, 0.25, 4) ?? null,
  });

/** Checks a stored bot, which also has settings that only the engine writes. */
export function checkBot(bot: Input): void {
  // A bot cannot do without these two, so they are read directly and not left to a table whose
  // result is partial.
  bot.text('name');
  readModelSelection(bot.record('modelSelection'));
  readBotSettings(bot);
  bot.optionalFlag('defaultBot');
  bot.optionalFlag('chiefOfStaff');
  if (!bot.has('projects')) return;
  for (const folder of bot.records('projects')) {
    folder.text('id');
    folder.text('name');
    folder.optionalText('emoji');
  }
}
