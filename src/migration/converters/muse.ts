import { newMigrationAgent, sourceAccountId } from '../../engine/migration/buildDocument';
import {
  attachmentsNote,
  describeCoverage,
  describeMissing,
  describeMissingFiles,
  describeNotExported,
} from '../../engine/migration/coverage';
import {
  firstText,
  firstValue,
  type Json,
  omitEmpty,
  recordOf,
  recordsOf,
} from '../../engine/migration/fields';
import type {
  ArchiveThread,
  ImportedConnection,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { ImportError, openZip, type ZipReader } from '../../engine/migration/openZip';
import { parseExportTime } from '../../engine/migration/parseExportTime';
import { countCards } from '../../engine/migration/passport';
import { stripUrlSecrets } from '../../engine/migration/redaction';
import { buildTeamGraph, hasTeamGraph } from '../../engine/migration/teamGraph';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { findEntryByName } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type Listener, sortByTime } from './Conversion';

export const MUSE_FALLBACK_AGENT_ID = 'muse-main';

export const isMuseChatFile = (name: string): boolean =>
  /(?:^|\/)(?:(?:chats|conversations)\/[^/]+\.json|(?:chats|conversations)\.json)$/i.test(name);
export const isMuseLogFile = (name: string): boolean =>
  /(?:^|\/)(?:logs?\/[^/]+|logs?|activity)\.jsonl?$/i.test(name);

async function readChats(zip: ZipReader): Promise<Json[]> {
  const chats: Json[] = [];
  for (const entry of zip.entries.filter(({ name }) => isMuseChatFile(name))) {
    const content = await zip.json(entry);
    chats.push(...(isRecord(content) ? [content] : recordsOf(content)));
  }
  return chats;
}

function parseLine(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // One damaged line is no reason to lose the others.
    return null;
  }
}

async function readLog(zip: ZipReader): Promise<Json[]> {
  const entries: Json[] = [];
  for (const file of zip.entries.filter(({ name }) => isMuseLogFile(name))) {
    if (/\.jsonl$/i.test(file.name)) {
      const lines = (await zip.text(file)).split('\n').filter((line) => line.trim());
      entries.push(...lines.map(parseLine).filter(isRecord));
    } else {
      const content = await zip.json(file);
      const list = isRecord(content) ? firstValue(content, 'events', 'logs') : content;
      entries.push(...recordsOf(list));
    }
  }
  return entries;
}

/** The agents of the export, and the one for chats that name none of them. */
class MuseAgents {
  readonly own: Map<string, MigrationAgent>;
  private fallback: MigrationAgent | null = null;
  private readonly keys = new Set<string>();

  constructor(
    list: Json[],
    private readonly now: number,
  ) {
    this.own = new Map();
    for (const [index, one] of list.entries()) {
      const id = firstText(one, 'id', 'key') || `muse-agent-${index + 1}`;
      const name = cutText(collapseText(firstText(one, 'name')), 100) || 'Muse';
      const more = omitEmpty({
        title: cutText(firstText(one, 'title'), 120),
        description: cutText(firstText(one, 'description'), 4000),
        soul: firstText(one, 'instructions', 'soul', 'system_prompt').trim().slice(0, 24_000),
      });
      this.own.set(id, newMigrationAgent(id, this.freeKey(name), name, now, more));
    }
  }

  private freeKey(name: string): string {
    let key = `muse-${slugify(name, 40) || 'agent'}`;
    for (let number = 2; this.keys.has(key); number++) {
      key = `muse-${slugify(name, 36) || 'agent'}-${number}`;
    }
    this.keys.add(key);
    return key;
  }

  /** Whose a chat is: without a name it belongs to the first agent. */
  of(id: string): MigrationAgent {
    const [first] = this.own.values();
    const known = id ? this.own.get(id) : first;
    if (known) return known;
    this.fallback ??= newMigrationAgent(
      MUSE_FALLBACK_AGENT_ID,
      this.freeKey('Muse'),
      'Muse',
      this.now,
      { description: translate('mig.muse_main_desc') },
    );
    return this.fallback;
  }

  all(): MigrationAgent[] {
    const { own, fallback } = this;
    const hasUse =
      fallback && (fallback.archive_threads.length > 0 || fallback.passport.cards.length > 0);
    return fallback && (hasUse || own.size === 0) ? [...own.values(), fallback] : [...own.values()];
  }
}

const roles = {
  user: 'user',
  human: 'user',
  assistant: 'assistant',
  bot: 'assistant',
  agent: 'assistant',
} as const;

function addChat(conversion: Conversion, agents: MuseAgents, chat: Json): void {
  const agent = agents.of(firstText(chat, 'agent_id', 'bot_id'));
  const thread = conversion.openThread({
    id: firstText(chat, 'id', 'chat_id') || `muse-chat-${conversion.messages}`,
    title: firstText(chat, 'title', 'name'),
    createdAt: parseExportTime(chat.created_at),
    updatedAt: parseExportTime(chat.updated_at),
  });
  for (const message of recordsOf(chat.messages)) {
    const id = firstText(message, 'id');
    const files = recordsOf(firstValue(message, 'attachments', 'files'));
    const sender = firstText(message, 'role', 'sender').toLowerCase();
    conversion.add(agent, thread, {
      source_message_id: id,
      role: roles[sender as keyof typeof roles] ?? 'system_event',
      at: parseExportTime(firstValue(message, 'created_at', 'at')),
      text: firstText(message, 'text', 'content'),
      parent: firstText(message, 'parent_id'),
      attachments: files.map((file, index) =>
        conversion.attach({
          source_id: firstText(file, 'id') || `${id}:${index}`,
          name: firstText(file, 'name', 'file_name') || 'file',
        }),
      ),
      branch: null,
    });
  }
  sortByTime(thread);
  conversion.close(agent, thread);
}

/** Puts what the agents did into a thread of each; how many entries there are. */
function addLog(conversion: Conversion, agents: MuseAgents, log: Json[]): number {
  const threads = new Map<MigrationAgent, ArchiveThread>();
  const before = conversion.messages;
  for (const entry of conversion.take(log, 'history')) {
    const text = firstText(entry, 'text', 'message', 'event', 'summary');
    if (!text.trim()) continue;
    const agent = agents.of(firstText(entry, 'agent_id', 'bot_id'));
    const id = `muse-log-${agent.source_agent_id}`;
    const head = { id, title: translate('mig.muse_log_title'), createdAt: 0, updatedAt: 0 };
    const thread = threads.get(agent) ?? conversion.openThread(head);
    threads.set(agent, thread);
    const at = parseExportTime(firstValue(entry, 'at', 'created_at', 'ts'));
    const message = {
      source_message_id: firstText(entry, 'id'),
      role: 'system_event',
      at,
    } as const;
    conversion.add(agent, thread, { ...message, text, branch: null }, { isSaid: false });
  }
  for (const [agent, thread] of threads) {
    sortByTime(thread);
    thread.created_at = thread.messages[0]?.at;
    thread.updated_at = thread.messages.at(-1)?.at;
    conversion.close(agent, thread);
  }
  return conversion.messages - before;
}

function readConnection(one: Json, index: number): ImportedConnection {
  const address = stripUrlSecrets(firstText(one, 'mcp_url', 'url', 'endpoint'));
  const headers = Object.keys(recordOf(one.headers)).slice(0, 20);
  const kind = one.kind === 'aggregator' ? 'aggregator' : 'oauth_app';
  return {
    source_id: firstText(one, 'id') || `conn-${index + 1}`,
    name: cutText(collapseText(firstText(one, 'name', 'app', 'id')), 100) || `#${index + 1}`,
    kind: address ? 'mcp' : kind,
    ...(/^https:\/\//i.test(address) && { mcp_url: address.slice(0, 500) }),
    ...((address || one.transport === 'sse') && {
      transport: one.transport === 'sse' ? ('sse' as const) : ('http' as const),
    }),
    ...(headers.length > 0 && { header_names: headers }),
    auth_status: 'requires_reconnect_in_target',
  };
}

/** Each agent gets the apps that it lists; the first one also those that nobody lists. */
function giveConnections(list: Json[], described: Json[], agents: MigrationAgent[]): void {
  const usersOf = (id: string) =>
    described
      .filter(({ connections }) =>
        (Array.isArray(connections) ? connections : []).some(
          (one) => (isRecord(one) ? firstText(one, 'id') : String(one)) === id,
        ),
      )
      .map((agent) => firstText(agent, 'id', 'key'));
  for (const [index, one] of list.entries()) {
    const connection = readConnection(one, index);
    const users = usersOf(connection.source_id);
    const owners = agents.filter(({ source_agent_id }) => users.includes(source_agent_id));
    for (const agent of owners.length > 0 ? owners : agents.slice(0, 1)) {
      agent.connections.push({ ...connection });
    }
  }
}

export async function convertMuseExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: Listener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const read = (name: string) => zip.json(findEntryByName(zip.entries, name), name);
  const account = firstText(recordOf(await read('manifest.json')), 'account_id', 'user_id');
  const conversion = new Conversion('muse_spark', sourceAccountId(account), now, listener);
  const described = recordsOf(conversion.redact(await read('agents.json'), 'profile'));
  const chats = await readChats(zip);
  const log = await readLog(zip);
  if (described.length + chats.length + log.length === 0) {
    throw new ImportError(translate('mig.err_not_muse'));
  }
  const apps = recordsOf(conversion.redact(await read('connections.json'), 'connection'));
  const team = conversion.redact(await read('team.json'), 'profile');

  const museAgents = new MuseAgents(described, now);
  for (const chat of conversion.take(chats, 'history')) addChat(conversion, museAgents, chat);
  const logged = addLog(conversion, museAgents, log);
  conversion.addRemembered([...museAgents.own.values(), museAgents.of(MUSE_FALLBACK_AGENT_ID)]);
  const agents = museAgents.all();
  giveConnections(apps, described, agents);
  const ids = agents.map(({ source_agent_id }) => source_agent_id);
  const { graph } = buildTeamGraph(team, described, new Set(ids));
  const hasTeam = hasTeamGraph(graph);
  const absent = new Set(graph.unresolved_links.map((link) => link.missing_source_id)).size;

  const { files, messages } = conversion;
  const aboutFiles = attachmentsNote(zip.entries, 'mig.note_muse_files');
  const linked = graph.folders.length + graph.rooms.length + graph.delegations.length;
  return conversion.finish({
    exporter: 'muse-export',
    ids,
    agents,
    categories: {
      profile: describeCoverage(
        described.length > 0 ? 'complete' : 'partial',
        agents.length,
        described.length === 0 && 'mig.note_muse_profile',
      ),
      memory: describeCoverage('unavailable', countCards(agents), 'mig.note_muse_memory'),
      history: describeCoverage(
        messages > 0 ? 'complete' : 'unavailable',
        messages - logged,
        logged > 0 && 'mig.note_muse_logs',
        { values: { value0: logged } },
      ),
      attachments: describeCoverage(
        files.seen > 0 ? 'partial' : 'complete',
        0,
        files.seen > 0 && aboutFiles,
        { of: files.seen },
      ),
      skills: describeCoverage('unavailable', 0, 'mig.note_muse_skills'),
      routines: describeCoverage('unavailable', 0, 'mig.note_no_routines'),
      connections: describeCoverage(
        apps.length > 0 ? 'partial' : 'unavailable',
        apps.length,
        apps.length > 0 ? 'mig.note_reconnect' : 'mig.note_no_connections',
      ),
      teams: hasTeam
        ? describeCoverage(
            absent > 0 ? 'partial' : 'complete',
            linked,
            absent > 0 && 'mig.note_team_missing',
            { values: { value0: absent } },
          )
        : describeCoverage('unavailable', 0, 'mig.note_no_teams'),
    },
    reasons: [
      describeMissing('memory', 'cloud_vm_locked', 'mig.note_muse_memory', {
        hint: 'mig.hint_muse_memory',
      }),
      ...describeMissingFiles(files, aboutFiles),
      describeNotExported('routines'),
      ...(apps.length > 0
        ? [
            describeMissing('connections', 'requires_second_step', 'mig.note_reconnect', {
              hint: 'mig.hint_reconnect',
            }),
          ]
        : []),
      ...(absent > 0
        ? [
            describeMissing('teams', 'requires_second_step', 'mig.note_team_missing', {
              hint: 'mig.hint_team_missing',
              values: { value0: absent },
            }),
          ]
        : []),
    ],
    ...(hasTeam && { teamGraph: graph }),
  });
}
