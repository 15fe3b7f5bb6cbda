import type { Asked, Reply } from './testModel';

export type Fields = Record<string, unknown>;
export type Message = Asked['messages'][number];

/** How many tokens a request took, as its protocol counts. */
export interface Counted {
  read: number;
  /** Of these the maker knew so many from before. */
  known: number;
  written: number;
}

/** One way in which models are asked. */
export interface TestProtocol {
  /** The request as it would read in the common protocol. */
  read: (body: Fields) => Asked;
  /** What a streamed answer consists of: its words, and what ends it. */
  stream: (reply: Reply, counted: Counted) => { words: Fields[]; end: Fields[] };
  /** The same in one piece. */
  answer: (text: string, counted: Counted) => Fields;
}

export const piecesOf = (text = ''): string[] => text.match(/.{1,7}/gsu) ?? [];
export const recordsIn = (value: unknown): Fields[] => (Array.isArray(value) ? value : []);
export const callId = (name: string, index: number) => `call-${name}-${index}`;

export const textPart = (text: unknown): Fields => ({ type: 'text', text });
export const picturePart = (url: unknown): Fields => ({ type: 'image_url', image_url: { url } });
export const called = (id: unknown, name: unknown, input: unknown) => ({
  id: String(id),
  function: {
    name: String(name),
    arguments: typeof input === 'string' ? input : JSON.stringify(input),
  },
});
