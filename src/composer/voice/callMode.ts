import { storedValue } from '../../engine/storedValue';

export type CallMode = 'live' | 'turns';

/** Whether a call runs through a voice service, or phrase by phrase through the chat. */
export const callMode = storedValue<CallMode>({
  key: 'tolva.call.mode.v1',
  initial: 'live',
  read: (text) => (text === 'turns' ? text : undefined),
});
