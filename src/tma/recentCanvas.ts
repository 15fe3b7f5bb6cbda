import { type ArtifactKind, artifactId } from '../content/canvas/artifacts';
import { readJson, tabStorage } from '../engine/deviceStorage';
import { asList, asRecord } from '../engine/records/coerce';

/** Something that was opened in the canvas since the Mini App is open. */
export interface RecentCanvas {
  id: string;
  kind: ArtifactKind;
  code: string;
  title?: string;
  messageId?: string;
  at: number;
}

const key = 'tolva.tma73.canvas.v1';
const most = 20;
const longest = 200_000;

const isCanvas = (value: unknown): value is RecentCanvas => {
  const { id, code } = asRecord(value);
  return typeof id === 'string' && typeof code === 'string';
};

export const readRecentCanvases = (): RecentCanvas[] =>
  asList(readJson(tabStorage, key)).filter(isCanvas);

export function keepRecentCanvases(recent: RecentCanvas[]): void {
  tabStorage.write(key, JSON.stringify(recent));
}

/** Puts what was opened first, and leaves what is too long to keep. */
export function addRecentCanvas(recent: RecentCanvas[], opened: unknown): RecentCanvas[] {
  const { kind, code, title, messageId } = asRecord(opened) as Partial<RecentCanvas>;
  if (!kind || typeof code !== 'string' || code.length > longest) return recent;
  const id = artifactId(kind, code);
  const entry = { id, kind, code, title, messageId, at: Date.now() } as RecentCanvas;
  return [entry, ...recent.filter((one) => one.id !== id)].slice(0, most);
}

export const findCanvas = (recent: readonly RecentCanvas[], id: string | null) =>
  recent.find((one) => one.id === id || one.messageId === id);
