import type { ModelRequest, Reply } from './testModel';

export type Fields = Record<string, unknown>;
export type Message = ModelRequest['messages'][number];

export interface TokenCounts {
  read: number;
  /** How many of the tokens in `read` were cached. */
  known: number;
  written: number;
}

/**
 * Translates between a provider's protocol and Chat Completions, in which the tests are written.
 */
export interface TestProtocol {
  /** Converts a request into a Chat Completions request. */
  read: (body: Fields) => ModelRequest;
  /** Returns the events of a streamed response: those with its text, and those at its end. */
  stream: (reply: Reply, counted: TokenCounts) => { words: Fields[]; end: Fields[] };
  /** Returns a response that is not streamed. */
  answer: (text: string, counted: TokenCounts) => Fields;
}

export const splitText = (text = ''): string[] => text.match(/.{1,7}/gsu) ?? [];
export const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value : []);
export const callId = (name: string, index: number) => `call-${name}-${index}`;

export const textPart = (text: unknown): Fields => ({ type: 'text', text });
export const imagePart = (url: unknown): Fields => ({ type: 'image_url', image_url: { url } });
export const createToolCall = (id: unknown, name: unknown, input: unknown) => ({
  id: String(id),
  function: {
    name: String(name),
    arguments: typeof input === 'string' ? input : JSON.stringify(input),
  },
});
