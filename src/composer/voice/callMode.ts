import { storedValue } from '../../engine/storedValue';

export type CallMode = 'live' | 'turns';

/** `live` calls use a voice service. `turns` calls send one phrase at a time to the chat. */
export const callMode = storedValue<CallMode>({
  key: 'tolva.call.mode.v1',
  initial: 'live',
  read: (text) => (text === 'turns' ? text : undefined),
});
