/*
 * Turns the bytes of a zipped export into a migration document. Users, projects and memories are
 * read first, then the agents are built, and the chats are streamed into them. The agents are
 * shared state: chats, memory cards and description cards are added to the objects that
 * buildAgents made, so these have to exist first, and the coverage figures can be worked out only
 * at the end. A Conversion object goes through the steps, redacts the raw data and keeps the
 * counts of messages and files.
 */
import { skillSlug } from '../../engine/migration/agentPackage';
import {
  addPassportCard,
  makePassportCard,
  newMigrationAgent,
  sourceAccountId,
} from '../../engine/migration/buildDocument';
import {
  describeCoverage,
  describeMissing,
  describeMissingFiles,
  describeNotExported,
} from '../../engine/migration/coverage';
import {
  firstText,
  type Json,
  omitEmpty,
  recordOf,
  recordsOf,
  trimmed,
} from '../../engine/migration/fields';
import type {
  ImportedSkill,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { ImportError, openZip } from '../../engine/migration/openZip';
import { parseExportTime } from '../../engine/migration/parseExportTime';
import { addMemoryCards, countCards } from '../../engine/migration/passport';
import { isSecretFileName } from '../../engine/migration/redaction';
import { cutPart, type ShortenedPart } from '../../engine/migration/shortenedParts';
import { splitIntoChunks } from '../../engine/migration/splitMemory';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { findEntryByName, findExportParts } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type ConversionListener } from './Conversion';
import { removeClaudeMarks } from './sourceMarks';

/**
 * Both the map key and the source id of the agent that takes whatever has no matching project.
 */
const MAIN_AGENT_ID = 'claude-main';

/** Times are ISO texts in this export. */
const parseTime = (value: unknown): number =>
  typeof value === 'string' ? parseExportTime(value) : 0;

/** Returns the text of a message, or else the joined text of its parts. */
export function claudeMessageText({ text, content }: Json): string {
  // A text of nothing but spaces counts as missing, so the parts are used instead. A real text is
  // returned untrimmed.
  if (typeof text === 'string' && text.trim()) return text;
  // Parts without a text drop out before the join, so they leave no empty paragraphs. The parts
  // "A", "" and "B" give "A", a blank line and "B".
  return recordsOf(content)
    .map((part) => part.text)
    .filter((part) => typeof part === 'string' && part)
    .join('\n\n');
}

/**
 * Returns the texts that the assistant wrote with its tools: documents, and commands that it ran.
 */
function extractWrittenFiles({ content }: Json): { name: string; text: string }[] {
  return recordsOf(content).flatMap(({ type, name: tool, input }) => {
    if (type !== 'tool_use') return [];
    const fields = recordOf(input);
    // The pattern matches anywhere in the tool name. For tools without "bash" in their name, a
    // command field is ignored.
    const command = /bash/.test(String(tool)) ? firstText(fields, 'command') : '';
    // The command is a fallback: a call that has both a content field and a command is stored by
    // its content.
    const text = firstText(fields, 'content', 'file_text', 'new_str', 'code') || command;
    const name = firstText(fields, 'title', 'path', 'id') || String(tool);
    // Calls without such a text are dropped, so they do not turn into empty attachments.
    return text ? [{ name, text }] : [];
  });
}

/**
 * The size limit for the instructions of one skill. Longer documents become several numbered
 * skills.
 */
const MAX_SKILL_LENGTH = 20_000;

/** Splits a long document into several skills. */
function splitIntoSkills(name: string, about: string, text: string): ImportedSkill[] {
  const parts = splitIntoChunks(text, MAX_SKILL_LENGTH);
  // The first part keeps the plain name and the others count from 2: three parts of
  // "claude-x-notes" end in "-2" and "-3" from the second on, with "(1/3)" to "(3/3)" in their
  // descriptions. Cutting the name to 55 characters leaves room for the number.
  return parts.map((instructions, at) => ({
    name: at === 0 ? name : `${name.slice(0, 55)}-${at + 1}`,
    description: parts.length > 1 ? `${about} (${at + 1}/${parts.length})` : about,
    instructions,
  }));
}

/**
 * Turns the documents of a project into skills. The agent key is put in front of the file name,
 * which tells equal file names of two projects apart.
 */
function buildSkills(key: string, docs: unknown): ImportedSkill[] {
  return recordsOf(docs).flatMap((doc, index) => {
    // The index counts skipped documents too, so a nameless second document is "doc-2" even if the
    // first one is dropped below.
    const name = firstText(doc, 'filename') || `doc-${index + 1}`;
    const content = trimmed(doc.content);
    // Files with a secret name are left out as a whole, whatever their content is.
    if (!content || isSecretFileName(name)) return [];
    // Removes the last extension only: "notes.v2.md" becomes "notes.v2".
    const baseName = name.replace(/\.[^.]*$/, '');
    const skill = skillSlug(`${key}-${baseName}`) || `${key}-doc-${index + 1}`;
    // The parts of a split document share this file name and time, so each part can be traced to
    // its file.
    const file = omitEmpty({ file_name: name, created_at: parseTime(doc.created_at) });
    const parts = splitIntoSkills(skill, cutText(collapseText(name), 190), content);
    return parts.map((part) => ({ ...part, ...file }));
  });
}

/** Creates an agent for each project, and one for chats without a project. */
function buildAgents(projects: Json[], now: number): Map<string, MigrationAgent> {
  const main = newMigrationAgent(MAIN_AGENT_ID, 'claude', 'Claude', now, {
    description: translate('mig.claude_main_desc'),
  });
  // A map keeps its insertion order, so the main agent comes before the projects. Chats and
  // memories look up their agent here by project id.
  const agents = new Map([[MAIN_AGENT_ID, main]]);
  // Keys have to be unique within the import, and the main agent already has "claude".
  const keys = new Set(['claude']);
  for (const project of projects) {
    const name = collapseText(firstText(project, 'name')) || translate('mig.untitled_project');
    let key = `claude-${slugify(name, 48) || 'project'}`;
    // Counts up until the key is free: two projects named "Ideas" get "claude-ideas" and
    // "claude-ideas-2". The shorter limit of 44 instead of 48 leaves room for the number.
    for (let number = 2; keys.has(key); number++) {
      key = `claude-${slugify(name, 44) || 'project'}-${number}`;
    }
    keys.add(key);
    // Chats name their project by this uuid. The map already holds the main agent, so a first
    // project without a uuid becomes "project-1".
    const id = firstText(project, 'uuid') || `project-${agents.size}`;
    // Passed to cutPart to take a note if the instructions are cut. It has to be filled before the
    // agent is built, because the agent gets the field only if the list has entries.
    const shortened: ShortenedPart[] = [];
    const prompt = trimmed(project.prompt_template);
    const more = omitEmpty({
      description: cutText(firstText(project, 'description'), 4000),
      soul: cutPart(prompt, 24_000, { kind: 'instructions', name }, shortened),
    });
    const skills = buildSkills(key, project.docs);
    agents.set(
      id,
      newMigrationAgent(id, key, cutText(name, 100), now, {
        ...more,
        skills,
        ...(shortened.length > 0 && { shortened }),
      }),
    );
  }
  return agents;
}

/** Adds all chats to their agents and returns the number of chats. */
async function addChats(
  conversion: Conversion,
  agents: Map<string, MigrationAgent>,
  main: MigrationAgent,
  chats: AsyncIterable<unknown>,
): Promise<number> {
  let count = 0;
  // Each chat passes the redaction before a field is read from it, so threads, messages and
  // attachments are built from redacted values.
  for await (const chat of conversion.redactStream(chats, 'history')) {
    count += 1;
    // Chats without a project, and chats whose project is not in the export, go to the main agent.
    const agent = agents.get(firstText(chat, 'project_uuid')) ?? main;
    const thread = conversion.openThread({
      id: firstText(chat, 'uuid') || `conv-${conversion.messages}`,
      title: firstText(chat, 'name'),
      createdAt: parseTime(chat.created_at),
      updatedAt: parseTime(chat.updated_at),
    });
    for (const message of recordsOf(chat.chat_messages)) {
      const id = firstText(message, 'uuid');
      // Both lists are joined before they are numbered. Otherwise the first entry of each list
      // would get the same id if it has no uuid.
      const files = [...recordsOf(message.attachments), ...recordsOf(message.files)];
      const uploaded = files.map((file, index) =>
        conversion.buildAttachment({
          source_id: firstText(file, 'uuid', 'file_uuid') || `${id}:${index}`,
          name: firstText(file, 'file_name', 'name') || 'file',
          ...omitEmpty({
            mime: firstText(file, 'file_type'),
            text: firstText(file, 'extracted_content'),
          }),
          ...(typeof file.file_size === 'number' && { size_bytes: file.file_size }),
        }),
      );
      // The index starts at 0 again here, so ":written:" keeps these ids apart from the uploads:
      // "m1:0" is an upload and "m1:written:0" a text from a tool.
      const written = extractWrittenFiles(message).map((file, index) =>
        conversion.buildAttachment({ source_id: `${id}:written:${index}`, ...file }),
      );
      // Senders other than these two are kept as system events instead of being dropped.
      const roles = { human: 'user', assistant: 'assistant' } as const;
      conversion.addMessage(agent, thread, {
        source_message_id: id,
        role: roles[message.sender as keyof typeof roles] ?? 'system_event',
        at: parseTime(message.created_at),
        text: removeClaudeMarks(claudeMessageText(message)),
        parent: firstText(message, 'parent_message_uuid'),
        attachments: [...uploaded, ...written],
      });
    }
    conversion.addThread(agent, thread);
  }
  // Chats without messages count too, so an export of empty chats is still accepted by the caller.
  return count;
}

/**
 * Converts the stored memories to cards that the user reviews before the import. Returns false if
 * the export has none.
 */
function addMemories(agents: Map<string, MigrationAgent>, main: MigrationAgent, memories: Json[]) {
  // One entry can hold a general memory, texts for projects, or both, so the entries are read
  // twice.
  const generalMemories = memories
    .map((entry) => firstText(entry, 'conversations_memory', 'memory', 'text'))
    .filter((text) => text.trim());
  // Keyed by project id. If several entries have a text for the same project, the last one wins.
  // Blank texts are filtered out first, so they cannot replace an earlier text.
  const projectMemories = new Map(
    memories
      .flatMap(({ project_memories }) => Object.entries(recordOf(project_memories)))
      .filter((entry): entry is [string, string] => trimmed(entry[1]) !== ''),
  );
  addMemoryCards(main, generalMemories, 'memories.json');
  // The memory of a project that is not in the export is kept with the main agent.
  for (const [id, text] of projectMemories)
    addMemoryCards(agents.get(id) ?? main, [text], 'memories.json');
  // Judged by the texts found, not by the number of cards made from them.
  return generalMemories.length > 0 || projectMemories.size > 0;
}

/**
 * Repeats the project description as a passport card, with the same text as its excerpt. Agents
 * with a missing or blank description get no card.
 */
function addDescriptionCard(agent: MigrationAgent): void {
  const body = agent.description?.trim();
  if (!body) return;
  const refs = [{ source_thread: 'projects.json', source_message_id: '', excerpt: body }];
  const [category, title] = ['project', agent.name] as const;
  addPassportCard(agent, makePassportCard({ category, title, body, confidence: 'explicit', refs }));
}

/**
 * The account id is read first because the Conversion needs it, and the Conversion has to exist
 * before projects and memories can be redacted. Throws an ImportError if the archive has no chats,
 * projects or memories.
 */
export async function convertClaudeExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: ConversionListener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const read = (name: string) => zip.json(findEntryByName(zip.entries, name), name);
  const [user] = recordsOf(await read('users.json'));
  const account = sourceAccountId(firstText(user ?? {}, 'uuid'));
  const conversion = new Conversion('claude_duet', account, now, listener);
  const projects = recordsOf(conversion.redact(await read('projects.json'), 'skill'));
  const memory = conversion.redact(await read('memories.json'), 'memory');
  const agents = buildAgents(projects, now);
  // The cast holds because buildAgents puts an agent under this id before it looks at the
  // projects.
  const main = agents.get(MAIN_AGENT_ID) as MigrationAgent;
  const source = zip.items(findExportParts(zip.entries, 'conversations'));
  const chats = await addChats(conversion, agents, main, source);
  // One of the three is enough: an export with projects but without chats is still imported.
  if (chats === 0 && projects.length === 0 && memory === undefined) {
    throw new ImportError(translate('mig.err_not_claude'));
  }

  // The memories can be a single record or a list. A single record is wrapped, so that both take
  // the same path.
  const hasMemory = addMemories(agents, main, recordsOf(isRecord(memory) ? [memory] : memory));
  const projectAgents = [...agents.values()].filter((agent) => agent !== main);
  for (const agent of projectAgents) addDescriptionCard(agent);
  conversion.addRemembered([...agents.values()]);

  // An empty main agent is left out if there are project agents. Without projects it stays, so the
  // document has at least one agent.
  const hasContent = main.archive_threads.length > 0 || main.passport.cards.length > 0;
  const includedAgents =
    hasContent || projectAgents.length === 0 ? [main, ...projectAgents] : projectAgents;
  // Description cards count here as well, so an export without memories can still reach "partial"
  // for its memory.
  const cards = countCards(includedAgents);
  const { files, messages } = conversion;
  // Without any files this compares 0 with 0, so the attachments count as complete.
  const hasAllFiles = files.imported === files.seen;
  const hasProjects = projects.length > 0;
  const skills = includedAgents.reduce((sum, agent) => sum + agent.skills.length, 0);
  // The notes and the reasons below depend on the same flags, hasMemory and hasAllFiles, and have
  // to stay in step. If all files were imported, 0 is passed as seen, while refused files are
  // still handed over.
  return conversion.finish({
    exporter: 'claude-export',
    ids: includedAgents.map(({ source_agent_id }) => source_agent_id),
    agents: includedAgents,
    categories: {
      profile: describeCoverage(
        hasProjects ? 'complete' : 'partial',
        includedAgents.length,
        !hasProjects && 'mig.note_claude_profile',
      ),
      memory: describeCoverage(
        hasMemory ? 'complete' : cards > 0 ? 'partial' : 'unavailable',
        cards,
        !hasMemory && 'mig.note_claude_memory',
      ),
      history: describeCoverage(messages > 0 ? 'complete' : 'unavailable', messages),
      attachments: describeCoverage(
        hasAllFiles ? 'complete' : 'partial',
        files.imported,
        !hasAllFiles && 'mig.note_claude_files',
        { of: files.seen },
      ),
      skills: describeCoverage(
        hasProjects ? 'complete' : 'unavailable',
        skills,
        !hasProjects && 'mig.note_claude_no_projects',
      ),
      routines: describeCoverage('unavailable', 0, 'mig.note_no_routines'),
      connections: describeCoverage('unavailable', 0, 'mig.note_no_connections'),
      teams: describeCoverage('unavailable', 0, 'mig.note_no_teams'),
    },
    reasons: [
      ...(hasMemory
        ? []
        : [
            describeMissing('memory', 'requires_second_step', 'mig.note_claude_memory', {
              hint: 'mig.hint_claude_memory',
            }),
          ]),
      ...describeMissingFiles(
        { seen: hasAllFiles ? 0 : files.seen, refused: files.refused },
        'mig.note_claude_files',
      ),
      describeNotExported('routines'),
      describeNotExported('connections'),
      describeNotExported('teams'),
    ],
  });
}
