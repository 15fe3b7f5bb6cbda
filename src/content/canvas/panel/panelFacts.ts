import type { SandboxMode } from '../../sandbox/types';
import type { CanvasArtifact } from '../artifacts';
import type { CanvasAction } from '../panelState';

export type ExportKind = 'png' | 'pdf' | 'html';

/** The shown artifact and what surrounds it, read anew for every action. */
export interface PanelFacts {
  artifact: CanvasArtifact;
  title: string;
  /** A diagram as SVG, once it is drawn. */
  drawing: string | null;
  hasDrawingFailed: boolean;
  /** The key of the app, and the same with the account: under it the app keeps its state. */
  appKey: string;
  stateKey: string;
  accountId: string | null;
  isSheet: boolean;
  dispatch: (action: CanvasAction) => void;
  showPreview: () => void;
  /** Shows one line for a moment. */
  notify: (text: string) => void;
}

/** What the panel knows of one shown version; the next one begins anew. */
export interface PanelView {
  /** As the sandbox told it last. */
  mode: SandboxMode;
  /** Counts the frames in which an artifact stood to have its picture taken; 0 is none. */
  pictureFrame: number;
  /** A still page stands in the sandbox to have its elements picked. */
  isPickable: boolean;
  isPicking: boolean;
  isSharing: boolean;
  exporting: ExportKind | null;
}
