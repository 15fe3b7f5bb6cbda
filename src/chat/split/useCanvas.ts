import { useEffect, useReducer } from 'react';
import {
  type CanvasArtifact,
  type CanvasOpenRequest,
  extractArtifacts,
  resolveCanvasOpen,
} from '../../content/canvas/artifacts';
import {
  type CanvasPanelState,
  canvasReducer,
  currentArtifact,
  initialCanvasState,
  versionWindow,
} from '../../content/canvas/panelState';
import { isTrustedStateKey } from '../../content/sandbox/stateStore';
import type { Message } from '../../engine/records/types';
import type { EngineState } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { isOtherThread, type SplitTarget } from './splitTargets';

/** Sets the thread id of all artifacts that come from these messages. */
const assignThread = (artifacts: CanvasArtifact[], messages: Message[], threadId: string) =>
  artifacts.map((artifact) =>
    messages.some(({ id }) => id === artifact.messageId) ? { ...artifact, threadId } : artifact,
  );

/** Returns the newest versions and the requested one, which may be older than all of them. */
export function getVersionsToOpen(
  messages: Message[],
  request: CanvasOpenRequest,
): { artifacts: CanvasArtifact[]; id: string } | null {
  const { list, index } = resolveCanvasOpen(extractArtifacts(messages), request);
  const requested = list[index];
  if (!requested) return null;
  const { stateKey78 } = request;
  const opened = isTrustedStateKey(stateKey78)
    ? { ...requested, trustedStateKey78: stateKey78 }
    : requested;
  const newest = versionWindow(list);
  const position = index - newest.offset;
  const artifacts =
    position < 0 ? [opened, ...newest.list.slice(1)] : newest.list.with(position, opened);
  return { artifacts, id: opened.id };
}

/** Returns the new list of versions for an open canvas, or null if nothing has changed. */
export function getUpdatedVersions(
  messages: Message[],
  state: CanvasPanelState,
): CanvasArtifact[] | null {
  const current = currentArtifact(state);
  if (!current) return null;
  const { list } = versionWindow(
    extractArtifacts(messages).filter(({ kind }) => kind === current.kind),
  );
  const isSame =
    list.length === state.artifacts.length && list.at(-1)?.id === state.artifacts.at(-1)?.id;
  if (isSame || !list.some(({ id }) => id === current.id)) return null;
  // The storage key of an app's state is checked only when the app is opened. The new versions
  // therefore keep the keys that have been checked.
  const keys = new Map(state.artifacts.map(({ id, trustedStateKey78 }) => [id, trustedStateKey78]));
  return list.map((artifact) => {
    const trustedStateKey78 = keys.get(artifact.id);
    return trustedStateKey78 ? { ...artifact, trustedStateKey78 } : artifact;
  });
}

/** The canvas of the selected thread. */
export function useCanvas(engine: EngineState, target: SplitTarget | null) {
  const [canvas, dispatch] = useReducer(canvasReducer, initialCanvasState);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const messages = useStore(engine, (state) => (canvas.open ? state.selectedMessages : null));

  useEffect(() => {
    const artifacts = messages && getUpdatedVersions(messages, canvas);
    if (artifacts) dispatch({ type: 'sync', artifacts });
  }, [messages, canvas]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: closes the canvas when another thread opens
  useEffect(() => () => dispatch({ type: 'close' }), [threadId]);

  const open = (request: CanvasOpenRequest) => {
    const { selection, selectedMessages, threadsSeq70 } = engine.get();
    const { threadId: otherId = '' } = target ?? {};
    const paneMessages = (isOtherThread(selection, target) && threadsSeq70[otherId]) || [];
    const versions = getVersionsToOpen([...selectedMessages, ...paneMessages], request);
    if (!versions) return;
    const artifacts = assignThread(versions.artifacts, paneMessages, otherId);
    dispatch({ type: 'open', id: versions.id, artifacts, tab: request.tab });
  };
  return { canvas, dispatch, open };
}
