/*
 * Reads the bots in the source folder and gives them the forms that the import works with.
 * readSourceBot takes only the record and the file names; readSourceAgent and readSourceChats load
 * memory and chats from there when they are asked for, so listing bots opens no chat. Files are
 * reached through SourceFolder, which answers with an empty value or null where one is missing.
 */
import { newMigrationAgent, sourceAccountId } from '../../../src/engine/migration/buildDocument';
import type {
  ImportedConnection,
  ImportedRoutine,
  ImportedSkill,
  MigrationAgent,
} from '../../../src/engine/migration/document';
import { addMemoryCards } from '../../../src/engine/migration/passport';
import { parseCron } from '../../../src/engine/parseCron';
import { type Fields, recordsIn, textIn } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { AgentKey } from '../importedAgents';
import type { SourceFolder } from './sourceFolder';

/** A bot as it stands in the predecessor's folder. */
export interface SourceBot {
  /**
   * The name of its folder under bots, not a field of its record.
   */
  id: string;
  fields: Fields;
  routines: ImportedRoutine[];
  /** The names of the files with its chats, and of those with its days. */
  chats: string[];
  days: string[];
}

/**
 * Imported bots are noted and found again by this key, so the same account and id must give the
 * same one. previewMove passes an empty id just to learn the owner.
 */
export const keyInSource = ({ head }: SourceFolder, agentId: string): AgentKey => ({
  platform: 'openkova_local',
  owner: sourceAccountId(textIn(head, 'account')),
  agentId,
});

/**
 * Without a key of its own, a routine is named by its place, so the first becomes routine-1. A
 * schedule that parseCron does not accept makes it a note on an event. It is marked as paused
 * whatever the source says.
 */
const readRoutine = (one: Fields, at: number): ImportedRoutine => ({
  key: textIn(one, 'key') || `routine-${at + 1}`,
  name: textIn(one, 'name'),
  prompt: textIn(one, 'prompt'),
  schedule_cron: textIn(one, 'schedule_cron') || undefined,
  timezone: textIn(one, 'timezone') || undefined,
  trigger_kind: parseCron(textIn(one, 'schedule_cron')) ? 'schedule' : 'event_note_only',
  paused: true,
});

export const schedulesOf = ({ routines }: Pick<SourceBot, 'routines'>): ImportedRoutine[] =>
  routines.filter(({ trigger_kind }) => trigger_kind === 'schedule');

export async function readSourceBot(source: SourceFolder, id: string): Promise<SourceBot | null> {
  const fields = await source.readRecord('bots', id, 'bot.json');
  // A folder without a readable bot.json is not taken for a bot.
  if (!fields) return null;
  const [chats, days] = [
    await source.list('bots', id, 'chats'),
    await source.list('bots', id, 'days'),
  ];
  return {
    id,
    fields,
    routines: recordsIn(fields.routines).map(readRoutine),
    chats: chats.filter((name) => name.endsWith('.json')),
    days: days.filter((name) => name.endsWith('.md')),
  };
}

export async function listSourceBots(source: SourceFolder): Promise<SourceBot[]> {
  const ids = await source.list('bots');
  // The order of the listing is kept. If one record is just being written, its refusal fails the
  // whole list.
  const bots = await Promise.all(ids.map((id) => readSourceBot(source, id)));
  return bots.filter((bot) => bot !== null);
}

/** The bot with its memory, without its chats. */
export async function readSourceAgent(
  source: SourceFolder,
  { id, fields, routines }: SourceBot,
  { hasTeamMemory }: { hasTeamMemory: boolean },
): Promise<MigrationAgent> {
  const agent = newMigrationAgent(id, '', textIn(fields, 'name') || id, 0, {
    title: textIn(fields, 'title'),
    description: textIn(fields, 'description'),
    soul: textIn(fields, 'soul'),
    skills: recordsIn(fields.skills) as unknown as ImportedSkill[],
    routines,
    connections: recordsIn(fields.connections) as unknown as ImportedConnection[],
  });
  // A bot that moves keeps all that it knows.
  const remember = (text: string) =>
    addMemoryCards(agent, text, 'memory.md', Number.POSITIVE_INFINITY);
  // A missing file reads as empty text. The bot's own memory goes in before that of the team.
  remember(await source.readText('bots', id, 'memory.md'));
  if (hasTeamMemory) remember(await source.readText('memory.md'));
  return agent;
}

/** How many chats a bot has, with its days as one more. */
export const countSourceChats = ({ chats, days }: SourceBot, hasDays: boolean): number =>
  chats.length + Number(hasDays && days.length > 0);

const dayOf = (file: string) => file.replace(/\.md$/, '');

/** The chats of a bot that can be read, in the form of an import, and on request its days. */
export async function readSourceChats(
  w: Workspace,
  source: SourceFolder,
  { id, chats, days }: SourceBot,
  hasDays: boolean,
): Promise<Uint8Array[]> {
  const found: object[] = [];
  // The spread comes last, so a dedup that the message already carries wins over the one made from
  // its id.
  const said = (id: string, one: object) => ({ dedup: { source_message_id: id }, ...one });
  for (const file of chats) {
    const chat = await source.readRecord('bots', id, 'chats', file);
    // Skipped here, and counted by bringHistory as unreadable.
    if (!chat) continue;
    const messages = recordsIn(chat.messages).map((one) => said(textIn(one, 'id'), one));
    found.push({ source_thread_id: file, title: textIn(chat, 'title'), messages });
  }
  if (hasDays && days.length > 0) {
    const messages = [];
    for (const file of days) {
      // The file 1970-01-02.md gives 86400000, midnight UTC of that day. A name that is no date
      // parses to NaN and becomes 0.
      const at = Date.parse(dayOf(file)) || 0;
      const text = await source.readText('bots', id, 'days', file);
      messages.push(said(file, { role: 'assistant', at, text }));
    }
    // All days make one chat with one message per file. Its id cannot meet that of another chat,
    // since those end in .json.
    found.push({ source_thread_id: 'days', title: phrase(w, 'Daily logs'), messages });
  }
  return found.map((thread) => Buffer.from(JSON.stringify(thread)));
}
