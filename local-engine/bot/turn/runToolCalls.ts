import { createPacer } from '../../base/letOthersPass';
import type { ToolCall } from '../../wire';
import { OPEN_TOOL } from '../browser/makeBrowserTool';
import { noteWrittenAddresses } from '../browser/ownAddresses';
import { requireReady, type Toolbox } from '../tools/toolbox';
import { findEarlierCall } from './doneBefore';
import type { LoopGuard } from './loopGuard';
import { describeOutcome } from './news';
import type { Answer, Turn } from './turn';

/** The number of read-only calls that run in parallel. */
const MAX_PARALLEL = 6;

const DONE_BEFORE =
  'Not done again: you have already made exactly this call in another version or a copy of this conversation. Call it once more only if the user wants it twice.';

interface CallContext {
  turn: Turn;
  tools: Toolbox;
  loopGuard: LoopGuard;
}

/**
 * Runs a tool call. If the user has to decide something first, returns the question, which ends
 * the turn. `before` is an earlier call that runs in parallel and whose result is stored first.
 */
async function runCall(
  { turn, tools, loopGuard }: CallContext,
  written: ToolCall,
  before?: Promise<unknown>,
): Promise<Answer | null> {
  // A call that has waited for a decision may need a tool that the bot no longer has.
  const tool = tools.find(written.name);
  const call = { ...written, act: written.act ?? tool?.hashAct?.(turn, written.input) };
  tools.keepActive(call.name);
  // To open an address does not put it anywhere.
  if (call.name !== OPEN_TOOL) await noteWrittenAddresses(turn, call.input);
  const isDeed = (await tool?.isLasting?.(call.input, turn)) === true;
  const work = async () => {
    requireReady(turn, tool);
    return (await tool.run?.(turn, call.input)) ?? '';
  };
  let checkStart = () => {
    const earlier = isDeed && findEarlierCall(turn, call);
    if (earlier)
      throw new Error(`${DONE_BEFORE}\nIts result was: ${describeOutcome(turn.w, earlier)}`);
  };
  try {
    requireReady(turn, tool);
    const answer = await tool.askFirst?.(turn, call.input, call);
    if (answer && !answer.isDone) return answer;
    if (answer) {
      checkStart();
      await turn.postApplied(answer);
      loopGuard.record(call, '');
      return null;
    }
  } catch (error) {
    turn.signal.throwIfAborted();
    checkStart = () => {
      throw error;
    };
  }
  // A failed step is stored in the conversation too, where the model reads its error.
  const name = tool?.stepName?.(call.input) ?? call.name;
  const detail = tool?.describeStep(call.input) ?? '';
  const step = { name, detail, delayMs: 0, call, isDeed, checkStart, work, before };
  const result = await turn.steps.run(step).catch((error) => {
    turn.signal.throwIfAborted();
    return String(error);
  });
  loopGuard.record(call, result);
  return null;
}

/** Groups consecutive read-only calls, which can run in parallel. */
export function groupCalls<Call>(calls: Call[], isReading: (call: Call) => boolean): Call[][] {
  const groups: Call[][] = [];
  for (const call of calls) {
    const last = groups.at(-1);
    const joins = last?.every(isReading) && last.length < MAX_PARALLEL && isReading(call);
    if (joins) last?.push(call);
    else groups.push([call]);
  }
  return groups;
}

const withPendingCalls = (question: Answer, callsBehind: ToolCall[]): Answer =>
  callsBehind.length > 0 ? { ...question, callsBehind } : question;

/**
 * Runs the tool calls of one response in order, read-only ones in parallel. If a call needs a
 * decision of the user, the turn ends with that question, and the remaining calls wait for the
 * decision.
 */
export async function runToolCalls(
  context: CallContext,
  calls: ToolCall[],
): Promise<Answer | null> {
  const isReading = ({ name }: ToolCall) => context.tools.find(name)?.isReading === true;
  let remaining = calls;
  const pace = createPacer();
  for (const group of groupCalls(calls, isReading)) {
    await pace();
    const running: Promise<Answer | null>[] = [];
    for (const call of group) running.push(runCall(context, call, running.at(-1)));
    const answers = await Promise.all(running);
    const blocked = group.filter((_, index) => answers[index]);
    remaining = remaining.slice(group.length);
    const question = answers.find((answer) => answer !== null);
    if (question) return withPendingCalls(question, [...blocked.slice(1), ...remaining]);
  }
  return null;
}
