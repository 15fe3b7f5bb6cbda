import { APICallError } from 'ai';
import { expect, test } from 'vitest';
import { describeTools } from '../tools/builtInTools';
import { findNamedTools, UnsupportedFeatures } from './unsupportedFeatures';

const tools = ['read', 'write_file', 'mcp__notes__add'];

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

test.each([
  [400, 'Unknown parameter: reasoning_effort', /effort/],
  [404, 'No endpoints found that support tool use', /cannot use tools/],
  [400, 'Unsupported content: image_url', /cannot see pictures/],
  [400, 'The image exceeds 5 MB', /one of the pictures/],
  // None of these errors is caused by a part that could be omitted.
  [400, 'maximum context length is 8192 tokens, 9000 with the functions', null],
  [400, 'tool_use ids without tool_result blocks', null],
  [400, 'The temperature is too high', null],
  [429, 'Too many requests with tools', null],
])('after the error %i “%s” omits only the unsupported part', (statusCode, message, words) => {
  const error = new APICallError({
    message,
    url: '',
    requestBodyValues: {},
    statusCode,
    responseBody: message,
  });
  const image = Buffer.from('a picture');
  const messages = [{ role: 'user' as const, content: [{ type: 'image' as const, image }] }];
  const offered = describeTools(tools.map((name) => ({ name, description: name, schema: {} })));
  const refused = new UnsupportedFeatures({ scale: 1 }, () => 0);
  const notice = refused.learnFromError(error, { effort: 'high', tools: offered, messages });
  if (words) expect(notice?.text).toMatch(words);
  else expect(notice).toBeNull();
});

test('a refused tool is offered again after its description has changed', () => {
  const measured = { scale: 1 };
  const refused = new UnsupportedFeatures(measured, () => 0);
  const describeWith = (description: string) =>
    describeTools(['read', 'write'].map((name) => ({ name, description, schema: {} })));
  const responseBody = "Invalid schema for function 'write'";
  const error = { message: '', url: '', requestBodyValues: {}, statusCode: 400, responseBody };
  refused.learnFromError(new APICallError(error), {
    effort: undefined,
    tools: describeWith('Old'),
    messages: [],
  });
  const later = new UnsupportedFeatures(measured, () => 0);
  expect(Object.keys(later.withoutTools(describeWith('Old')))).toEqual(['read']);
  expect(later.getNotices(undefined, describeWith('Old'))).toMatchObject([
    { values: { tools: 'write' } },
  ]);
  expect(Object.keys(later.withoutTools(describeWith('New')))).toEqual(['read', 'write']);
  expect(later.getNotices(undefined, describeWith('New'))).toEqual([]);
});
