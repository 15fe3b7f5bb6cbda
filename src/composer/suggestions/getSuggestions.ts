/*
 * Supplies the suggestion list with its entries: commands and skills for "/", bots and files for
 * "@". The functions keep no state and read only their arguments, so the caller has to call them
 * again when skills, bots or messages change. An entry with `run` performs an action, and one with
 * `insert` replaces the typed trigger. The order of the results matters, because ranking keeps it
 * for equal matches.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import type { Attachment, Bot, Message } from '../../engine/records/types';
import type { Skill } from '../../engine/records/workspaceTypes';
import { cleanDisplayName } from '../../i18n/botText';
import { translate } from '../../i18n/translate';
import { formatShortcut } from '../../shell/device/formatShortcut';
import type { SuggestionItem } from './useComposerPopover';

/**
 * Once this many names are collected, no older message is read. The last message read may push the
 * total above it.
 */
const maxFiles = 40;
const maxHintLength = 80;

/** Formats the name of a bot or file as a mention. */
export function mentionToken(name: string): string {
  const bare = name.replace(/["\r\n]/g, '').trim();
  return /\s/.test(bare) ? `@"${bare}"` : `@${bare}`;
}

/**
 * A caller that omits an optional callback hides the matching command.
 */
export interface SlashCommands {
  onAttach: () => void;
  onTeach: () => void;
  onConnectApps?: () => void;
  onOpenSkills?: () => void;
}

/** Returns the suggestions for "/": the commands of the composer, then the enabled skills. */
export function getSlashSuggestions(skills: Skill[], commands: SlashCommands): SuggestionItem[] {
  // The result is an array so that a missing `run` adds nothing to the list when it is spread.
  // Label and hint are translated here, and the shortcut in the hint is formatted after the
  // translation.
  const command = (id: string, label: string, hint: string, run?: () => void): SuggestionItem[] =>
    run
      ? [
          {
            id,
            group: 'command',
            label: translate(label),
            hint: formatShortcut(translate(hint)),
            run,
          },
        ]
      : [];
  // Search needs no callback from the caller, because it is requested through a page event. The
  // command is therefore present in each list.
  const find = () => emitPageEvent('tolva:find-in-chat-590');
  return [
    ...command('find', 'найти', 'Найти в этом чате · ⌘F', find),
    ...command('skills', 'навыки', 'Открыть навыки бота', commands.onOpenSkills),
    ...command('apps', 'приложения', 'Подключить приложения', commands.onConnectApps),
    ...command('attach', 'файл', 'Прикрепить файл', commands.onAttach),
    ...command('teach', 'научить', 'Научить бота новому', commands.onTeach),
    ...skills
      .filter((skill) => skill.enabled && skill.name)
      .map(({ name, description }): SuggestionItem => {
        // May be empty after cleaning. The spread below then omits `hint` instead of setting it to
        // an empty string.
        const hint = cleanDisplayName(description).slice(0, maxHintLength);
        return {
          id: `skill:${name}`,
          group: 'skill',
          label: cleanDisplayName(name),
          ...(hint && { hint }),
          insert: `/${name.replace(/\s+/g, '-')}`,
        };
      }),
  ];
}

/** Lists the files of the thread, newest first and without duplicate names. */
function listThreadFiles(messages: Message[]): Attachment[] {
  // Keyed by name, because a mention contains only the name and could not tell two files with the
  // same name apart.
  const files = new Map<string, Attachment>();
  for (const { attachments = [] } of messages.toReversed()) {
    if (files.size >= maxFiles) break;
    // Skipping known names keeps the newer file: if `x.txt` is in an old and a new message, the
    // new path stays.
    for (const file of attachments) if (!files.has(file.name)) files.set(file.name, file);
  }
  return [...files.values()];
}

/** Returns the suggestions for "@": the other bots, then the files of the thread. */
export const mentionSuggestions = (
  bots: Bot[],
  selectedBotId: string | undefined,
  messages: Message[],
): SuggestionItem[] => [
  ...bots
    .filter((bot) => bot.id !== selectedBotId && bot.name)
    .map((bot): SuggestionItem => {
      // Cleaned once and used for both the label and the mention, so the user gets the name that
      // was shown.
      const label = cleanDisplayName(bot.name);
      return { id: `bot:${bot.id}`, group: 'bot', label, insert: mentionToken(label) };
    }),
  ...listThreadFiles(messages).map(
    ({ name, path }): SuggestionItem => ({
      id: `file:${path || name}`,
      group: 'file',
      label: name,
      insert: mentionToken(name),
    }),
  ),
];
