import type { AssistantModelMessage, ModelMessage, ToolModelMessage } from 'ai';
import { hashOf } from '../../base/ids';
import type { MessageRecord, TextPart, ToolCall } from '../../wire';
import { formatTextPart } from './formatFile';
import type { ReasoningMode } from './learnedLimits';
import { getReadPosition, truncateResult } from './longResult';
import { makeNote, wrapInTag } from './notes';

export interface ToolStep {
  /** The id of the message that holds the step. */
  id: string;
  call: ToolCall;
  result: string;
  part?: TextPart | undefined;
}

/** Returns the result of a step within the token limit. */
export function formatResult({ tool, call }: MessageRecord, maxTokens: number): string {
  const { output = '', part } = tool ?? {};
  // Parts of files are cut at the end only, so that the model can continue reading there.
  if (part && !part.path) return formatTextPart(output, part, maxTokens);
  return truncateResult(output, { call, part }, maxTokens);
}

/**
 * Call ids of other providers may be rejected, so calls of other models get a new id. Nine
 * letters and digits are valid everywhere.
 */
const getCallId = (step: ToolStep, model: string): string =>
  step.call.thought?.model === model ? step.call.id : hashOf(step.id).slice(0, 9);

/** Describes a call as text, for models that would reject it as a tool call. */
const formatAsText = ({ call: { name, input }, result }: ToolStep): ModelMessage =>
  makeNote(
    `You have called ${name}. What you sent and what it gave:`,
    wrapInTag('output', `${JSON.stringify(input)}\n\n${result}`),
  );

/**
 * Builds the messages for the tool calls of one response and their results. Every call needs a
 * result, and models with reasoning also need their earlier reasoning.
 */
export function buildToolMessages(
  steps: ToolStep[],
  { model, thoughts }: { model: string; thoughts: ReasoningMode },
): ModelMessage[] {
  const thoughtOf = ({ call: { thought } }: ToolStep) =>
    thoughts !== 'never' && thought?.model === model ? thought : undefined;
  const reasoning = steps.flatMap((step) => thoughtOf(step)?.reasoning ?? []);
  const isBare = reasoning.length === 0 && !steps.some((step) => thoughtOf(step)?.options);
  if (thoughts === 'words' || (thoughts === 'always' && isBare)) return steps.map(formatAsText);
  const callMessage: AssistantModelMessage = {
    role: 'assistant',
    content: [
      ...reasoning.map(({ text, options: providerOptions }) => ({
        type: 'reasoning' as const,
        text,
        providerOptions,
      })),
      ...steps.map((step) => ({
        type: 'tool-call' as const,
        toolCallId: getCallId(step, model),
        toolName: step.call.name,
        input: step.call.input,
        providerOptions: thoughtOf(step)?.options,
      })),
    ],
  };
  const resultMessage: ToolModelMessage = {
    role: 'tool',
    content: steps.map((step) => ({
      type: 'tool-result',
      toolCallId: getCallId(step, model),
      toolName: step.call.name,
      output: { type: 'text', value: step.result },
      providerOptions: { tolva: getReadPosition(step.call, step.part) },
    })),
  };
  return [callMessage, resultMessage];
}
