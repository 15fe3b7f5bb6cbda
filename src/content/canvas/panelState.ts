import type { CanvasArtifact } from './artifacts';

export type CanvasTab = 'preview' | 'code';

/** What the canvas shows; its host keeps it and changes it only through `canvasReducer`. */
export interface CanvasPanelState {
  open: boolean;
  /** The versions to browse, oldest first, all of one kind. */
  artifacts: CanvasArtifact[];
  index: number;
  tab: CanvasTab;
  /** The side panel takes the place of the chat too. */
  expanded: boolean;
}

export type CanvasAction =
  | { type: 'open'; artifacts: CanvasArtifact[]; id: string; tab?: CanvasTab | undefined }
  | { type: 'close' | 'prev' | 'next' }
  | { type: 'tab'; tab: CanvasTab }
  | { type: 'expand'; value?: boolean }
  | { type: 'goto'; index: number }
  /** The thread gained or lost versions. */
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

/** Whoever looks at the newest version follows it; whoever looks at an older one stays there. */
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

/** So many versions the canvas is given at most. */
export const CANVAS_VERSION_WINDOW = 20;

/** The newest of a list, and how many older ones were cut off. */
export function versionWindow<Item>(
  list: readonly Item[],
  size = CANVAS_VERSION_WINDOW,
): { list: Item[]; offset: number } {
  const offset = Math.max(0, list.length - size);
  return { list: list.slice(offset), offset };
}
