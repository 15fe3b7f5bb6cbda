import { ReadableStream } from 'node:stream/web';
import { type JsonItem, parseItem } from '../../src/engine/migration/jsonStream';
import type {
  ArchiveThread,
  ImportedSkill,
  MigrationAgent,
} from '../../src/engine/migration/migrationDocument';
import { readMessages, readSkill, readThread } from '../../src/engine/migration/readDocument';
import {
  createRedactionCounter,
  mergeRedactionReports,
  type RedactionCounter,
  redactImportSecrets,
} from '../../src/engine/migration/redaction';
import { calculateInSteps } from '../base/database/runInSteps';
import { splitChat } from './readChat';
import type { ReceivedImport } from './receiveImport';

export type PreviewedImport = Pick<ReceivedImport, 'document' | 'chats'> &
  Partial<Pick<ReceivedImport, 'skills'>>;

/** In characters. */
const PIECE_LENGTH = 64 * 1024;

/** Formats an object whose last field is a list. The items follow in further pieces. */
const openList = (fields: object, name: string): string =>
  `${JSON.stringify(fields).slice(0, -1)},"${name}":[`;

function* formatChat(
  chat: JsonItem,
  agentId: string,
  secrets: RedactionCounter,
): Generator<string | undefined> {
  const { fields, messages } = yield* splitChat(chat);
  const thread = readThread(fields, agentId) as ArchiveThread;
  const { messages: _, ...head } = redactImportSecrets(thread, 'history', secrets);
  yield openList(head, 'messages');
  let separator = '';
  for (const message of messages) {
    const read = readMessages([parseItem(message)], thread.source_thread_id, agentId);
    yield;
    for (const one of redactImportSecrets(read, 'history', secrets)) {
      yield separator + JSON.stringify(one);
      separator = ',';
    }
  }
  yield ']}';
}

function* formatAgent(
  { archive_threads, skills, passport, ...agent }: MigrationAgent,
  chats: JsonItem[],
  receivedSkills: JsonItem[],
  secrets: RedactionCounter,
): Generator<string | undefined> {
  const { cards, ...head } = passport;
  yield `${JSON.stringify(agent).slice(0, -1)},"passport":${openList(head, 'cards')}`;
  for (const [index, card] of cards.entries()) yield (index > 0 ? ',' : '') + JSON.stringify(card);
  yield ']},"skills":[';
  yield skills.map((skill) => JSON.stringify(skill)).join();
  for (const [index, skill] of receivedSkills.entries()) {
    const read = readSkill(parseItem(skill) as ImportedSkill);
    yield (index > 0 ? ',' : '') + JSON.stringify(redactImportSecrets(read, 'history', secrets));
  }
  yield '],"archive_threads":[';
  const own = (archive_threads as unknown[]).flatMap((number) => chats[Number(number)] ?? []);
  for (const [index, chat] of own.entries()) {
    if (index > 0) yield ',';
    yield* formatChat(chat, agent.source_agent_id, secrets);
  }
  yield ']}';
}

function* formatImport({
  document,
  chats,
  skills = [],
}: PreviewedImport): Generator<string | undefined> {
  const { agents, redaction_report, ...head } = document;
  const secrets = createRedactionCounter();
  yield openList(head, 'agents');
  for (const [index, agent] of agents.entries()) {
    if (index > 0) yield ',';
    yield* formatAgent(agent, chats, skills[index] ?? [], secrets);
  }
  const report = mergeRedactionReports(redaction_report, secrets.report());
  yield `],"redaction_report":${JSON.stringify(report)}}`;
}

/**
 * Returns the document with its chats and skills as JSON. It is formatted message by message, with
 * other requests served in between, because there can be years of chats.
 */
export async function previewImport(received: PreviewedImport): Promise<Response> {
  const pieces: Uint8Array[] = [];
  let text = '';
  const flush = () => {
    pieces.push(Buffer.from(text));
    text = '';
  };
  function* format(): Generator<void> {
    for (const piece of formatImport(received)) {
      text += piece ?? '';
      if (text.length > PIECE_LENGTH) flush();
      yield;
    }
  }
  await calculateInSteps(format());
  flush();
  const body = ReadableStream.from(pieces) as unknown as BodyInit;
  return new Response(body, { headers: { 'content-type': 'application/json' } });
}
