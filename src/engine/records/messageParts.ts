/*
 * Turns unknown input into the optional parts of a Message, one reader per part. The readers share
 * no state: they view the input through asRecord, check the fields that the part cannot do
 * without, and return undefined if one is missing. readActivity is the exception, as it always
 * returns an object with a name and a failure flag.
 */
import { cutText } from '../shortenText';
import {
  asCleanBody,
  asCleanText,
  asLabel,
  asRecord,
  asSentText,
  nonEmptyText,
  oneOf,
  type RawRecord,
} from './coerce';
import { copyBooleans, copyIds } from './copyFields';
import type { Message } from './types';

const roomPhases = ['request', 'result'] as const;

export function readThreadRef(value: unknown): Message['threadRef'] {
  const raw = asRecord(value);
  const botId = nonEmptyText(raw.botId);
  const threadId = nonEmptyText(raw.threadId);
  // A reference needs both IDs, so { botId: 'b' } alone gives undefined, while a missing title is
  // replaced.
  if (botId === null || threadId === null) return undefined;
  return { botId, threadId, title: cutText(asLabel(raw.title, 'Диалог'), 240) };
}

export function readComm(value: unknown): Message['comm'] {
  const raw = asRecord(value);
  const withBotId = nonEmptyText(raw.withBotId);
  if (withBotId === null) return undefined;
  const withName = cutText(asLabel(raw.withName, 'Коллега'), 160);
  const comm: Message['comm'] = { groupId: asSentText(raw.groupId), withBotId, withName };
  copyIds(comm, raw, ['threadId']);
  return comm;
}

export function readRoomRequest(value: unknown): Message['roomRequest'] {
  const raw = asRecord(value);
  const id = nonEmptyText(raw.id);
  const phase = oneOf(raw.phase, roomPhases);
  return id !== null && phase ? { id, phase } : undefined;
}

export function readTool(value: unknown): Message['tool'] {
  const raw = asRecord(value);
  const name = asCleanText(raw.name);
  if (!name) return undefined;
  const tool: Message['tool'] = { name: cutText(name, 240) };
  const label = asCleanText(raw.label);
  // An empty label leaves the field absent; output and summary below follow the same rule.
  if (label) tool.label = cutText(label, 240);
  copyBooleans(tool, raw, ['ok']);
  const output = asCleanBody(raw.output);
  if (output) tool.output = cutText(output, 40_000);
  const summary = asCleanText(raw.summary);
  if (summary) tool.summary = cutText(summary, 2000);
  return tool;
}

/**
 * Only a partial of true or a turnSucceeded of false counts as failed. If both are missing, the
 * step is reported as not failed.
 */
export function readActivity(raw: RawRecord): Message['activity'] {
  const tool = asRecord(raw.tool);
  return {
    name: asLabel(tool.label ?? tool.name, 'Рабочий шаг'),
    failed: tool.partial === true || raw.turnSucceeded === false,
  };
}
