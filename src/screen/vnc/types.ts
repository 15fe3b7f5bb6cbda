export interface TransportOptions {
  /** Where the screen is drawn. */
  target: HTMLElement;
  path: string;
  /** Opened with a lease: the user steers. */
  controlled: boolean;
  wsTicket: string | null;
}

export interface TransportEvents {
  onReady(): void;
  onClose(close: { expected: boolean; code: number }): void;
}

/** One connection to a desktop. After `disconnect` it is never used again. */
export interface ScreenTransport {
  setInputEnabled(isOn: boolean): void;
  sendKey(keysym: number, code: string | null, isDown: boolean): void;
  setZoom(zoom: number, x?: number, y?: number): void;
  /** Leaves no pixel of what was shown. */
  clearFrame(): void;
  disconnect(): void;
}

export type OpenTransport = (options: TransportOptions, events: TransportEvents) => ScreenTransport;
