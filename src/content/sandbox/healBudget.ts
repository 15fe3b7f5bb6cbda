import { readJson, tabStorage } from '../../engine/deviceStorage';

const KEY = 'tolva.canvas.heal.seq77';
/** Serves alone where the tab keeps nothing. */
const counts = new Map<string, number>();

function readStored(): Record<string, unknown> {
  const stored = readJson(tabStorage, KEY);
  const isUsable = typeof stored === 'object' && stored !== null && !Array.isArray(stored);
  return isUsable ? { ...stored } : {};
}

/** How often this tab asked for a repair of this artifact. */
export function healCount(artifactId: string): number {
  const stored = Number(readStored()[artifactId]);
  return Math.max(counts.get(artifactId) ?? 0, stored || 0);
}

function change(artifactId: string, count: number): void {
  counts.set(artifactId, count);
  tabStorage.write(KEY, JSON.stringify({ ...readStored(), [artifactId]: count }));
}

/** Takes the one repair request that a tab has for each artifact; false when it is used up. */
export function takeHealBudget(artifactId: string): boolean {
  const count = healCount(artifactId);
  if (count >= 1) return false;
  change(artifactId, count + 1);
  return true;
}

/** Gives the request back when the chat could not send it. */
export const returnHealBudget = (artifactId: string): void => change(artifactId, 0);
