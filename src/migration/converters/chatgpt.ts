/*
 * Turns a ChatGPT export archive into a migration document with a single agent. Chats are streamed
 * through the conversion's redaction, and each one with a `mapping` becomes a thread: the tree of
 * nodes is walked from its roots, and each visit reads a message's text and files and adds it
 * under its nearest kept ancestor. The conversion object and one branch counter collect totals
 * across the chats, so coverage is built after the stream has ended.
 */
import { formatCodeBlock } from '../../engine/formatCodeBlock';
import { newMigrationAgent, sourceAccountId } from '../../engine/migration/buildDocument';
import {
  attachmentsNote,
  describeCoverage,
  describeMissingFiles,
  describeNotExported,
} from '../../engine/migration/coverage';
import {
  firstText,
  type Json,
  omitEmpty,
  recordOf,
  recordsOf,
} from '../../engine/migration/fields';
import type {
  ArchiveAttachment,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { ImportError, openZip } from '../../engine/migration/openZip';
import { parseExportTime } from '../../engine/migration/parseExportTime';
import { findEntryByName, findExportParts } from '../../engine/migration/zip';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { Conversion, type ConversionListener, sortByTime } from './Conversion';
import { replaceChatGptMarks } from './sourceMarks';

const MAX_STEPS = 100_000;

interface Asset {
  id: string;
  name: string;
  mime?: string;
  size?: number;
}

const isNonEmptyText = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

/**
 * The language ends up on the opening line of the code block, so it must be a single short word.
 * `c++` passes, while `objective c` has a space and becomes `text`.
 */
const getCodeLanguage = ({ language }: Json): string =>
  typeof language === 'string' && /^[\w+-]{1,20}$/.test(language) && language !== 'unknown'
    ? language
    : 'text';

/** Returns the text and the images of a message. */
export function chatGptMessageParts(content: Json): { text: string; assets: Asset[] } {
  const texts: string[] = [];
  const assets: Asset[] = [];
  for (const part of Array.isArray(content.parts) ? content.parts : []) {
    if (isNonEmptyText(part)) texts.push(part);
    if (!isRecord(part)) continue;
    if (isNonEmptyText(part.text)) texts.push(part.text);
    const id = firstText(part, 'asset_pointer');
    if (!id) continue;
    assets.push({
      id,
      name: id.split('/').pop() || 'image',
      ...omitEmpty({ mime: firstText(part, 'content_type') }),
      ...(typeof part.size_bytes === 'number' && { size: part.size_bytes }),
    });
  }
  // Falls back to `text`, then `result`, if the parts held no text. Images found above do not
  // prevent this.
  if (texts.length === 0) {
    const other = [content.text, content.result].find(isNonEmptyText);
    // Code that the assistant ran is plain text, so it becomes a code block.
    if (other)
      texts.push(
        content.content_type === 'code' ? formatCodeBlock(other, getCodeLanguage(content)) : other,
      );
  }
  return { text: texts.join('\n\n'), assets };
}

/**
 * The number of branches in all chats. Each edited message and each regenerated answer starts a
 * new branch.
 */
interface BranchCounts {
  /**
   * Nodes without known children, on whatever branch. Two answers to one question give 2 here and
   * 1 in `extra`, because one of them stays on `main`.
   */
  ends: number;
  extra: number;
}

/**
 * Holds the nodes of one chat and the path from the last shown node up towards its root. Labels
 * are counted per instance, so `alt-1` starts anew in each chat.
 */
class ChatTree {
  private readonly nodes: Map<string, Json>;
  private readonly current = new Set<string>();
  private labels = 0;

  constructor(chat: Json) {
    // A node's own id wins over its key in the mapping, since parent and child links are looked up
    // by it.
    this.nodes = new Map(
      Object.entries(recordOf(chat.mapping)).flatMap(([key, node]) =>
        isRecord(node) ? [[firstText(node, 'id') || key, node] as const] : [],
      ),
    );
    let id = firstText(chat, 'current_node');
    // Climbs from the shown node through its parents. A parent that is unknown or already in the
    // set ends the climb, so a loop cannot hang it. With no usable `current_node` the set stays
    // empty and `walk` follows first children.
    for (let step = 0; step < MAX_STEPS && this.nodes.has(id) && !this.current.has(id); step++) {
      this.current.add(id);
      id = firstText(this.nodes.get(id) as Json, 'parent');
    }
  }

  private nextLabel = () => `alt-${++this.labels}`;

  /**
   * Visits all nodes, parents before their children. `visit` returns the id that becomes the
   * parent id of the node's children.
   */
  walk(
    branches: BranchCounts,
    visit: (node: Json, key: string, label: string, parent: string) => string,
  ) {
    // A node whose parent is unknown also counts as a root, so a broken link does not lose its
    // messages. A closed loop of parents has no root of its own.
    const roots = [...this.nodes.keys()].filter(
      (key) => !this.nodes.has(firstText(this.nodes.get(key) as Json, 'parent')),
    );
    const stack = roots.map((key, index) => ({
      key,
      label: index === 0 ? 'main' : this.nextLabel(),
      parent: '',
    }));
    // A node can be listed as a child more than once, or below itself. This set makes the walk end
    // and visits a node once at most.
    const visited = new Set<string>();
    for (let next = stack.pop(); next; next = stack.pop()) {
      const { key, label } = next;
      if (visited.has(key)) continue;
      visited.add(key);
      const node = this.nodes.get(key) as Json;
      const parent = visit(node, key, label, next.parent);
      const children = (Array.isArray(node.children) ? node.children : []).filter(
        (id): id is string => typeof id === 'string' && this.nodes.has(id),
      );
      if (children.length === 0) {
        branches.ends += 1;
        if (label !== 'main') branches.extra += 1;
      }
      // The answer that the user saw last continues the current branch. All others get a new
      // branch label.
      const main = children.find((id) => this.current.has(id)) ?? children[0];
      const below = children.map((id) => ({
        key: id,
        label: id === main ? label : this.nextLabel(),
        parent,
      }));
      // The stack returns the last item first, so reversing keeps the children in their listed
      // order. With children `a1` and `a2` and `a2` shown, `a1` gets `alt-1`, `a2` keeps the
      // label, and `a1` is visited first.
      stack.push(...below.reverse());
    }
  }
}

function addChat(
  conversion: Conversion,
  agent: MigrationAgent,
  chat: Json,
  branches: BranchCounts,
) {
  const thread = conversion.openThread({
    id: firstText(chat, 'conversation_id', 'id') || `conv-${conversion.messages}`,
    title: firstText(chat, 'title'),
    createdAt: parseExportTime(chat.create_time),
    updatedAt: parseExportTime(chat.update_time),
  });
  new ChatTree(chat).walk(branches, (node, key, branch, parent) => {
    const { message } = node;
    // Returning `parent` skips this node in the chain: its children link to the nearest ancestor
    // that was added.
    if (!isRecord(message)) return parent;
    const metadata = recordOf(message.metadata);
    const sender = firstText(recordOf(message.author), 'role');
    const { text: rawText, assets } = chatGptMessageParts(recordOf(message.content));
    const text = replaceChatGptMarks(rawText, metadata);
    for (const file of recordsOf(metadata.attachments)) {
      assets.push({
        id: firstText(file, 'id') || `${key}:${assets.length}`,
        name: firstText(file, 'name') || 'file',
        ...omitEmpty({ mime: firstText(file, 'mime_type', 'mimeType') }),
        ...(typeof file.size === 'number' && { size: file.size }),
      });
    }
    const attachments = assets.map(
      ({ id, name, mime, size }): ArchiveAttachment =>
        conversion.buildAttachment({
          source_id: id,
          name,
          ...(mime && { mime }),
          ...(size !== undefined && { size_bytes: size }),
        }),
    );
    const isHidden = metadata.is_visually_hidden_from_conversation === true;
    if (isHidden || (sender === 'system' && !text.trim())) return parent;
    const id = firstText(message, 'id') || key;
    // A system message with visible text gets this far and becomes a `system_event`, as does a
    // role other than user and assistant.
    const isAdded = conversion.addMessage(agent, thread, {
      source_message_id: id,
      role: sender === 'user' || sender === 'assistant' ? sender : 'system_event',
      at: parseExportTime(message.create_time),
      text,
      parent,
      attachments,
      branch,
    });
    return isAdded ? id : parent;
  });
  // The walk goes branch by branch, so messages need sorting by time before the thread is handed
  // over.
  sortByTime(thread);
  conversion.addThread(agent, thread);
}

export async function convertChatGptExport(
  bytes: Uint8Array,
  now = Date.now(),
  listener?: ConversionListener,
): Promise<MigrationDocument> {
  const zip = openZip(bytes);
  const read = (name: string) => zip.json(findEntryByName(zip.entries, name), name);
  const account = sourceAccountId(firstText(recordOf(await read('user.json')), 'id'));
  const conversion = new Conversion('chatgpt_dots', account, now, listener);
  const agent = newMigrationAgent('chatgpt-main', 'chatgpt', 'ChatGPT', now, {
    description: translate('mig.chatgpt_main_desc'),
  });
  const branches = { ends: 0, extra: 0 };
  let hasChats = false;
  const chats = zip.items(findExportParts(zip.entries, 'conversations'));
  for await (const chat of conversion.redactStream(chats, 'history')) {
    if (!isRecord(chat.mapping)) continue;
    // Set even if the chat yields no messages: a `mapping` is what marks the archive as a ChatGPT
    // export.
    hasChats = true;
    addChat(conversion, agent, chat, branches);
  }
  if (!hasChats) throw new ImportError(translate('mig.err_not_chatgpt'));
  conversion.addRemembered([agent]);

  const { files, messages } = conversion;
  const filesNote = attachmentsNote(zip.entries, 'mig.note_chatgpt_files');
  const cards = agent.passport.cards.length;
  const hint = 'mig.hint_chatgpt_memory';
  // Files come over by name, so attachments report 0 imported out of those seen and are `complete`
  // only when no file was seen. History is `complete` from the first message on.
  return conversion.finish({
    exporter: `chatgpt-export;branches=${branches.ends}`,
    ids: [agent.source_agent_id],
    agents: [agent],
    categories: {
      profile: describeCoverage('partial', 1, 'mig.note_chatgpt_profile'),
      memory: describeCoverage(
        cards > 0 ? 'partial' : 'unavailable',
        cards,
        'mig.note_chatgpt_memory',
      ),
      history: describeCoverage(
        messages > 0 ? 'complete' : 'unavailable',
        messages,
        branches.extra > 0 && 'mig.note_branches',
        { values: { value0: branches.extra } },
      ),
      attachments: describeCoverage(
        files.seen > 0 ? 'partial' : 'complete',
        0,
        files.seen > 0 && filesNote,
        { of: files.seen },
      ),
      skills: describeCoverage('unavailable', 0, 'mig.note_chatgpt_skills'),
      routines: describeCoverage('unavailable', 0, 'mig.note_no_routines'),
      connections: describeCoverage('unavailable', 0, 'mig.note_no_connections'),
      teams: describeCoverage('unavailable', 0, 'mig.note_no_teams'),
    },
    reasons: [
      describeNotExported('memory', hint, 'mig.note_chatgpt_memory'),
      describeNotExported('routines', hint),
      ...describeMissingFiles(files, filesNote),
      describeNotExported('connections'),
      describeNotExported('teams'),
    ],
  });
}
