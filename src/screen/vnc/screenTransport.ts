export interface TransportOptions {
  /** The element in which the screen is rendered. */
  target: HTMLElement;
  path: string;
  /** Whether the user has control of the desktop and does not only watch it. */
  controlled: boolean;
  wsTicket: string | null;
}

export interface TransportEvents {
  onReady(): void;
  onClose(close: { expected: boolean; code: number }): void;
}

/** A single connection to a desktop. It cannot be reused after `disconnect`. */
export interface ScreenTransport {
  setInputEnabled(isOn: boolean): void;
  sendKey(keysym: number, code: string | null, isDown: boolean): void;
  setZoom(zoom: number, x?: number, y?: number): void;
  /** Erases the displayed picture. */
  clearFrame(): void;
  disconnect(): void;
}

export type OpenTransport = (options: TransportOptions, events: TransportEvents) => ScreenTransport;
