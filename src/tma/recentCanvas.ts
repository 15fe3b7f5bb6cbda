import { type ArtifactKind, artifactId } from '../content/canvas/artifacts';
import { readJson, tabStorage } from '../engine/deviceStorage';
import { asList, asRecord } from '../engine/records/coerce';

/** A canvas that was opened in this session of the Mini App. */
export interface RecentCanvas {
  id: string;
  kind: ArtifactKind;
  code: string;
  title?: string;
  messageId?: string;
  at: number;
}

const storageKey = 'tolva.tma73.canvas.v1';
const maxEntries = 20;
const maxCodeLength = 200_000;

const isCanvas = (value: unknown): value is RecentCanvas => {
  const { id, code } = asRecord(value);
  return typeof id === 'string' && typeof code === 'string';
};

export const readRecentCanvases = (): RecentCanvas[] =>
  asList(readJson(tabStorage, storageKey)).filter(isCanvas);

export function saveRecentCanvases(recent: RecentCanvas[]): void {
  tabStorage.write(storageKey, JSON.stringify(recent));
}

/**
 * Adds an opened canvas at the start of the list. Canvases that are too long for the storage are
 * ignored.
 */
export function addRecentCanvas(recent: RecentCanvas[], opened: unknown): RecentCanvas[] {
  const { kind, code, title, messageId } = asRecord(opened) as Partial<RecentCanvas>;
  if (!kind || typeof code !== 'string' || code.length > maxCodeLength) return recent;
  const id = artifactId(kind, code);
  const entry = { id, kind, code, title, messageId, at: Date.now() } as RecentCanvas;
  return [entry, ...recent.filter((one) => one.id !== id)].slice(0, maxEntries);
}

export const findCanvas = (recent: readonly RecentCanvas[], id: string | null) =>
  recent.find((one) => one.id === id || one.messageId === id);
