import { readJson, tabStorage } from '../../../engine/deviceStorage';
import type { ArtifactKind } from '../artifacts';

const KEY = 'tolva.canvas.pin.seq77';

function readPins(): Map<string, unknown> {
  const stored = readJson(tabStorage, KEY);
  return new Map(typeof stored === 'object' && stored !== null ? Object.entries(stored) : []);
}

/** The version that the user went back to in this thread, among those of its kind. */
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
