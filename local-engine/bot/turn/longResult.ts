import { newId } from '../../base/ids';
import type { MessageRecord, TextPart, ToolCall } from '../../wire';
import { addFile, findFileByPath, type StoredFile } from '../../workspaces/files/files';
import { readFileText } from '../../workspaces/files/fileText';
import type { StepResult } from './steps';
import { countTokens, takeFirstTokens, takeLastTokens } from './tokens';
import type { Turn } from './turn';

/** In characters. Longer results are stored as a file. */
export const MAX_RESULT_LENGTH = 30_000;
/**
 * The part of `MAX_RESULT_LENGTH` for the end of a result, which often contains the error or
 * outcome.
 */
const END_LENGTH = 10_000;

const MB = 1024 * 1024;

interface CutResult {
  head: string;
  end: string;
  length: number;
  /** The file name under which the bot can read the rest. */
  name?: string | undefined;
}

function formatCutResult({ head, end, length, name }: CutResult): string {
  const omittedText = `${length - head.length - end.length} more characters were left out here`;
  const rest = name && ` The whole is the file ${name}: read_file reads on from ${head.length}.`;
  return `${head}\n[… ${omittedText}.${rest ?? ''}]\n${end}`;
}

/** The file name under which a bot can read the result of a call again. */
const getResultName = (call: ToolCall): string => `result-${call.id}.txt`;

/**
 * Returns the file name and position at which the bot can continue to read the output of a step.
 */
export function getReadPosition(call: ToolCall, part?: TextPart): { name: string; from: number } {
  return part && !part.path
    ? { name: part.name, from: part.from }
    : { name: getResultName(call), from: 0 };
}

/**
 * Stores a result as a file if it is too long for the conversation, and returns its beginning and
 * end. The user only receives the file on request.
 */
export async function storeLongResult(
  { w }: Turn,
  result: StepResult,
  call?: ToolCall,
): Promise<StepResult> {
  const { text, part } = result;
  const { length } = text;
  if (length <= MAX_RESULT_LENGTH || part) return result;
  const name = call ? getResultName(call) : `result-${newId()}.txt`;
  const content = Buffer.from(text);
  const newFile = { name, mime: 'text/plain', content, maxBytes: 100 * MB };
  // The step has already run, so a full disk must not make it fail.
  const file = await addFile(w, newFile).catch(() => null);
  const cut = {
    head: text.slice(0, MAX_RESULT_LENGTH - END_LENGTH),
    end: text.slice(-END_LENGTH),
    length,
  };
  if (!file) return { ...result, text: formatCutResult(cut) };
  const storedPart = { name, from: 0, length, path: file.path };
  return { ...result, text: formatCutResult({ ...cut, name }), part: storedPart };
}

/** Returns the beginning and the end of a result within the token limit. */
export function truncateResult(
  output: string,
  { call, part }: { call?: ToolCall | undefined; part?: TextPart | undefined },
  maxTokens: number,
): string {
  if (countTokens(output) <= maxTokens) return output;
  const [most, last] = part
    ? [MAX_RESULT_LENGTH - END_LENGTH, END_LENGTH]
    : [output.length, output.length];
  const end = takeLastTokens(output.slice(-last), maxTokens / 3);
  const head = takeFirstTokens(output.slice(0, most), maxTokens - countTokens(end));
  const length = part?.length ?? output.length;
  return formatCutResult({ head, end, length, name: call && getResultName(call) });
}

type ThreadScope = Pick<Turn, 'w' | 'threadId'>;

/** Returns the tool result of this conversation that has the given file name. */
function findToolResult({ w, threadId }: ThreadScope, name: string): MessageRecord['tool'] {
  const [, id] = /^result-([\w-]+)\.txt$/.exec(name) ?? [];
  if (!id) return undefined;
  const row = w.db.first<{ record: string }>(
    `SELECT record FROM messages WHERE threadId = ? AND record ->> '$.call.id' = ?
      AND record -> '$.tool' IS NOT NULL ORDER BY seq DESC`,
    threadId,
    id,
  );
  return row && (JSON.parse(row.record) as MessageRecord).tool;
}

/** Returns the file with a long result of this conversation, if there is one. */
export function findStoredResult(scope: ThreadScope, name: string): StoredFile | undefined {
  const path = findToolResult(scope, name)?.part?.path;
  return path === undefined ? undefined : findFileByPath(scope.w, path);
}

/** Returns whether this conversation has a long result that was stored as a file. */
export const hasStoredResult = ({ w, threadId }: ThreadScope): boolean =>
  w.db.first(
    `SELECT 1 FROM messages INDEXED BY messagesWithParts
      WHERE threadId = ? AND instr(record, '"part":')
        AND record ->> '$.tool.part.path' IS NOT NULL`,
    threadId,
  ) !== undefined;

/** Returns the full text of a result by its file name. */
export async function readResult(scope: ThreadScope, name: string): Promise<string | null> {
  const file = findStoredResult(scope, name);
  return file ? readFileText(scope.w, file) : (findToolResult(scope, name)?.output ?? null);
}
