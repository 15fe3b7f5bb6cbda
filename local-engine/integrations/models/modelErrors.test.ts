/*
 * Feeds provider errors into the classifiers and checks which cause and which user message come
 * out. The sample texts go into `responseBody`, because the classifiers read the body and the
 * status, not the `message` of the error. Many samples differ in a few words from one with the
 * opposite result, so a change to a pattern should be tried against all tables here.
 */
import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { isContextTooLong, isRequestTooLarge, toModelError } from './modelErrors';

// The two 429 rows differ in one respect: a request of 35000 tokens can't pass a limit of 30000
// however long one waits, while the other passes after 9 seconds. Status 500 is excluded whatever
// the text says.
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
  [400, 'Request payload size exceeds the limit: 20971520 bytes.', false],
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

// Status 413 alone isn't enough: a body that mentions tokens or context is about length, not
// bytes. The 500 row counts because its wording matches, whatever the status.
test.each([
  [400, 'Request payload size exceeds the limit: 20971520 bytes.', true],
  [413, '{"type":"request_too_large","message":"Request exceeds the maximum size"}', true],
  [413, '<html><title>413 Request Entity Too Large</title></html>', true],
  [500, 'PayloadTooLargeError: request entity too large', true],
  [413, 'Request too large for it on tokens per minute (TPM): Limit 6000, Requested 8000', false],
  [413, 'Request body too large for gpt-4o model. Max size: 8000 tokens.', false],
  [400, 'This request exceeds the available context size', false],
  [400, 'The request exceeds the limit of 5 images', false],
  [400, 'messages.0.content.1.image.source.base64: image exceeds 5 MB maximum', false],
])('recognizes whether error %i “%s” means too many bytes: %s', (statusCode, message, isLarge) => {
  const facts = { url: '', requestBodyValues: {}, responseBody: message };
  expect(isRequestTooLarge(new APICallError({ message, statusCode, ...facts }))).toBe(isLarge);
});

/**
 * The script holds `context` shortly before `length`, which would match the pattern for a
 * conversation that is too long if the page were read as the provider's words.
 */
const page = '<!doctype html><title>Blocked</title><script>const context = window.length</script>';

// The order of checks in `toModelError` matters here. The 403 page that mentions credit must not
// be reported as an empty account, and the 502 page counts as a server problem because the web
// page message is limited to statuses below 500.
test.each([
  [401, '{"error":"Invalid API key"}', /does not accept the key/],
  [403, '{"error":"Forbidden"}', /does not accept the key/],
  [403, '{"error":"No access to this model"}', /no access to this model/],
  [404, '{"error":"model not found"}', /no longer has this model/],
  [400, page, /web page came back instead of an answer/],
  [403, page, /web page came back instead of an answer/],
  [403, `${page} Ask for the quota of your model: insufficient credit`, /web page came back/],
  [404, page, /web page came back instead of an answer/],
  [502, page, /having problems/],
])('explains error %i “%s”', (statusCode, responseBody, words) => {
  const facts = { message: '', url: '', requestBodyValues: {} };
  const error = new APICallError({ ...facts, statusCode, responseBody });
  expect(toModelError(error).message).toMatch(words);
});

// Both cases have the same status and content type, so the body decides: one that starts with `{`
// is read as JSON even though the header says HTML.
test.each([
  ['{"error":"No access to this model"}', /no access to this model/],
  ['Blocked by the firewall', /web page came back/],
])('an error declared as HTML is a web page only if it is not JSON: %s', (responseBody, words) => {
  const responseHeaders = { 'content-type': 'text/html; charset=UTF-8' };
  const facts = { message: '', url: '', requestBodyValues: {}, statusCode: 403 };
  const error = new APICallError({ ...facts, responseHeaders, responseBody });
  expect(toModelError(error).message).toMatch(words);
});
