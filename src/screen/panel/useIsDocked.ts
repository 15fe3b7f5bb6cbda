import { useSyncExternalStore } from 'react';

const wide = '(min-width: 1100px)';
/** 380 pixels, and the line beside it. */
const narrowestChat = 381;
const narrowestPanel = 360;

/** A second chat or the canvas needs as much of the stage as the chat itself. */
export const hasRoomBeside = (stageWidth: number, columns: number): boolean =>
  stageWidth >= columns * narrowestChat + narrowestPanel;

const findStage = () => document.querySelector('.stage577');

function isDocked(): boolean {
  if (!window.matchMedia(wide).matches) return false;
  const stage = findStage();
  if (!stage) return true;
  const isShared = stage.querySelector(
    '[data-split-stage-seq70]:not([data-split-stage-seq70=single])',
  );
  return hasRoomBeside(stage.clientWidth, isShared ? 2 : 1);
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

/** Whether the panel has a column of its own, so that the chat stays in use beside it. */
export const useIsDocked = (): boolean => useSyncExternalStore(subscribe, isDocked);
