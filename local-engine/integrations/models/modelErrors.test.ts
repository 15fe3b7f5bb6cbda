import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { isContextTooLong } from './modelErrors';

test.each([
  [400, 'prompt is too long: 210331 tokens > 200000 maximum', true],
  [400, 'input length and `max_tokens` exceed context limit: 188240 + 21333 > 200000', true],
  [
    400,
    "This model's maximum prompt length is 131072 but the request contains 537812 tokens.",
    true,
  ],
  [400, 'Invalid request: Your request exceeded model token limit: 262144', true],
  [400, 'Input is too long for requested model.', true],
  [400, 'the request exceeds the available context size, try increasing it', true],
  [429, 'Request too large for it on tokens per min (TPM): Limit 30000, Requested 35000.', true],
  [429, 'Rate limit reached on tokens per min: Limit 30000, Used 29000. Try again in 9s.', false],
  [400, 'The temperature is too high', false],
  [500, 'prompt is too long', false],
])(
  'recognizes whether error %i “%s” means that the context is too long: %s',
  (statusCode, message, isAboutLength) => {
    const facts = { url: '', requestBodyValues: {}, responseBody: message };
    const error = new APICallError({ message, statusCode, ...facts });
    expect(isContextTooLong(error)).toBe(isAboutLength);
  },
);
