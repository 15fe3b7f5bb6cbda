export interface Message {
  type: string;
  [field: string]: unknown;
}

/** Sends a message to the surrounding page or client. Returns false if it could not be sent. */
export type Send = (message: Message) => boolean;
