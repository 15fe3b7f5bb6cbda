export interface Message {
  type: string;
  [field: string]: unknown;
}

/** Sends a message to the page or the client around; says whether it could be sent. */
export type Send = (message: Message) => boolean;
