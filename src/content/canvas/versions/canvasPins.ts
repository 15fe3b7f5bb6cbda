import { readJson, tabStorage } from '../../../engine/deviceStorage';
import type { ArtifactKind } from '../artifacts';

const KEY = 'tolva.canvas.pin.seq77';

function readPins(): Map<string, unknown> {
  const stored = readJson(tabStorage, KEY);
  return new Map(typeof stored === 'object' && stored !== null ? Object.entries(stored) : []);
}

/** Returns the id of the artifact that the user has rolled back to, for this thread and kind. */
export function readCanvasPin(threadKey: string, kind: ArtifactKind): string | undefined {
  const pinned = readPins().get(`${threadKey}:${kind}`);
  return typeof pinned === 'string' ? pinned : undefined;
}

export function writeCanvasPin(
  threadKey: string,
  kind: ArtifactKind,
  artifactId: string | undefined,
): void {
  const pins = readPins();
  if (artifactId) pins.set(`${threadKey}:${kind}`, artifactId);
  else pins.delete(`${threadKey}:${kind}`);
  tabStorage.write(KEY, JSON.stringify(Object.fromEntries(pins)));
}
