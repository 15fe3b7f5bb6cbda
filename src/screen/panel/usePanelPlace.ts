import { useSyncExternalStore } from 'react';

const wide = '(min-width: 1100px)';
/** 380 pixels, and the line beside it. */
const narrowestChat = 381;
const narrowestPanel = 360;

/**
 * Where the panel stands: in a column of its own, in that of the second chat, or over the page, which
 * then waits for it.
 */
export type PanelPlace = 'beside' | 'instead' | 'above';

/** Every chat keeps its width, and so does the canvas. */
export function placePanel(stageWidth: number, mode: string | undefined): PanelPlace {
  const hasRoom = (columns: number) => stageWidth >= columns * narrowestChat + narrowestPanel;
  const isShared = mode === 'split' || mode === 'canvas';
  if (hasRoom(isShared ? 2 : 1)) return 'beside';
  return mode === 'split' && hasRoom(1) ? 'instead' : 'above';
}

const findStage = () => document.querySelector('.stage577');

function readPlace(): PanelPlace {
  if (!window.matchMedia(wide).matches) return 'above';
  const stage = findStage();
  if (!stage) return 'beside';
  const columns = stage.querySelector<HTMLElement>('[data-split-stage-seq70]');
  return placePanel(stage.clientWidth, columns?.dataset.splitStageSeq70);
}

function subscribe(notify: () => void): () => void {
  const query = window.matchMedia(wide);
  query.addEventListener('change', notify);
  const end = () => query.removeEventListener('change', notify);
  const stage = findStage();
  if (!stage) return end;
  const sizes = new ResizeObserver(notify);
  const columns = new MutationObserver(notify);
  sizes.observe(stage);
  columns.observe(stage, { subtree: true, attributeFilter: ['data-split-stage-seq70'] });
  return () => {
    end();
    sizes.disconnect();
    columns.disconnect();
  };
}

export const usePanelPlace = (): PanelPlace => useSyncExternalStore(subscribe, readPlace);
