import type { MessageRecord, ToolCall } from '../../wire';

export interface RunningCall {
  name: string;
  label: string;
  call: ToolCall;
  /** Whether it may have changed something. */
  isDeed: boolean;
}

const output =
  'This was cut off before its result came. It may have happened or not: find out before you try again.';

export const isInterrupted = ({ tool }: MessageRecord): boolean => tool?.output === output;

/**
 * Returns the message for a tool call that was interrupted. Without a result, the model would
 * simply repeat the call.
 */
export const makeInterruptedCall = ({ name, label, call }: Omit<RunningCall, 'isDeed'>) => ({
  kind: 'activity',
  text: '',
  tool: { name, label, ok: false, output },
  turnSucceeded: false,
  call,
});
