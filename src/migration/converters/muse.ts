/*
 * Converts a zip export of Muse into a migration document. The files are read and redacted first,
 * then the agents are created, and chats and log entries are added to them as threads through one
 * shared Conversion, which also counts messages and files. MuseAgents decides who owns a chat and
 * creates a substitute owner when the named agent is unknown. Connections and team links come
 * last, because they need the final list of agents. The result also reports how complete each
 * category is and what the user still has to do.
 */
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
import { cutPart, type ShortenedPart } from '../../engine/migration/shortenedParts';
import { buildTeamGraph, hasTeamGraph } from '../../engine/migration/teamGraph';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { findEntryByName } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type ConversionListener, sortByTime } from './Conversion';

/**
 * The source id of the substitute agent. If an exported agent has this same id, that agent is used
 * instead.
 */
export const MUSE_FALLBACK_AGENT_ID = 'muse-main';

/**
 * Accepts JSON files directly inside a chats or conversations folder, or a single file with one of
 * these names, at any depth of the zip. So export/chats/1.json matches, but chats/old/1.json does
 * not.
 */
export const isMuseChatFile = (name: string): boolean =>
  /(?:^|\/)(?:(?:chats|conversations)\/[^/]+\.json|(?:chats|conversations)\.json)$/i.test(name);
/**
 * Accepts .json and .jsonl files in a log or logs folder, and single files named log, logs or
 * activity.
 */
export const isMuseLogFile = (name: string): boolean =>
  /(?:^|\/)(?:logs?\/[^/]+|logs?|activity)\.jsonl?$/i.test(name);

/**
 * A file may contain one chat as a record or several chats as a list; both end up in one flat
 * list.
 */
async function readChats(zip: ZipReader): Promise<Json[]> {
  const chats: Json[] = [];
  for (const entry of zip.entries.filter(({ name }) => isMuseChatFile(name))) {
    const content = await zip.json(entry);
    chats.push(...(isRecord(content) ? [content] : recordsOf(content)));
  }
  return chats;
}

/**
 * A damaged line gives null instead of an error, so one bad line does not stop the import. The
 * isRecord filter in readLog then removes it.
 */
function parseLine(line: string): unknown {
  try {
    return JSON.parse(line);
  } catch {
    // Skips damaged lines.
    return null;
  }
}

/**
 * A .jsonl file is read line by line. A .json file may be a list, or a record that holds the list
 * under events or logs.
 */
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

/** The agents of the export, and a fallback agent for chats whose agent is unknown. */
class MuseAgents {
  /**
   * The insertion order is significant: the first agent receives chats without an agent id. If an
   * id is repeated, the later agent replaces the earlier one but keeps its position.
   */
  readonly exportedAgents: Map<string, MigrationAgent>;
  /**
   * Created on first need and then reused, so all chats with unknown agents end up together.
   */
  private fallback: MigrationAgent | null = null;
  /**
   * Covers the exported agents and the fallback, so the fallback cannot take the key of an
   * exported agent named Muse.
   */
  private readonly keys = new Set<string>();

  constructor(
    list: Json[],
    private readonly now: number,
  ) {
    this.exportedAgents = new Map();
    for (const [index, one] of list.entries()) {
      const id = firstText(one, 'id', 'key') || `muse-agent-${index + 1}`;
      const name = cutText(collapseText(firstText(one, 'name')), 100) || 'Muse';
      const shortened: ShortenedPart[] = [];
      const soul = firstText(one, 'instructions', 'soul', 'system_prompt').trim();
      // Must be built before shortened.length is checked below, because cutPart receives that list
      // and can add to it.
      const more = omitEmpty({
        title: cutText(firstText(one, 'title'), 120),
        description: cutText(firstText(one, 'description'), 4000),
        soul: cutPart(soul, 24_000, { kind: 'instructions', name }, shortened),
      });
      this.exportedAgents.set(
        id,
        newMigrationAgent(id, this.createUniqueKey(name), name, now, {
          ...more,
          ...(shortened.length > 0 && { shortened }),
        }),
      );
    }
  }

  /**
   * The slug is cut to 36 instead of 40 characters after a collision, to leave room for the
   * number. Two agents named Assistant get muse-assistant and muse-assistant-2.
   */
  private createUniqueKey(name: string): string {
    let key = `muse-${slugify(name, 40) || 'agent'}`;
    for (let number = 2; this.keys.has(key); number++) {
      key = `muse-${slugify(name, 36) || 'agent'}-${number}`;
    }
    this.keys.add(key);
    return key;
  }

  /** Returns the agent of a chat. Chats without an agent id belong to the first agent. */
  getAgent(id: string): MigrationAgent {
    const [first] = this.exportedAgents.values();
    // An empty id means the first agent, while an id that is not in the export leads to the
    // fallback. If there are no exported agents, first is undefined, and an empty id leads there
    // too.
    const known = id ? this.exportedAgents.get(id) : first;
    if (known) return known;
    this.fallback ??= newMigrationAgent(
      MUSE_FALLBACK_AGENT_ID,
      this.createUniqueKey('Muse'),
      'Muse',
      this.now,
      { description: translate('mig.muse_main_desc') },
    );
    return this.fallback;
  }

  /**
   * The fallback may exist without having received anything, because convertMuseExport asks for it
   * when it adds remembered content. It is therefore listed only if it has threads or cards, or if
   * it would be the only agent.
   */
  getAll(): MigrationAgent[] {
    const { exportedAgents, fallback } = this;
    const hasContent =
      fallback && (fallback.archive_threads.length > 0 || fallback.passport.cards.length > 0);
    return fallback && (hasContent || exportedAgents.size === 0)
      ? [...exportedAgents.values(), fallback]
      : [...exportedAgents.values()];
  }
}

/**
 * Maps the sender names of the export to the roles of the archive. Any name that is not listed
 * here becomes a system event in addChat.
 */
const roles = {
  user: 'user',
  human: 'user',
  assistant: 'assistant',
  bot: 'assistant',
  agent: 'assistant',
} as const;

/**
 * Messages are added in file order, and the thread is sorted by time before it is handed to its
 * agent.
 */
function addChat(conversion: Conversion, agents: MuseAgents, chat: Json): void {
  const agent = agents.getAgent(firstText(chat, 'agent_id', 'bot_id'));
  const thread = conversion.openThread({
    id: firstText(chat, 'id', 'chat_id') || `muse-chat-${conversion.messages}`,
    title: firstText(chat, 'title', 'name'),
    createdAt: parseExportTime(chat.created_at),
    updatedAt: parseExportTime(chat.updated_at),
  });
  for (const message of recordsOf(chat.messages)) {
    // Also serves as the base for attachments without their own id: the second file of message 5
    // gets the id 5:1.
    const id = firstText(message, 'id');
    const files = recordsOf(firstValue(message, 'attachments', 'files'));
    const sender = firstText(message, 'role', 'sender').toLowerCase();
    conversion.addMessage(agent, thread, {
      source_message_id: id,
      role: roles[sender as keyof typeof roles] ?? 'system_event',
      at: parseExportTime(firstValue(message, 'created_at', 'at')),
      text: firstText(message, 'text', 'content'),
      parent: firstText(message, 'parent_id'),
      attachments: files.map((file, index) =>
        conversion.buildAttachment({
          source_id: firstText(file, 'id') || `${id}:${index}`,
          name: firstText(file, 'name', 'file_name') || 'file',
        }),
      ),
      branch: null,
    });
  }
  sortByTime(thread);
  conversion.addThread(agent, thread);
}

/** Adds the activity log of each agent as a thread. Returns the number of log entries. */
function addLog(conversion: Conversion, agents: MuseAgents, log: Json[]): number {
  const threads = new Map<MigrationAgent, ArchiveThread>();
  // Remembers the message count before the log is added, so that the difference at the end is the
  // number of log entries.
  const before = conversion.messages;
  for (const entry of conversion.redactItems(log, 'history')) {
    const text = firstText(entry, 'text', 'message', 'event', 'summary');
    // Empty entries are skipped before the agent is looked up, so they create neither a thread nor
    // a fallback agent.
    if (!text.trim()) continue;
    const agent = agents.getAgent(firstText(entry, 'agent_id', 'bot_id'));
    const id = `muse-log-${agent.source_agent_id}`;
    // The zero times are only a start. They are replaced below, once the messages of the thread
    // are sorted.
    const header = { id, title: translate('mig.muse_log_title'), createdAt: 0, updatedAt: 0 };
    // Each agent gets one log thread. A new one is opened only for the first entry of that agent.
    const thread = threads.get(agent) ?? conversion.openThread(header);
    threads.set(agent, thread);
    const at = parseExportTime(firstValue(entry, 'at', 'created_at', 'ts'));
    const message = {
      source_message_id: firstText(entry, 'id'),
      role: 'system_event',
      at,
    } as const;
    // Unlike chat messages, log entries are added with canRemember set to false.
    conversion.addMessage(
      agent,
      thread,
      { ...message, text, branch: null },
      { canRemember: false },
    );
  }
  for (const [agent, thread] of threads) {
    sortByTime(thread);
    // The first and last messages give the time range, which is correct only after sorting.
    thread.created_at = thread.messages[0]?.at;
    thread.updated_at = thread.messages.at(-1)?.at;
    conversion.addThread(agent, thread);
  }
  return conversion.messages - before;
}

function readConnection(one: Json, index: number): ImportedConnection {
  const address = stripUrlSecrets(firstText(one, 'mcp_url', 'url', 'endpoint'));
  // Keeps only the header names, at most 20, because the values can be credentials.
  const headers = Object.keys(recordOf(one.headers)).slice(0, 20);
  // This kind is used only if there is no address. A connection with an address counts as MCP.
  const kind = one.kind === 'aggregator' ? 'aggregator' : 'oauth_app';
  // The address itself is stored only for https. For example, an http address gives the kind mcp
  // and the transport http, but no mcp_url. The user has to connect again in any case, as
  // auth_status says.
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

/** Adds each connection to the agents that use it, or to the first agent if there are none. */
function assignConnections(list: Json[], agentRecords: Json[], agents: MigrationAgent[]): void {
  // An agent can list a connection as a record or as a bare id. The bare id is converted to text,
  // so the number 7 matches the source id "7".
  const findAgentIds = (id: string) =>
    agentRecords
      .filter(({ connections }) =>
        (Array.isArray(connections) ? connections : []).some(
          (one) => (isRecord(one) ? firstText(one, 'id') : String(one)) === id,
        ),
      )
      .map((agent) => firstText(agent, 'id', 'key'));
  for (const [index, one] of list.entries()) {
    const connection = readConnection(one, index);
    const users = findAgentIds(connection.source_id);
    const owners = agents.filter(({ source_agent_id }) => users.includes(source_agent_id));
    // A connection that no agent uses goes to the first agent, so that it is not lost. Each owner
    // gets its own copy of the object.
    for (const agent of owners.length > 0 ? owners : agents.slice(0, 1)) {
      agent.connections.push({ ...connection });
    }
  }
}

export async function convertMuseExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: ConversionListener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const read = (name: string) => zip.json(findEntryByName(zip.entries, name), name);
  const account = firstText(recordOf(await read('manifest.json')), 'account_id', 'user_id');
  const conversion = new Conversion('muse_spark', sourceAccountId(account), now, listener);
  // The agent records are redacted before anything is built from them; the agents, the connection
  // owners and the team graph all use this one list.
  const agentRecords = recordsOf(conversion.redact(await read('agents.json'), 'profile'));
  const chats = await readChats(zip);
  const log = await readLog(zip);
  // Stops if there are no agents, chats or log entries. A zip that contains only connections or a
  // team is refused as well.
  if (agentRecords.length + chats.length + log.length === 0) {
    throw new ImportError(translate('mig.err_not_muse'));
  }
  const apps = recordsOf(conversion.redact(await read('connections.json'), 'connection'));
  const team = conversion.redact(await read('team.json'), 'profile');

  // The agents must exist before the chats are added, or the chats would all go to the fallback.
  const museAgents = new MuseAgents(agentRecords, now);
  for (const chat of conversion.redactItems(chats, 'history'))
    addChat(conversion, museAgents, chat);
  const logCount = addLog(conversion, museAgents, log);
  // Runs after the chats and the log. Asking for the fallback here can create it empty, which
  // getAll takes into account.
  conversion.addRemembered([
    ...museAgents.exportedAgents.values(),
    museAgents.getAgent(MUSE_FALLBACK_AGENT_ID),
  ]);
  // Taken only now, because the fallback may have received content until this point.
  const agents = museAgents.getAll();
  assignConnections(apps, agentRecords, agents);
  // Includes the fallback if it was kept, so the team graph is compared with the agents that are
  // really in the document.
  const ids = agents.map(({ source_agent_id }) => source_agent_id);
  const { graph } = buildTeamGraph(team, agentRecords, new Set(ids));
  const hasTeam = hasTeamGraph(graph);
  // Counts missing agents rather than links: an id that is missing from several links counts once.
  const missingCount = new Set(graph.unresolved_links.map((link) => link.missing_source_id)).size;

  const { files, messages } = conversion;
  const filesNote = attachmentsNote(zip.entries, 'mig.note_muse_files');
  // Adds up folders, rooms and delegations: one room and one delegation give 2. Links to missing
  // agents do not lower the number but make the status partial.
  const linkCount = graph.folders.length + graph.rooms.length + graph.delegations.length;
  // The history count leaves out log entries, which have their own note: 3 messages with 1 log
  // entry are reported as 2. Attachments are reported as 0 imported out of the files seen. The
  // connection and team reasons are added only if there is something for the user to finish.
  return conversion.finish({
    exporter: 'muse-export',
    ids,
    agents,
    categories: {
      profile: describeCoverage(
        agentRecords.length > 0 ? 'complete' : 'partial',
        agents.length,
        agentRecords.length === 0 && 'mig.note_muse_profile',
      ),
      memory: describeCoverage('unavailable', countCards(agents), 'mig.note_muse_memory'),
      history: describeCoverage(
        messages > 0 ? 'complete' : 'unavailable',
        messages - logCount,
        logCount > 0 && 'mig.note_muse_logs',
        { values: { value0: logCount } },
      ),
      attachments: describeCoverage(
        files.seen > 0 ? 'partial' : 'complete',
        0,
        files.seen > 0 && filesNote,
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
            missingCount > 0 ? 'partial' : 'complete',
            linkCount,
            missingCount > 0 && 'mig.note_team_missing',
            { values: { value0: missingCount } },
          )
        : describeCoverage('unavailable', 0, 'mig.note_no_teams'),
    },
    reasons: [
      describeMissing('memory', 'cloud_vm_locked', 'mig.note_muse_memory', {
        hint: 'mig.hint_muse_memory',
      }),
      ...describeMissingFiles(files, filesNote),
      describeNotExported('routines'),
      ...(apps.length > 0
        ? [
            describeMissing('connections', 'requires_second_step', 'mig.note_reconnect', {
              hint: 'mig.hint_reconnect',
            }),
          ]
        : []),
      ...(missingCount > 0
        ? [
            describeMissing('teams', 'requires_second_step', 'mig.note_team_missing', {
              hint: 'mig.hint_team_missing',
              values: { value0: missingCount },
            }),
          ]
        : []),
    ],
    ...(hasTeam && { teamGraph: graph }),
  });
}
