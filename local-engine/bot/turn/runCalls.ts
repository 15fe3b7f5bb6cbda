import type { ToolCall } from '../../wire';
import { askForHeld } from '../tools/heldRequests';
import type { Toolbox } from '../tools/toolbox';
import type { Circles } from './circles';
import type { Answer, Turn } from './turn';

/** How many calls that only read run at the same time. */
const SIDE_BY_SIDE = 6;

interface Work {
  turn: Turn;
  tools: Toolbox;
  circles: Circles;
}

/** Gives an answer when the call ends the turn. Its result stands behind that of the one `before`. */
async function run(
  { turn, tools, circles }: Work,
  call: ToolCall,
  before?: Promise<unknown>,
): Promise<Answer | null> {
  const tool = tools.find(call.name);
  if (!tool) return null;
  let work = async () => (await tool.work?.(turn, call.input)) ?? '';
  try {
    const question = await tool.ask?.(turn, call.input, call);
    if (question) return question;
  } catch (error) {
    work = () => Promise.reject(error);
  }
  // A step that failed stands in the conversation as well; the model reads it there.
  const name = tool.stepName?.(call.input) ?? tool.name;
  const step = { name, detail: tool.detail(call.input), takes: 0, call, work, before };
  const result = await turn.steps.run(step).catch((error) => {
    turn.signal.throwIfAborted();
    return String(error);
  });
  circles.note(call, result);
  return null;
}

/** Cuts calls into groups: those that only read and follow each other are together. */
export function groupCalls<Call>(calls: Call[], isReading: (call: Call) => boolean): Call[][] {
  const groups: Call[][] = [];
  for (const call of calls) {
    const last = groups.at(-1);
    const joins = last?.every(isReading) && last.length < SIDE_BY_SIDE && isReading(call);
    if (joins) last?.push(call);
    else groups.push([call]);
  }
  return groups;
}

/** Runs the calls of one answer in their order, those that only read side by side. Gives an answer when
 * one of them ends the turn. */
export async function runCalls(work: Work, calls: ToolCall[]): Promise<Answer | null> {
  const isReading = ({ name }: ToolCall) => work.tools.find(name)?.isReading === true;
  for (const group of groupCalls(calls, isReading)) {
    // A page may take a while until it sends what was pressed before.
    const held = askForHeld(work.turn);
    if (held) return held;
    const running: Promise<Answer | null>[] = [];
    for (const call of group) running.push(run(work, call, running.at(-1)));
    const end = (await Promise.all(running)).find((answer) => answer !== null);
    if (end) return end;
  }
  return askForHeld(work.turn);
}
