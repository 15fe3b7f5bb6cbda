import {
  type CanvasArtifact,
  type CanvasOpenRequest,
  extractArtifacts,
  resolveCanvasOpen,
} from '../../content/canvas/artifacts';
import {
  type CanvasPanelState,
  currentArtifact,
  versionWindow,
} from '../../content/canvas/panelState';
import { isTrustedStateKey } from '../../content/sandbox/stateStore';
import type { Message } from '../../engine/records/types';

/** The same messages' artifacts, each with the chat to which it belongs. */
export const inThread = (artifacts: CanvasArtifact[], messages: Message[], threadId: string) =>
  artifacts.map((artifact) =>
    messages.some(({ id }) => id === artifact.messageId) ? { ...artifact, threadId } : artifact,
  );

/** The versions to browse and the one that was asked for, which may be older than all others. */
export function versionsToOpen(
  messages: Message[],
  request: CanvasOpenRequest,
): { artifacts: CanvasArtifact[]; id: string } | null {
  const { list, index } = resolveCanvasOpen(extractArtifacts(messages), request);
  const found = list[index];
  if (!found) return null;
  const { stateKey78 } = request;
  const opened = isTrustedStateKey(stateKey78)
    ? { ...found, trustedStateKey78: stateKey78 }
    : found;
  const newest = versionWindow(list);
  const at = index - newest.offset;
  const artifacts = at < 0 ? [opened, ...newest.list.slice(1)] : newest.list.with(at, opened);
  return { artifacts, id: opened.id };
}

/** The versions that an open canvas shows from now on, or null when nothing has changed for it. */
export function versionsToSync(
  messages: Message[],
  state: CanvasPanelState,
): CanvasArtifact[] | null {
  const shown = currentArtifact(state);
  if (!shown) return null;
  const { list } = versionWindow(
    extractArtifacts(messages).filter(({ kind }) => kind === shown.kind),
  );
  const isSame =
    list.length === state.artifacts.length && list.at(-1)?.id === state.artifacts.at(-1)?.id;
  if (isSame || !list.some(({ id }) => id === shown.id)) return null;
  // The name of the state that an app keeps was vouched for once, when it was opened.
  const keys = new Map(state.artifacts.map(({ id, trustedStateKey78 }) => [id, trustedStateKey78]));
  return list.map((artifact) => {
    const trustedStateKey78 = keys.get(artifact.id);
    return trustedStateKey78 ? { ...artifact, trustedStateKey78 } : artifact;
  });
}
