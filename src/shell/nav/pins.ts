import { emitPageEvent } from '../../engine/pageEvents';
import { collect } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';
import { useStore } from '../kit/useStore';

const maxStored = 6;

const pins = storedValue<string[] | null>({
  key: 'tolva-r18-pinned-bots',
  initial: null,
  read(text) {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids)
      ? collect(ids, (id) => (typeof id === 'string' ? id : null), maxStored)
      : null;
  },
  write: JSON.stringify,
  event: 'tolva:mascot-r18',
});

/** The ids of the pinned bots, the oldest pin first, or null if the user has never pinned a bot. */
export const getPinnedBots = pins.read;

export function savePinnedBots(ids: string[]): void {
  pins.set(ids.slice(0, maxStored));
  emitPageEvent('tolva:mascot-r18', { pins: true });
}

/** Unpins a pinned bot. Pins any other bot and drops the oldest pins beyond the limit. */
export function togglePin(pins: string[], botId: string, max: number): string[] {
  if (pins.includes(botId)) return pins.filter((id) => id !== botId);
  return [...pins, botId].slice(-max);
}

export const usePinnedBots = () => useStore(pins, (ids) => ids);
