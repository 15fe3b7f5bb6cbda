import type { AssistantModelMessage, ModelMessage, ToolModelMessage } from 'ai';
import { hashOf } from '../../base/ids';
import type { MessageRecord, TextPart, ToolCall } from '../../wire';
import { note } from './joinTurns';
import { placeOf, showResult } from './longResult';
import type { TakesThoughts } from './measured';
import { showPart } from './showFile';

export interface Step {
  /** Of its message. */
  id: string;
  call: ToolCall;
  result: string;
  part?: TextPart | undefined;
}

/** What a step has brought, as far as it may stand in the conversation. */
export function resultOf({ tool, call }: MessageRecord, room: number): string {
  const { output = '', part } = tool ?? {};
  // A file is read from its beginning on.
  if (part && !part.path) return showPart(output, part, room);
  return showResult(output, { call, part }, room);
}

/** Makers refuse the names that others give to calls, each for a reason of its own: nine letters and
 * digits are good for all. */
const nameFor = (step: Step, model: string): string =>
  step.call.thought?.model === model ? step.call.id : hashOf(step.id).slice(0, 9);

/** What a model cannot be told as calls of its own. */
const inWords = ({ call: { name, input }, result }: Step): ModelMessage =>
  note(`You have called ${name} with ${JSON.stringify(input)}, which gave:\n${result}`);

/** The calls of one answer with what became of them: every call in a conversation needs its result. A
 * model that thinks also wants to read what it thought before. */
export function showSteps(
  steps: Step[],
  { model, thoughts }: { model: string; thoughts: TakesThoughts },
): ModelMessage[] {
  const thoughtOf = ({ call: { thought } }: Step) =>
    thoughts !== 'never' && thought?.model === model ? thought : undefined;
  const reasoning = steps.flatMap((step) => thoughtOf(step)?.reasoning ?? []);
  const isBare = reasoning.length === 0 && !steps.some((step) => thoughtOf(step)?.options);
  if (thoughts === 'words' || (thoughts === 'always' && isBare)) return steps.map(inWords);
  const called: AssistantModelMessage = {
    role: 'assistant',
    content: [
      ...reasoning.map(({ text, options: providerOptions }) => ({
        type: 'reasoning' as const,
        text,
        providerOptions,
      })),
      ...steps.map((step) => ({
        type: 'tool-call' as const,
        toolCallId: nameFor(step, model),
        toolName: step.call.name,
        input: step.call.input,
        providerOptions: thoughtOf(step)?.options,
      })),
    ],
  };
  const brought: ToolModelMessage = {
    role: 'tool',
    content: steps.map((step) => ({
      type: 'tool-result',
      toolCallId: nameFor(step, model),
      toolName: step.call.name,
      output: { type: 'text', value: step.result },
      providerOptions: { tolva: placeOf(step.call, step.part) },
    })),
  };
  return [called, brought];
}
