import { useSyncExternalStore } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';

const storageKey = 'tolva-r18-pinned-bots';
/** Also announces other changes of how bots look; whoever reads pins just reads them again. */
const changeEvent = 'tolva:mascot-r18';
const mostStored = 6;

/** What the device refused to keep lasts as long as the page. */
let unsaved: string | null = null;
let lastText: string | null = null;
let lastPins: string[] | null = null;

function parsePins(text: string): string[] | null {
  try {
    const value: unknown = JSON.parse(text);
    if (!Array.isArray(value)) return null;
    return value.filter((id): id is string => typeof id === 'string').slice(0, mostStored);
  } catch {
    return null;
  }
}

/** The ids of the pinned bots, the oldest pin first; null when none were ever chosen. */
export function getPinnedBots(): string[] | null {
  const text = unsaved ?? deviceStorage.read(storageKey);
  if (text !== lastText) {
    lastText = text;
    lastPins = text === null ? null : parsePins(text);
  }
  return lastPins;
}

export function savePinnedBots(ids: string[]): void {
  const text = JSON.stringify(ids.slice(0, mostStored));
  unsaved = deviceStorage.write(storageKey, text) ? null : text;
  window.dispatchEvent(new CustomEvent(changeEvent, { detail: { pins: true } }));
}

/** Unpins a pinned bot, or pins it and lets the oldest pins go. */
export function togglePin(pins: string[], botId: string, most: number): string[] {
  if (pins.includes(botId)) return pins.filter((id) => id !== botId);
  return [...pins, botId].slice(-most);
}

function subscribe(notify: () => void): () => void {
  window.addEventListener(changeEvent, notify);
  return () => window.removeEventListener(changeEvent, notify);
}

export const usePinnedBots = () => useSyncExternalStore(subscribe, getPinnedBots);
