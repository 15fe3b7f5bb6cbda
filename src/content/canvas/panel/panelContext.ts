import type { SandboxMode } from '../../sandbox/sandboxTypes';
import type { CanvasArtifact } from '../artifacts';
import type { CanvasAction, CanvasPanelState } from '../panelState';
import type { PanelSession } from './panelSession';

export type ExportKind = 'png' | 'pdf' | 'html';

/**
 * The artifact that the panel shows, and the functions that its actions need. Each action reads
 * the latest context.
 */
export interface PanelContext {
  artifact: CanvasArtifact;
  title: string;
  /** The rendered diagram. Null for other kinds, and until it has been rendered. */
  diagramSvg: string | null;
  hasDiagramFailed: boolean;
  /**
   * `appKey` identifies the app within an account. `stateKey` also includes the account and is
   * the key for the app's stored state.
   */
  appKey: string;
  stateKey: string;
  accountId: string | null;
  isSheet: boolean;
  dispatch: (action: CanvasAction) => void;
  showPreview: () => void;
  /** Shows a short notice for a few seconds. */
  notify: (text: string) => void;
}

/** The view state of one version. It is reset when another version is shown. */
export interface PanelView {
  mode: SandboxMode;
  /**
   * Incremented for each screenshot, because each one loads the artifact in a new sandbox frame.
   * 0 if there was no screenshot.
   */
  screenshotFrame: number;
  /** Whether a static page runs in the sandbox so that its elements can be picked. */
  isPickable: boolean;
  isPicking: boolean;
  isSharing: boolean;
  exporting: ExportKind | null;
}

/** The props that the components of the panel share. */
export interface PanelProps {
  state: CanvasPanelState;
  context: PanelContext;
  session: PanelSession;
  /** Whether the diff is shown instead of the selected tab. */
  isDiffShown: boolean;
  setDiffShown: (isShown: boolean) => void;
}
