import { OpenCanvas } from './panel/OpenCanvas';
import { type CanvasAction, type CanvasPanelState, currentArtifact } from './panelState';

export interface CanvasPanelProps {
  state: CanvasPanelState;
  dispatch: (action: CanvasAction) => void;
  /** Below a window of 1024 px the canvas is a sheet over the whole window. */
  mobile: boolean;
  /** Of the side panel, as the host allows it. */
  width: number;
  /** Asks for another width. */
  onResize: (wanted: number) => void;
  onResizeEnd?: () => void;
  /** The open thread. */
  threadKey?: string;
  accountId?: string | null | undefined;
}

/** One version of an artifact beside the chat, or over it where there is no room. */
export function CanvasPanel(props: CanvasPanelProps) {
  const artifact = currentArtifact(props.state);
  return artifact ? <OpenCanvas {...props} artifact={artifact} /> : null;
}
