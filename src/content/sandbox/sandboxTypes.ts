import type { ReactNode } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';

export type SandboxMode = 'connecting' | 'live' | 'fallback';
export type FallbackReason = 'offline' | 'timeout' | 'too-large';

export interface SandboxExports {
  /** Returns a screenshot of the app as a data URL. */
  exportPng(): Promise<string>;
  /** Returns the current HTML of the app. */
  snapshot(): Promise<string>;
  libs: LibraryId[];
}

export interface CanvasExports extends SandboxExports {
  caps: string[];
  /** Returns false if the page does not support the pick mode. */
  setPickMode(isActive: boolean): boolean;
  /** Passes new data to the app. Returns false if the page does not support that. */
  hydrate(data: unknown): boolean;
}

export interface LiveSandboxFrameProps {
  html: string;
  title?: string;
  /** The file name for downloading the app. */
  fileName?: string;
  version?: number;
  artifactId?: string;
  /** Shown instead if the app cannot run. */
  fallback: ReactNode;
  /** `auto` uses the height that the app reports. */
  sizing?: 'fill' | 'auto';
  initialHeight?: number;
  maxHeight?: number;
  onModeChange?: (mode: SandboxMode, reason: FallbackReason | null) => void;
  /** Called when the app has rendered. */
  onRendered?: () => void;
  onApi?: (api: SandboxExports | null) => void;
  /** Hides the download button while the app is running. */
  compactBar?: boolean;
  /**
   * Whether the page is only a preview. It then sends nothing to the open chat, which may be
   * another one.
   */
  isPreview?: boolean;
}

export interface SandboxFrameProps extends LiveSandboxFrameProps {
  /** The key for the app's stored state. */
  stateKey?: string;
  pickActive?: boolean;
  onPicked?: () => void;
  onApi78?: (api: CanvasExports | null) => void;
}
