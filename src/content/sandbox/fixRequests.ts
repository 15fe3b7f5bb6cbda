import { readJson, tabStorage } from '../../engine/deviceStorage';

const KEY = 'tolva.canvas.heal.seq77';
/** The number of requested fixes by artifact id. Needed if the tab's storage is unavailable. */
const counts = new Map<string, number>();

function readStored(): Record<string, unknown> {
  const stored = readJson(tabStorage, KEY);
  const isUsable = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return isUsable ? { ...stored } : {};
}

/** Returns how often this tab has requested a fix for the artifact. */
export function healCount(artifactId: string): number {
  const stored = Number(readStored()[artifactId]);
  return Math.max(counts.get(artifactId) ?? 0, stored || 0);
}

function saveHealCount(artifactId: string, count: number): void {
  counts.set(artifactId, count);
  tabStorage.write(KEY, JSON.stringify({ ...readStored(), [artifactId]: count }));
}

/**
 * Returns true if the user may ask the bot to fix this artifact, and counts the request. Each tab
 * allows only one request per artifact.
 */
export function takeHealBudget(artifactId: string): boolean {
  const count = healCount(artifactId);
  if (count >= 1) return false;
  saveHealCount(artifactId, count + 1);
  return true;
}

/** Allows another fix request if the chat could not send the first one. */
export const restoreHealBudget = (artifactId: string): void => saveHealCount(artifactId, 0);
