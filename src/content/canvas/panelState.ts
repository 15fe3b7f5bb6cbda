import type { CanvasArtifact } from './artifacts';

export type CanvasTab = 'preview' | 'code';

/** The state of the canvas panel. Only `canvasReducer` changes it. */
export interface CanvasPanelState {
  open: boolean;
  /** The versions that the user can browse, oldest first. All have the same kind. */
  artifacts: CanvasArtifact[];
  index: number;
  tab: CanvasTab;
  /** Whether the panel also covers the chat. */
  expanded: boolean;
}

export type CanvasAction =
  | { type: 'open'; artifacts: CanvasArtifact[]; id: string; tab?: CanvasTab | undefined }
  | { type: 'close' | 'prev' | 'next' }
  | { type: 'tab'; tab: CanvasTab }
  | { type: 'expand'; value?: boolean }
  | { type: 'goto'; index: number }
  /** The versions of the thread have changed. */
  | { type: 'sync'; artifacts: CanvasArtifact[] };

export const initialCanvasState: CanvasPanelState = {
  open: false,
  artifacts: [],
  index: 0,
  tab: 'preview',
  expanded: false,
};

export const currentArtifact = (state: CanvasPanelState): CanvasArtifact | undefined =>
  state.open ? state.artifacts[state.index] : undefined;

const goTo = (state: CanvasPanelState, index: number): CanvasPanelState =>
  index !== state.index && state.artifacts[index] ? { ...state, index } : state;

/**
 * Updates the versions. If the newest version was shown, the canvas shows the new newest one. An
 * older version stays selected.
 */
function sync(state: CanvasPanelState, artifacts: CanvasArtifact[]): CanvasPanelState {
  if (!state.open || artifacts.length === 0) return state;
  const wasNewest = state.index >= state.artifacts.length - 1;
  const shown = state.artifacts[state.index]?.id;
  const index = wasNewest ? -1 : artifacts.findIndex(({ id }) => id === shown);
  return { ...state, artifacts, index: index < 0 ? artifacts.length - 1 : index };
}

export function canvasReducer(state: CanvasPanelState, action: CanvasAction): CanvasPanelState {
  switch (action.type) {
    case 'open': {
      const { artifacts, id, tab = 'preview' } = action;
      if (artifacts.length === 0) return state;
      const index = Math.max(
        0,
        artifacts.findIndex((artifact) => artifact.id === id),
      );
      return { open: true, artifacts, index, tab, expanded: state.open && state.expanded };
    }
    case 'close':
      return state.open || state.expanded ? { ...state, open: false, expanded: false } : state;
    case 'prev':
      return goTo(state, state.index - 1);
    case 'next':
      return goTo(state, state.index + 1);
    case 'goto':
      return goTo(state, action.index);
    case 'tab':
      return state.tab === action.tab ? state : { ...state, tab: action.tab };
    case 'expand': {
      const expanded = action.value ?? !state.expanded;
      return state.expanded === expanded ? state : { ...state, expanded };
    }
    case 'sync':
      return sync(state, action.artifacts);
    default:
      return state;
  }
}

/** The maximum number of versions in the canvas. */
export const CANVAS_VERSION_WINDOW = 20;

/** Returns the newest items of a list and the number of older ones that were left out. */
export function versionWindow<Item>(
  list: readonly Item[],
  size = CANVAS_VERSION_WINDOW,
): { list: Item[]; offset: number } {
  const offset = Math.max(0, list.length - size);
  return { list: list.slice(offset), offset };
}
