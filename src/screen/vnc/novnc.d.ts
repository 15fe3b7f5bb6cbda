declare module '@novnc/novnc' {
  /** A VNC client on an element of the page, as far as it is used here. */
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

    // It offers no other way to the picture itself.
    readonly _rfbConnectionState?: string;
    readonly _screen?: HTMLElement;
    readonly _canvas?: HTMLCanvasElement;
    readonly _display?: { scale: number };
    readonly _fbWidth?: number;
    readonly _fbHeight?: number;
    _saveExpectedClientSize?(): void;
  }
}
