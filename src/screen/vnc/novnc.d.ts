declare module '@novnc/novnc' {
  /** The part of the noVNC client that this project uses. */
  export default class RFB extends EventTarget {
    constructor(target: HTMLElement, channel: WebSocket, options?: { shared?: boolean });
    viewOnly: boolean;
    scaleViewport: boolean;
    clipViewport: boolean;
    dragViewport: boolean;
    focusOnClick: boolean;
    qualityLevel: number;
    compressionLevel: number;
    background: string;
    disconnect(): void;
    focus(options?: FocusOptions): void;
    blur(): void;
    sendKey(keysym: number, code: string | null, isDown: boolean): void;

    // Private fields. noVNC has no public access to the rendered picture and the pressed keys.
    readonly _rfbConnectionState?: string;
    readonly _screen?: HTMLElement;
    readonly _canvas?: HTMLCanvasElement;
    readonly _keyboard?: { _allKeysUp(): void };
    readonly _display?: { scale: number };
    readonly _fbWidth?: number;
    readonly _fbHeight?: number;
    _saveExpectedClientSize?(): void;
    /** Scales the desktop to fit, or to its original size if `scaleViewport` is off. */
    _updateScale(): void;
  }
}
