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
import { addMemoryCards, countCards, splitIntoChunks } from '../../engine/migration/passport';
import { isSecretFileName } from '../../engine/migration/redaction';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { findEntryByName, findExportParts } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type Listener } from './Conversion';
import { dropClaudeMarks } from './sourceMarks';

const MAIN = 'claude-main';

/** This export writes its times as texts. */
const timeOf = (value: unknown): number => (typeof value === 'string' ? Date.parse(value) || 0 : 0);

/** What a message says: its own text, else that of its parts. */
export function claudeMessageText({ text, content }: Json): string {
  if (typeof text === 'string' && text.trim()) return text;
  return recordsOf(content)
    .map((part) => part.text)
    .filter((part) => typeof part === 'string' && part)
    .join('\n\n');
}

/** The pages and documents that the assistant has written beside its words, and the code that it ran. */
function writtenFiles({ content }: Json): { name: string; text: string }[] {
  return recordsOf(content).flatMap(({ type, name: tool, input }) => {
    if (type !== 'tool_use') return [];
    const made = recordOf(input);
    const ran = /bash/.test(String(tool)) ? firstText(made, 'command') : '';
    const text = firstText(made, 'content', 'file_text', 'new_str', 'code') || ran;
    const name = firstText(made, 'title', 'path', 'id') || String(tool);
    return text ? [{ name, text }] : [];
  });
}

const LONGEST_SKILL = 20_000;

/** A long document goes on in further skills. */
function cutIntoSkills(name: string, about: string, text: string): ImportedSkill[] {
  const parts = splitIntoChunks(text, LONGEST_SKILL);
  return parts.map((instructions, at) => ({
    name: at === 0 ? name : `${name.slice(0, 55)}-${at + 1}`,
    description: parts.length > 1 ? `${about} (${at + 1}/${parts.length})` : about,
    instructions,
  }));
}

function skillsOf(key: string, docs: unknown): ImportedSkill[] {
  return recordsOf(docs).flatMap((doc, index) => {
    const name = firstText(doc, 'filename') || `doc-${index + 1}`;
    const content = trimmed(doc.content);
    if (!content || isSecretFileName(name)) return [];
    const plain = name.replace(/\.[^.]*$/, '');
    const skill = slugify(`${key}-${plain}`, 60) || `${key}-doc-${index + 1}`;
    return cutIntoSkills(skill, cutText(collapseText(name), 190), content);
  });
}

/** One agent for each project, and one for all that belongs to none. */
function agentsOf(projects: Json[], now: number): Map<string, MigrationAgent> {
  const main = newMigrationAgent(MAIN, 'claude', 'Claude', now, {
    description: translate('mig.claude_main_desc'),
  });
  const agents = new Map([[MAIN, main]]);
  const keys = new Set(['claude']);
  for (const project of projects) {
    const name = collapseText(firstText(project, 'name')) || translate('mig.untitled_project');
    let key = `claude-${slugify(name, 48) || 'project'}`;
    for (let number = 2; keys.has(key); number++) {
      key = `claude-${slugify(name, 44) || 'project'}-${number}`;
    }
    keys.add(key);
    const id = firstText(project, 'uuid') || `project-${agents.size}`;
    const more = omitEmpty({
      description: cutText(firstText(project, 'description'), 4000),
      soul: trimmed(project.prompt_template).slice(0, 24_000),
    });
    const skills = skillsOf(key, project.docs);
    agents.set(id, newMigrationAgent(id, key, cutText(name, 100), now, { ...more, skills }));
  }
  return agents;
}

/** Gives how many chats there were. */
async function addChats(
  conversion: Conversion,
  agents: Map<string, MigrationAgent>,
  main: MigrationAgent,
  chats: AsyncIterable<unknown>,
): Promise<number> {
  let count = 0;
  for await (const chat of conversion.each(chats, 'history')) {
    count += 1;
    const agent = agents.get(firstText(chat, 'project_uuid')) ?? main;
    const thread = conversion.openThread({
      id: firstText(chat, 'uuid') || `conv-${conversion.messages}`,
      title: firstText(chat, 'name'),
      createdAt: timeOf(chat.created_at),
      updatedAt: timeOf(chat.updated_at),
    });
    for (const message of recordsOf(chat.chat_messages)) {
      const id = firstText(message, 'uuid');
      const files = [...recordsOf(message.attachments), ...recordsOf(message.files)];
      const given = files.map((file, index) =>
        conversion.attach({
          source_id: firstText(file, 'uuid', 'file_uuid') || `${id}:${index}`,
          name: firstText(file, 'file_name', 'name') || 'file',
          ...omitEmpty({
            mime: firstText(file, 'file_type'),
            text: firstText(file, 'extracted_content'),
          }),
          ...(typeof file.file_size === 'number' && { size_bytes: file.file_size }),
        }),
      );
      const written = writtenFiles(message).map((file, index) =>
        conversion.attach({ source_id: `${id}:written:${index}`, ...file }),
      );
      const roles = { human: 'user', assistant: 'assistant' } as const;
      conversion.add(agent, thread, {
        source_message_id: id,
        role: roles[message.sender as keyof typeof roles] ?? 'system_event',
        at: timeOf(message.created_at),
        text: dropClaudeMarks(claudeMessageText(message)),
        parent: firstText(message, 'parent_message_uuid'),
        attachments: [...given, ...written],
      });
    }
    conversion.close(agent, thread);
  }
  return count;
}

/** Makes cards of all that was remembered; whether there was a memory at all. */
function addMemories(
  conversion: Conversion,
  agents: Map<string, MigrationAgent>,
  main: MigrationAgent,
  memories: Json[],
) {
  const everywhere = memories
    .map((entry) => firstText(entry, 'conversations_memory', 'memory', 'text'))
    .filter(Boolean)
    .join('\n\n');
  const ofProjects = new Map(
    memories
      .flatMap(({ project_memories }) => Object.entries(recordOf(project_memories)))
      .filter((entry): entry is [string, string] => trimmed(entry[1]) !== ''),
  );
  const add = (agent: MigrationAgent, text: string) => {
    conversion.left.memory += addMemoryCards(agent, text, 'memories.json');
  };
  add(main, everywhere);
  for (const [id, text] of ofProjects) {
    add(agents.get(id) ?? main, text);
  }
  return everywhere.trim() !== '' || ofProjects.size > 0;
}

function addDescriptionCard(agent: MigrationAgent): void {
  const body = agent.description?.trim();
  if (!body) return;
  const refs = [{ source_thread: 'projects.json', source_message_id: '', excerpt: body }];
  const card = { category: 'project', title: agent.name, body, confidence: 'explicit' } as const;
  addPassportCard(agent, makePassportCard({ ...card, refs }));
}

export async function convertClaudeExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: Listener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const read = (name: string) => zip.json(findEntryByName(zip.entries, name), name);
  const [user] = recordsOf(await read('users.json'));
  const account = sourceAccountId(firstText(user ?? {}, 'uuid'));
  const conversion = new Conversion('claude_duet', account, now, listener);
  const projects = recordsOf(conversion.redact(await read('projects.json'), 'skill'));
  const memory = conversion.redact(await read('memories.json'), 'memory');
  const agents = agentsOf(projects, now);
  const main = agents.get(MAIN) as MigrationAgent;
  const source = zip.items(findExportParts(zip.entries, 'conversations'));
  const chats = await addChats(conversion, agents, main, source);
  if (chats === 0 && projects.length === 0 && memory === undefined) {
    throw new ImportError(translate('mig.err_not_claude'));
  }

  const hasMemory = addMemories(
    conversion,
    agents,
    main,
    recordsOf(isRecord(memory) ? [memory] : memory),
  );
  const ofProjects = [...agents.values()].filter((agent) => agent !== main);
  for (const agent of ofProjects) addDescriptionCard(agent);
  conversion.addRemembered([...agents.values()]);

  const hasUse = main.archive_threads.length > 0 || main.passport.cards.length > 0;
  const kept = hasUse || ofProjects.length === 0 ? [main, ...ofProjects] : ofProjects;
  const cards = countCards(kept);
  const { files, messages } = conversion;
  const isWhole = files.imported === files.seen;
  const hasProjects = projects.length > 0;
  const skills = kept.reduce((sum, agent) => sum + agent.skills.length, 0);
  return conversion.finish({
    exporter: 'claude-export',
    ids: kept.map(({ source_agent_id }) => source_agent_id),
    agents: kept,
    categories: {
      profile: describeCoverage(
        hasProjects ? 'complete' : 'partial',
        kept.length,
        !hasProjects && 'mig.note_claude_profile',
      ),
      memory: describeCoverage(
        hasMemory ? 'complete' : cards > 0 ? 'partial' : 'unavailable',
        cards,
        !hasMemory && 'mig.note_claude_memory',
      ),
      history: describeCoverage(messages > 0 ? 'complete' : 'unavailable', messages),
      attachments: describeCoverage(
        isWhole ? 'complete' : 'partial',
        files.imported,
        !isWhole && 'mig.note_claude_files',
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
        { seen: isWhole ? 0 : files.seen, refused: files.refused },
        'mig.note_claude_files',
      ),
      describeNotExported('routines'),
      describeNotExported('connections'),
      describeNotExported('teams'),
    ],
  });
}
