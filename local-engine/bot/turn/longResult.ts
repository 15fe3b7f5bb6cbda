import { newId } from '../../base/ids';
import { addFile, findFileByPath, type StoredFile } from '../../homes/files/files';
import { readFileText } from '../../homes/files/fileText';
import type { MessageRecord, TextPart, ToolCall } from '../../wire';
import type { StepResult } from './steps';
import { countTokens, cutToTokens, endWithin } from './tokens';
import type { Turn } from './turn';

/** How many characters of a result stand in the conversation. */
export const MAX_RESULT = 30_000;
/** How many of them are its end: there stands how something went. */
const END = 10_000;

const MB = 1024 * 1024;

interface Cut {
  head: string;
  end: string;
  length: number;
  /** Under which name the bot reads on. */
  name?: string | undefined;
}

function sayCut({ head, end, length, name }: Cut): string {
  const left = `${length - head.length - end.length} more characters were left out here`;
  const rest = name && ` The whole is the file ${name}: read_file reads on from ${head.length}.`;
  return `${head}\n[… ${left}.${rest ?? ''}]\n${end}`;
}

/** By this name a bot finds the result of a call again. */
const nameFor = (call: ToolCall): string => `result-${call.id}.txt`;

/** Where a bot reads on in what a step has brought, should even less of it be shown. */
export function placeOf(call: ToolCall, part?: TextPart): { name: string; from: number } {
  return part && !part.path
    ? { name: part.name, from: part.from }
    : { name: nameFor(call), from: 0 };
}

/** Keeps a result that is too long for the conversation beside it, whole. The user gets it as a file when
 * they ask for one. */
export async function keepWhole(
  { w }: Turn,
  result: StepResult,
  call?: ToolCall,
): Promise<StepResult> {
  const { text, part } = result;
  const { length } = text;
  if (length <= MAX_RESULT || part) return result;
  const name = call ? nameFor(call) : `result-${newId()}.txt`;
  const content = Buffer.from(text);
  const kept = { name, mime: 'text/plain', content, maxBytes: 100 * MB };
  // What was done is done, also when the storage is full.
  const file = await addFile(w, kept).catch(() => null);
  const cut = { head: text.slice(0, MAX_RESULT - END), end: text.slice(-END), length };
  if (!file) return { ...result, text: sayCut(cut) };
  const whole = { name, from: 0, length, path: file.path };
  return { ...result, text: sayCut({ ...cut, name }), part: whole };
}

/** The beginning and the end of a result, as far as there is room for them. */
export function showResult(
  output: string,
  { call, part }: { call?: ToolCall | undefined; part?: TextPart | undefined },
  room: number,
): string {
  if (countTokens(output) <= room) return output;
  const [most, last] = part ? [MAX_RESULT - END, END] : [output.length, output.length];
  const end = endWithin(output.slice(-last), room / 3);
  const head = cutToTokens(output.slice(0, most), room - countTokens(end));
  const length = part?.length ?? output.length;
  return sayCut({ head, end, length, name: call && nameFor(call) });
}

type Place = Pick<Turn, 'w' | 'threadId'>;

/** The step of a conversation whose result was told under a name. */
function findStep({ w, threadId }: Place, name: string): MessageRecord['tool'] {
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

/** The file that holds a result of this conversation, if it was too long to stand there. */
export function findKept(place: Place, name: string): StoredFile | undefined {
  const path = findStep(place, name)?.part?.path;
  return path === undefined ? undefined : findFileByPath(place.w, path);
}

/** Whether a result of this conversation was too long to stand there. */
export const hasKept = ({ w, threadId }: Place): boolean =>
  w.db.first(
    `SELECT 1 FROM messages WHERE threadId = ? AND record ->> '$.tool.part.path' IS NOT NULL`,
    threadId,
  ) !== undefined;

/** The whole of a result by the name under which the bot was told of it. */
export async function readResult(place: Place, name: string): Promise<string | null> {
  const file = findKept(place, name);
  return file ? readFileText(place.w, file) : (findStep(place, name)?.output ?? null);
}
