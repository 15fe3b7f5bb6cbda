/*
 * Checks how the error of a model server is turned into the part of a request to leave out next
 * time. The first table tests only the search for tool names in an error text. The other tests
 * pass a made-up `APICallError` and a request to `learnFromError`, then look at the returned
 * notices and at what was stored. What is learned goes partly into the `LearnedLimits` object,
 * which the instance changes in place and a later instance can share, and partly into the instance
 * itself.
 */
import { APICallError, type ModelMessage } from 'ai';
import { expect, test } from 'vitest';
import { describeTools } from '../tools/builtInTools';
import type { LearnedLimits } from './learnedLimits';
import { findNamedTools, UnsupportedFeatures } from './unsupportedFeatures';

/**
 * The order matters, because errors may name a tool by its index: `tools.2` means
 * `mcp__notes__add`.
 */
const tools = ['read', 'write_file', 'mcp__notes__add'];

// An index after `function_declarations` takes precedence over one after `tools`, so
// `tools[0].function_declarations[2]` gives the third tool. A maximum length of 1 names all tools
// after the first. In the last case, `read` is an ordinary word without quotes, so it doesn't
// count as a name.
test.each([
  ["Invalid schema for function 'write_file': type is missing", ['write_file']],
  ['tools.2.custom.input_schema: JSON schema is invalid', ['mcp__notes__add']],
  ['{"param":"tools[1].function.parameters"}', ['write_file']],
  ['Request.tools[0].function_declarations[2].parameters: wrong', ['mcp__notes__add']],
  ["'tools': array too long. Expected an array with maximum length 1, got 3", tools.slice(1)],
  ['This model does not support tools, so read the manual', []],
])('finds the refused tools in the error %s', (reason, named) => {
  expect(findNamedTools(reason, tools)).toEqual(named);
});

const createError = (statusCode: number, responseBody: string, requestBodyValues: unknown = {}) =>
  new APICallError({ message: '', url: '', requestBodyValues, statusCode, responseBody });
/**
 * Contains `function`, `image` and `tools`, words that the patterns look for, yet the table
 * expects null for it under both statuses.
 */
const page = '<html><script>function show(image) { return tools; }</script></html>';

/**
 * Puts each picture in a message of its own. The name serves as both id and bytes, so equal names
 * give the same picture.
 */
const listPictures = (...names: string[]): ModelMessage[] =>
  names.map((id) => ({
    role: 'user',
    content: [{ type: 'image', image: Buffer.from(id), providerOptions: { tolva: { id } } }],
  }));

// The third column is a pattern for the notices. `/^$/` stands for an empty list: the request is
// worth sending again, but the user is told nothing. Null means that `learnFromError` gives up.
test.each([
  [400, 'Unknown parameter: reasoning_effort', /effort/],
  [404, 'No endpoints found that support tool use. Try disabling "read".', /cannot use tools/],
  [500, 'tools param requires --jinja flag', /cannot use tools/],
  [400, 'A function has no name', /does not accept these tools.*read, write_file, mcp__notes/],
  [400, 'Unsupported content: image_url', /cannot see pictures/],
  // A picture is reported only after the model has answered without it.
  [400, 'Unable to process input image. Please retry.', /^$/],
  [400, 'Request contains an invalid argument.', /^$/],
  [500, 'Failed to load image or audio file', /^$/],
  // None of these errors is caused by a part that could be omitted.
  [400, 'maximum context length is 8192 tokens, 9000 with the functions', null],
  [400, 'tool_use ids without tool_result blocks', null],
  [400, 'The temperature is too high', null],
  [429, 'Too many requests with tools', null],
  [500, 'The function of the image server has crashed', null],
  [403, page, null],
  [400, page, null],
])('after the error %i “%s” omits only the unsupported part', (statusCode, reason, words) => {
  const offered = describeTools(tools.map((name) => ({ name, description: name, schema: {} })));
  const limits: LearnedLimits = { scale: 1 };
  const refused = new UnsupportedFeatures(limits, () => 0);
  // The request has an effort, tools and a picture at once, so every case also shows that the
  // error isn't blamed on the wrong part.
  const notices = refused.learnFromError(createError(statusCode, reason), {
    effort: 'high',
    tools: offered,
    messages: listPictures('photo'),
  });
  const text = notices?.map((one) => `${one.text} ${one.values?.tools ?? ''}`).join();
  if (words) expect(text).toMatch(words);
  else expect(notices).toBeNull();
  // Only what the server says that the model lacks is remembered.
  expect(limits.lacks !== undefined).toBe(/cannot|effort/.test(text ?? ''));
  // Holds even for the function without a name: since no tool can be singled out, all are left out
  // by this instance only, and nothing is stored.
  expect(limits.tools).toBeUndefined();
});

test('leaves out the picture that an error names by its place', () => {
  const refused = new UnsupportedFeatures({ scale: 1 }, () => 0);
  const data = Buffer.from('first').toString('base64');
  // The place in the error counts in the body that was sent, where the picture is part 1, after
  // the text. In `messages` it is part 0, so the two positions can't be compared directly; the
  // body has the same picture data.
  const content = [{ type: 'text' }, { type: 'image', source: { data } }];
  const reason = 'messages.0.content.1.image.source.base64.data: Could not process image';
  const messages = listPictures('first', 'second', 'third');
  const request = { effort: undefined, tools: {}, messages };
  refused.learnFromError(createError(400, reason, { messages: [{ content }] }), request);
  expect([...refused.files.list()]).toEqual(['first']);
});

test('after an error about their number, only as many pictures are sent as the server accepts', () => {
  const refused = new UnsupportedFeatures({ scale: 1 }, () => 0);
  const messages = listPictures('first', 'second', 'third');
  const error = createError(400, 'At most 2 image(s) may be provided in one prompt.');
  refused.learnFromError(error, { effort: undefined, tools: {}, messages });
  // The limit of 2 is stored before any single picture is suspected, so the list of refused files
  // stays empty.
  expect([refused.maxPictures, refused.files.list().size]).toEqual([2, 0]);
});

test('a picture that a request contains twice counts twice', () => {
  const refused = new UnsupportedFeatures({ scale: 1 }, () => 0);
  const error = createError(400, 'At most 1 image(s) may be provided in one prompt.');
  // Both parts have the same id. Counting by id would give 1, which is within the limit of 1,
  // whereas `learnFromError` counts the image parts and gets 2.
  const messages = listPictures('photo', 'photo');
  refused.learnFromError(error, { effort: undefined, tools: {}, messages });
  expect([refused.maxPictures, refused.files.list().size]).toEqual([1, 0]);
});

test('a refused tool is offered again after its description has changed', () => {
  const measured = { scale: 1 };
  const refused = new UnsupportedFeatures(measured, () => 0);
  const describeWith = (description: string) =>
    describeTools(['read', 'write'].map((name) => ({ name, description, schema: {} })));
  const responseBody = "Invalid schema for function 'write'";
  refused.learnFromError(createError(400, responseBody), {
    effort: undefined,
    tools: describeWith('Old'),
    messages: [],
  });
  // Shares only `measured` with the first instance, so the refusal must have been stored there.
  const later = new UnsupportedFeatures(measured, () => 0);
  expect(Object.keys(later.withoutTools(describeWith('Old')))).toEqual(['read']);
  expect(later.getNotices(undefined, describeWith('Old'))).toMatchObject([
    { values: { tools: 'write' } },
  ]);
  // The refusal is stored with a hash of description and schema. The new description gives another
  // hash, so the old entry no longer applies, although it hasn't been removed.
  expect(Object.keys(later.withoutTools(describeWith('New')))).toEqual(['read', 'write']);
  expect(later.getNotices(undefined, describeWith('New'))).toEqual([]);
});
