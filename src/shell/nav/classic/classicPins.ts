import { collect, nonEmptyText } from '../../../engine/records/coerce';
import { storedValue } from '../../../engine/storedValue';

export const CLASSIC_PINS = 4;

export const classicPins = storedValue<string[] | null>({
  key: 'tolva-2a-ui-pinned-bots',
  initial: null,
  read(text) {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids)
      ? [...new Set(collect(ids, nonEmptyText))].slice(0, CLASSIC_PINS)
      : null;
  },
  write: JSON.stringify,
});

/** The ids of the pinned bots, or null if the user has never pinned a bot. */
export const readPinnedBots = classicPins.get;
