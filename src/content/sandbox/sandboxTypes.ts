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
  /**
   * Turns the mode on or off in which the user picks an element of the app by a click. Returns
   * false if the page does not support it.
   */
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
  /** Shown in place of the app if it cannot run. */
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
   * Whether the app is only shown as a preview. Then it sends nothing to the chat, because the
   * open chat may not be its own.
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
