import { useSyncExternalStore } from 'react';

const wideScreenQuery = '(min-width: 1100px)';
/** 380 pixels and the border of the chat. */
export const MIN_CHAT_WIDTH = 381;
const minPanelWidth = 360;

/**
 * Where the side panel appears: "beside" the chat in a column of its own, "instead" of a second
 * chat, or "above" the whole page.
 */
export type PanelPosition = 'beside' | 'instead' | 'above';

/** Returns the position in which no chat or canvas becomes narrower than its minimum width. */
export function getPanelPosition(stageWidth: number, mode: string | undefined): PanelPosition {
  const hasRoom = (columns: number) => stageWidth >= columns * MIN_CHAT_WIDTH + minPanelWidth;
  const hasTwoColumns = mode === 'split' || mode === 'canvas';
  if (hasRoom(hasTwoColumns ? 2 : 1)) return 'beside';
  return mode === 'split' && hasRoom(1) ? 'instead' : 'above';
}

const findStage = () => document.querySelector('.stage577');

function readPanelPosition(): PanelPosition {
  if (!window.matchMedia(wideScreenQuery).matches) return 'above';
  const stage = findStage();
  if (!stage) return 'beside';
  const columns = stage.querySelector<HTMLElement>('[data-split-stage-seq70]');
  return getPanelPosition(stage.clientWidth, columns?.dataset.splitStageSeq70);
}

function subscribe(notify: () => void): () => void {
  const query = window.matchMedia(wideScreenQuery);
  query.addEventListener('change', notify);
  const unsubscribe = () => query.removeEventListener('change', notify);
  const stage = findStage();
  if (!stage) return unsubscribe;
  const sizes = new ResizeObserver(notify);
  const columns = new MutationObserver(notify);
  sizes.observe(stage);
  columns.observe(stage, { subtree: true, attributeFilter: ['data-split-stage-seq70'] });
  return () => {
    unsubscribe();
    sizes.disconnect();
    columns.disconnect();
  };
}

export const usePanelPosition = (): PanelPosition =>
  useSyncExternalStore(subscribe, readPanelPosition);
