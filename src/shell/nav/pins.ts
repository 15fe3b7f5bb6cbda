import { tell } from '../../engine/pageEvents';
import { collect } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';
import { useStore } from '../kit/useStore';

const mostStored = 6;

const pins = storedValue<string[] | null>({
  key: 'tolva-r18-pinned-bots',
  initial: null,
  read(text) {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids)
      ? collect(ids, (id) => (typeof id === 'string' ? id : null), mostStored)
      : null;
  },
  write: JSON.stringify,
  event: 'tolva:mascot-r18',
});

/** The ids of the pinned bots, the oldest pin first; null when none were ever chosen. */
export const getPinnedBots = pins.read;

export function savePinnedBots(ids: string[]): void {
  pins.set(ids.slice(0, mostStored));
  tell('tolva:mascot-r18', { pins: true });
}

/** Unpins a pinned bot, or pins it and lets the oldest pins go. */
export function togglePin(pins: string[], botId: string, most: number): string[] {
  if (pins.includes(botId)) return pins.filter((id) => id !== botId);
  return [...pins, botId].slice(-most);
}

export const usePinnedBots = () => useStore(pins, (ids) => ids);
