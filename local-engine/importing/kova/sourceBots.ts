import { newMigrationAgent, sourceAccountId } from '../../../src/engine/migration/buildDocument';
import { withoutCronNames } from '../../../src/engine/migration/importedSchedule';
import { createItem, type JsonItem } from '../../../src/engine/migration/jsonStream';
import type {
  ImportedConnection,
  ImportedRoutine,
  ImportedSkill,
  MigrationAgent,
} from '../../../src/engine/migration/migrationDocument';
import { addMemoryCards } from '../../../src/engine/migration/passport';
import { parseCron } from '../../../src/engine/parseCron';
import { asRecords, type Fields, getText } from '../../base/http/input';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { AgentKey } from '../importedAgents';
import type { SourceFolder } from './sourceFolder';

/** A bot in the data folder of Kova, Tolva's predecessor. */
export interface SourceBot {
  id: string;
  fields: Fields;
  routines: ImportedRoutine[];
  /** The names of the bot's chat files. `days` has those of its daily logs. */
  chats: string[];
  days: string[];
}

export const sourceAgentKey = ({ manifest }: SourceFolder, agentId: string): AgentKey => ({
  platform: 'openkova_local',
  owner: sourceAccountId(getText(manifest, 'account')),
  agentId,
});

function readRoutine(one: Fields): ImportedRoutine {
  const cron = withoutCronNames(getText(one, 'schedule_cron'));
  return {
    key: getText(one, 'key') || getText(one, 'name'),
    name: getText(one, 'name'),
    prompt: getText(one, 'prompt'),
    schedule_cron: cron || undefined,
    timezone: getText(one, 'timezone') || undefined,
    trigger_kind: parseCron(cron) ? 'schedule' : 'event_note_only',
    paused: true,
  };
}

export const schedulesOf = ({ routines }: Pick<SourceBot, 'routines'>): ImportedRoutine[] =>
  routines.filter(({ trigger_kind }) => trigger_kind === 'schedule');

export async function readSourceBot(source: SourceFolder, id: string): Promise<SourceBot | null> {
  const fields = await source.readRecord('bots', id, 'bot.json');
  if (!fields) return null;
  const [chats, days] = [
    await source.list('bots', id, 'chats'),
    await source.list('bots', id, 'days'),
  ];
  return {
    id,
    fields,
    routines: asRecords(fields.routines).map(readRoutine),
    chats: chats.filter((name) => name.endsWith('.json')),
    days: days.filter((name) => name.endsWith('.md')),
  };
}

export async function listSourceBots(source: SourceFolder): Promise<SourceBot[]> {
  const ids = await source.list('bots');
  const bots = await Promise.all(ids.map((id) => readSourceBot(source, id)));
  return bots.filter((bot) => bot !== null);
}

/** Returns the bot with its memory, but without its chats. */
export async function readSourceAgent(
  source: SourceFolder,
  { id, fields, routines }: SourceBot,
  hasTeamMemory: boolean,
): Promise<MigrationAgent> {
  const agent = newMigrationAgent(id, '', getText(fields, 'name') || id, 0, {
    title: getText(fields, 'title'),
    description: getText(fields, 'description'),
    soul: getText(fields, 'soul'),
    skills: asRecords(fields.skills) as unknown as ImportedSkill[],
    routines,
    connections: asRecords(fields.connections) as unknown as ImportedConnection[],
  });
  addMemoryCards(agent, [await source.readText('bots', id, 'memory.md')], 'memory.md');
  if (hasTeamMemory) addMemoryCards(agent, [await source.readText('memory.md')], 'memory.md');
  return agent;
}

/** Counts the chats of a bot. All daily logs together count as one chat. */
export const countSourceChats = ({ chats, days }: SourceBot, hasDays: boolean): number =>
  chats.length + Number(hasDays && days.length > 0);

const dayOf = (file: string) => file.replace(/\.md$/, '');

/**
 * Returns the readable chats of a bot in the import format, with the daily logs as one more chat
 * if requested.
 */
export async function readSourceChats(
  w: Workspace,
  source: SourceFolder,
  { id, chats, days }: SourceBot,
  hasDays: boolean,
): Promise<JsonItem[]> {
  const found: object[] = [];
  const said = (id: string, one: object) => ({ dedup: { source_message_id: id }, ...one });
  for (const file of chats) {
    const chat = await source.readRecord('bots', id, 'chats', file);
    if (!chat) continue;
    const messages = asRecords(chat.messages).map((one) => said(getText(one, 'id'), one));
    found.push({ source_thread_id: file, title: getText(chat, 'title'), messages });
  }
  if (hasDays && days.length > 0) {
    const messages = [];
    for (const file of days) {
      const at = Date.parse(dayOf(file)) || 0;
      const text = await source.readText('bots', id, 'days', file);
      messages.push(said(file, { role: 'assistant', at, text }));
    }
    found.push({ source_thread_id: 'days', title: translate(w, 'Daily logs'), messages });
  }
  return found.map((thread) => createItem([Buffer.from(JSON.stringify(thread))]));
}
