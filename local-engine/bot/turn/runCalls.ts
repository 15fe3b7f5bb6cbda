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
    const answer = await tool.ask?.(turn, call.input, call);
    if (answer && !answer.isDone) return answer;
    if (answer) {
      await turn.doNow(answer);
      circles.note(call, '');
      return null;
    }
  } catch (error) {
    turn.signal.throwIfAborted();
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

const behind = (question: Answer, callsBehind: ToolCall[]): Answer =>
  callsBehind.length > 0 ? { ...question, callsBehind } : question;

/** Runs the calls of one answer in their order, those that only read side by side. Gives an answer when
 * one of them asks the user, which ends the turn; the calls that are left wait behind it. */
export async function runCalls(work: Work, calls: ToolCall[]): Promise<Answer | null> {
  const isReading = ({ name }: ToolCall) => work.tools.find(name)?.isReading === true;
  let left = calls;
  for (const group of groupCalls(calls, isReading)) {
    // A page may take a while until it sends what was pressed before.
    const held = askForHeld(work.turn);
    if (held) return behind(held, left);
    const running: Promise<Answer | null>[] = [];
    for (const call of group) running.push(run(work, call, running.at(-1)));
    const answers = await Promise.all(running);
    const asking = group.filter((_, index) => answers[index]);
    left = left.slice(group.length);
    const question = answers.find((answer) => answer !== null);
    if (question) return behind(question, [...asking.slice(1), ...left]);
  }
  return askForHeld(work.turn);
}
