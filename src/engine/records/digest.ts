/*
 * Converts a raw turn summary into a TurnDigest with limited lists and texts. normalizeTurnDigest
 * gives tools, files and memory changes to separate readers, and returns undefined for a value
 * without fields.
 */
import { cutText } from '../shortenText';
import {
  asLabel,
  asList,
  asNumber,
  asRecord,
  collect,
  hasFields,
  isNumber,
  nonEmptyText,
} from './coerce';
import { copyIds, copyNumbers } from './copyFields';
import type { TurnDigest } from './types';

const readFilePath = (item: unknown): string | null => {
  const path = nonEmptyText(item);
  // A path of 599 characters is kept, and one of 600 is dropped whole instead of being shortened.
  return path !== null && path.length < 600 ? path : null;
};

function readTool(item: unknown): TurnDigest['tools'][number] {
  const raw = asRecord(item);
  // An invalid item still gives an entry, with the default name and a count of 0.
  return {
    name: cutText(asLabel(raw.name, 'Рабочий шаг'), 160),
    count: Math.max(0, asNumber(raw.count)),
  };
}

function readMemoryChange(item: unknown): NonNullable<TurnDigest['memory']>[number] | null {
  const raw = asRecord(item);
  const path = nonEmptyText(raw.path);
  if (path === null) return null;
  // An unknown kind counts as an update, so the change is not lost.
  const kind = raw.kind === 'created' || raw.kind === 'deleted' ? raw.kind : 'updated';
  return { path: cutText(path, 512), kind };
}

function readFiles(value: unknown): TurnDigest['files'] {
  if (!hasFields(value)) return undefined;
  // The limit of 60 counts valid paths, so invalid entries take up no places.
  const files: NonNullable<TurnDigest['files']> = {
    changed: collect(value.changed, readFilePath, 60),
    added: collect(value.added, readFilePath, 60),
    deleted: collect(value.deleted, readFilePath, 60),
  };
  if (isNumber(value.truncated) && value.truncated > 0) files.truncated = value.truncated;
  return files;
}

/** Reads the summary of a finished turn: its duration, its tools and its changes. */
export function normalizeTurnDigest(value: unknown): TurnDigest | undefined {
  if (!hasFields(value)) return undefined;
  // The tools are cut to 50 before they are read, which works because readTool drops none.
  const digest: TurnDigest = {
    durationMs: Math.max(0, asNumber(value.durationMs)),
    tools: asList(value.tools).slice(0, 50).map(readTool),
  };
  // A missing total stays absent, so it can be told apart from 0.
  if (isNumber(value.toolCalls)) digest.toolCalls = Math.max(0, value.toolCalls);
  if (isNumber(value.toolsDropped)) digest.toolsDropped = Math.max(0, value.toolsDropped);
  const files = readFiles(value.files);
  if (files) digest.files = files;
  const memory = collect(value.memory, readMemoryChange, 30);
  if (memory.length > 0) digest.memory = memory;
  copyIds(digest, value, ['threadId', 'turnId']);
  copyNumbers(digest, value, ['at']);
  return digest;
}
