import { OpenCanvas } from './panel/OpenCanvas';
import { type CanvasAction, type CanvasPanelState, currentArtifact } from './panelState';

export interface CanvasPanelProps {
  state: CanvasPanelState;
  dispatch: (action: CanvasAction) => void;
  /** In windows narrower than 1024 px, the canvas is a sheet that covers the whole window. */
  mobile: boolean;
  /** The width of the side panel in pixels. */
  width: number;
  onResize: (newWidth: number) => void;
  onResizeEnd?: () => void;
  /** The id of the open thread. */
  threadKey?: string;
  accountId?: string | null | undefined;
}

/**
 * Shows one version of an artifact in a panel beside the chat, or as a sheet over it in narrow
 * windows.
 */
export function CanvasPanel(props: CanvasPanelProps) {
  const artifact = currentArtifact(props.state);
  return artifact ? <OpenCanvas {...props} artifact={artifact} /> : null;
}
