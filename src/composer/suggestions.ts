/*
 * Builds the entries that the composer offers after "/" and "@". Commands carry a `run` callback,
 * while skills, bots and files carry the text to insert. Both lists are computed afresh from the
 * arguments, and entries of one group stay next to each other. Matching against the typed query
 * does not happen here.
 */
import { emitPageEvent } from '../engine/pageEvents';
import type { Attachment, Bot, Message } from '../engine/records/types';
import type { Skill } from '../engine/records/workspaceTypes';
import { cleanDisplayName } from '../i18n/botText';
import { translate } from '../i18n/translate';
import { formatShortcut } from '../shell/device/formatShortcut';
import type { SuggestionItem } from './popup/useComposerPopover';

const mostFiles = 40;
const hintLength = 80;

/** How a bot or file is named inside a message. */
export function mentionToken(name: string): string {
  const bare = name.replace(/["\r\n]/g, '').trim();
  return /\s/.test(bare) ? `@"${bare}"` : `@${bare}`;
}

/**
 * The optional callbacks decide whether their commands are offered at all.
 */
export interface SlashWays {
  onAttach: () => void;
  onTeach: () => void;
  onConnectApps?: () => void;
  onOpenSkills?: () => void;
}

/** What "/" offers: the composer's commands, then the skills that are switched on. */
export function slashSuggestions(skills: Skill[], ways: SlashWays): SuggestionItem[] {
  // Returns a list of one entry or none, so that the caller can spread it and a command without a
  // callback disappears.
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
  const find = () => emitPageEvent('tolva:find-in-chat-590');
  return [
    ...command('find', 'найти', 'Найти в этом чате · ⌘F', find),
    ...command('skills', 'навыки', 'Открыть навыки бота', ways.onOpenSkills),
    ...command('apps', 'приложения', 'Подключить приложения', ways.onConnectApps),
    ...command('attach', 'файл', 'Прикрепить файл', ways.onAttach),
    ...command('teach', 'научить', 'Научить бота новому', ways.onTeach),
    ...skills
      .filter((skill) => skill.enabled && skill.name)
      .map(({ name, description }): SuggestionItem => {
        // Cut after cleaning, so the limit applies to the text that is shown. An empty hint is
        // left out of the entry below.
        const hint = cleanDisplayName(description).slice(0, hintLength);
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

/** The thread's files, newest first, each name once. */
function filesOf(messages: Message[]): Attachment[] {
  // A map keeps the order of insertion. Since the newest message is read first, the first file
  // stored under a name is the latest one.
  const files = new Map<string, Attachment>();
  for (const { attachments = [] } of messages.toReversed()) {
    // Checked between messages only, so the files of one message stay together. With 39 files
    // found, a message with 3 new names still brings the list to 42.
    if (files.size >= mostFiles) break;
    for (const file of attachments) if (!files.has(file.name)) files.set(file.name, file);
  }
  return [...files.values()];
}

/** What "@" offers: the other bots, then the files of the thread. */
export const mentionSuggestions = (
  bots: Bot[],
  selectedBotId: string | undefined,
  messages: Message[],
): SuggestionItem[] => [
  ...bots
    .filter((bot) => bot.id !== selectedBotId && bot.name)
    .map((bot): SuggestionItem => {
      // The mention is built from the cleaned name, so the inserted text matches the label.
      const label = cleanDisplayName(bot.name);
      return { id: `bot:${bot.id}`, group: 'bot', label, insert: mentionToken(label) };
    }),
  ...filesOf(messages).map(
    ({ name, path }): SuggestionItem => ({
      id: `file:${path || name}`,
      group: 'file',
      label: name,
      insert: mentionToken(name),
    }),
  ),
];
