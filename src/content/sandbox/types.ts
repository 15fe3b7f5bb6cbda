import type { ReactNode } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';

export type SandboxMode = 'connecting' | 'live' | 'fallback';
export type FallbackReason = 'offline' | 'timeout' | 'too-large';

export interface SandboxExports {
  /** A picture of the app as a data URL. */
  exportPng(): Promise<string>;
  /** The app's document as it stands now. */
  snapshot(): Promise<string>;
  libs: LibraryId[];
}

export interface CanvasExports extends SandboxExports {
  caps: string[];
  /** Whether the page can let the user pick an element. */
  setPickMode(isActive: boolean): boolean;
  /** Whether the page takes fresh data. */
  hydrate(data: unknown): boolean;
}

export interface LiveSandboxFrameProps {
  html: string;
  title?: string;
  /** Name of the downloaded copy. */
  fileName?: string;
  version?: number;
  artifactId?: string;
  /** The safe copy that is shown when the app cannot run. */
  fallback: ReactNode;
  /** `auto` takes the height that the app reports. */
  sizing?: 'fill' | 'auto';
  initialHeight?: number;
  maxHeight?: number;
  onModeChange?: (mode: SandboxMode, reason: FallbackReason | null) => void;
  /** The app is in sight. */
  onDrawn?: () => void;
  onApi?: (api: SandboxExports | null) => void;
  /** Leaves the download out of the bar of a running app. */
  compactBar?: boolean;
  /** The page is only looked at: the open conversation, which may be another one, hears nothing. */
  isPreview?: boolean;
}

export interface SandboxFrameProps extends LiveSandboxFrameProps {
  /** Under which key the app keeps its state. */
  stateKey?: string;
  pickActive?: boolean;
  onPicked?: () => void;
  onApi78?: (api: CanvasExports | null) => void;
}
