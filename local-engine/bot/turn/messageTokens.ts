/*
 * Estimates the tokens of messages by adding up their parts: texts, calls and results by their
 * text, pictures at a flat price. A text of 100 tokens with one image counts as 1,600.
 */
import type { ModelMessage } from 'ai';
import { countTokens } from './tokens';

/** An estimate: providers charge about the same for every image. */
export const PICTURE_TOKENS = 1500;

type Part = Exclude<ModelMessage['content'], string>[number];

function countPart(part: Part): number {
  switch (part.type) {
    case 'text':
    case 'reasoning':
      return countTokens(part.text);
    case 'image':
      return PICTURE_TOKENS;
    case 'file':
      // Whoever builds a file part can put its count into `providerOptions`; without one it costs
      // as much as a picture.
      return Number(part.providerOptions?.tolva?.tokens ?? PICTURE_TOKENS);
    case 'tool-call':
      return countTokens(part.toolName + JSON.stringify(part.input)) + 10;
    case 'tool-result':
      // Only results in text form count; another form adds 0.
      return part.output.type === 'text' ? countTokens(part.output.value) + 10 : 0;
    default:
      return 0;
  }
}

export const countMessageTokens = ({ content }: ModelMessage): number =>
  typeof content === 'string'
    ? countTokens(content)
    : content.reduce((sum, part) => sum + countPart(part), 0);

export const countAllTokens = (messages: ModelMessage[]): number =>
  messages.reduce((sum, message) => sum + countMessageTokens(message), 0);
