import { expect, test } from 'vitest';
import { parseRequestBody } from './requestBody';

test.each([
  ['{"tea":2,"login":{"password":"hush"}}', { tea: 2, login: { password: '••••' } }],
  ['tea=2&csrf=abc', { tea: '2', csrf: '••••' }],
  ['--x\r\nContent-Disposition: form-data; name="tea"\r\n\r\n2\r\n--x--', { tea: '2' }],
  ['two teas', { content: 'two teas' }],
])('parses the request body %s and hides its secrets', (body, content) => {
  expect(parseRequestBody(body)).toEqual(content);
});
