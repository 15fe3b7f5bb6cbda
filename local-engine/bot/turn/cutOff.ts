import type { ToolCall } from '../../wire';

/** A call of a model that has begun. */
export interface Underway {
  name: string;
  label: string;
  call: ToolCall;
}

const output =
  'This was cut off before its result came. It may have happened or not: find out before you try again.';

/** The result of a call that was cut off. Without one the model would simply call again. */
export const cutOff = ({ name, label, call }: Underway) => ({
  kind: 'activity',
  text: '',
  tool: { name, label, ok: false, output },
  turnSucceeded: false,
  call,
});
