/*
 * Tests how limits are read from the error messages of model servers, how tokens are estimated and
 * text is cut to a number of them, and how a migration cleans stored limits. The first two parts
 * call pure functions with tables of samples. The last one builds a database in memory, stops
 * before the migration in question, fills in rows and then migrates to the end.
 */
import { expect, test } from 'vitest';
import { Database } from '../../base/database/database';
import { migrate } from '../../base/database/migrate';
import { migrations } from '../../base/database/migrations';
import { parseReasoningMode, parseTokenLimits } from './learnedLimits';
import { countTokens, takeFirstTokens } from './tokens';

// Each row holds the error, the limit and the size of the request. In the second, four numbers are
// found; the two largest are 130500, taken as sent, and 128000, taken as the limit, while the
// parts 126500 and 4000 are passed over. In the third, the digits of the id do not count because a
// hyphen precedes them.
test.each([
  ["This model's maximum context length is 8000 tokens.", 8000, undefined],
  [
    "This model's maximum context length is 128000 tokens. However, you requested 130500 tokens (126500 in the messages, 4000 in the completion).",
    128_000,
    130_500,
  ],
  [
    '{"id":"req-88123456","message":"prompt is too long: 210,331 tokens > 200,000 maximum"}',
    200_000,
    210_331,
  ],
  [
    'The input token count (1050000) exceeds the maximum number of tokens allowed (1048576).',
    1_048_576,
    1_050_000,
  ],
  ['input length exceeds the context length', undefined, undefined],
])('reads the token limit from the error “%s”', (reason, most, sent) => {
  // toEqual treats a key with the value undefined like a missing one, which matters for a single
  // number: only the limit is returned then.
  expect(parseTokenLimits(reason)).toEqual({ most, sent });
});

// The word "unexpected" must not count as "expected", or the fifth row would give "always".
test.each([
  ['The reasoning_content in the thinking mode must be passed back to the API.', 'always'],
  ['Function call is missing a thought_signature in functionCall parts.', 'always'],
  ['messages.1.content.0.type: Expected `thinking`, but found `tool_use`', 'always'],
  ['Extra inputs are not permitted: messages.1.reasoning_content', 'never'],
  ["got an unexpected keyword argument 'reasoning_content'", 'never'],
  ['messages.1.content.0: Invalid `signature` in `thinking` block', 'never'],
])('reads from the error “%s” when to send reasoning with a tool call: %s', (reason, expected) => {
  expect(parseReasoningMode(reason)).toBe(expected);
});

// The expected numbers come from a common tokenizer.
test.each([
  ['English', 'Put what the user said into the place of the oldest message. '.repeat(20), 261],
  ['Russian', 'Положи то, что сказал человек, на место самого старого сообщения. '.repeat(20), 321],
  ['UUIDs', '0f8c3a1e-7b42-4d19-9c56-2e8d7a4b1f03\n'.repeat(20), 660],
  ['Chinese', '我们需要在下周之前完成所有的任务。'.repeat(20), 220],
  ['a CSV table', '2026-01-17;1184.40;902113;Berlin\n'.repeat(20), 340],
  ['a Markdown table', '| Rent | 1,184.40 € |\n|------|------------|\n'.repeat(20), 320],
  ['JSON', '{"id":4711,"name":"Ada","tags":["new"],"at":"2026-01-17"},'.repeat(20), 461],
  ['code', '    if (row.length > 0) rows.push(row.map((cell) => cell.trim()));\n'.repeat(20), 400],
  ['a very long number', '7'.repeat(3000), 1000],
  ['a very long line of hyphens', '-'.repeat(6400), 100],
  ['brackets', '{}[]()'.repeat(1000), 3000],
])('estimates the number of tokens closely enough: %s', (_, text, tokens) => {
  // The estimate may be off by a good deal, but not without bounds: for the 100 tokens of the
  // hyphens it has to lie between 70 and 150.
  expect(countTokens(text) / tokens).toBeGreaterThan(0.7);
  expect(countTokens(text) / tokens).toBeLessThan(1.5);
  expect(countTokens(takeFirstTokens(text, 90))).toBeLessThan(100);
});

test('truncated text ends with a whole character and close to the limit', () => {
  // Each emoji takes two UTF-16 units, so a cut by units could leave half of one at the end.
  const text = `${'Tea and cake. '.repeat(2000)}${'😀'.repeat(2000)}`;
  // The three neighbouring limits shift the cut by one token at a time, so that it does not pass
  // by mere luck.
  for (const most of [500, 10_001, 10_002, 10_003]) {
    const shown = takeFirstTokens(text, most);
    expect(shown.isWellFormed()).toBe(true);
    // For a limit of 500 the result has to count more than 475 and at most 501 tokens.
    expect(countTokens(shown)).toBeLessThanOrEqual(most + 1);
    expect(countTokens(shown)).toBeGreaterThan(most * 0.95);
  }
});

test('counts the tokens of a long run of one character in reasonable time', () => {
  const start = performance.now();
  for (const sign of [' ', '7', '-', 'a', 'я', '{}']) countTokens(sign.repeat(200_000));
  // This would take minutes if the tokens were counted again from each of the repeated
  // characters.
  expect(performance.now() - start).toBeLessThan(20_000);
});

test('migration gives models back what earlier versions took from them', () => {
  const db = new Database(':memory:');
  // The migration is found by words within its SQL, so these have to stay there. The slice ends
  // just before it.
  const step = migrations.findIndex((sql) => sql.includes('took abilities and tools from a model'));
  migrate(db, { steps: migrations.slice(0, step) });
  // Of these fields, lacks and tools have to go, and the others have to stay.
  const taken = { scale: 1.2, window: 8000, until: 9, lacks: ['pictures'], tools: { bash: 'a' } };
  // The quotes and the dot in the model's name would upset a JSON path that does not quote its
  // keys.
  const records = [
    { name: 'Own', measured: { 'a "b".c': taken, other: { scale: 1 } } },
    { measured: {} },
    { name: 'New' },
  ];
  // One record is cut off, the other is valid JSON with a string in place of the limits. Neither
  // may make the migration fail.
  const damaged = ['{"measured":{"a":', '{"measured":{"a":"b"}}'];
  db.exec("INSERT INTO accounts (id, createdAt) VALUES ('ada', 1)");
  for (const [index, record] of [
    ...records.map((one) => JSON.stringify(one)),
    ...damaged,
  ].entries()) {
    const sql = "INSERT INTO providers (accountId, id, record) VALUES ('ada', ?, ?)";
    // The ids run from 0 to 4 and are sorted as text. That keeps the order of insertion only while
    // they have one digit, and the check below needs the damaged rows last.
    db.run(sql, `${index}`, record);
  }
  migrate(db);
  const rows = db.all<{ record: string }>('SELECT record FROM providers ORDER BY id');
  const kept = { scale: 1.2, window: 8000, until: 9 };
  expect(rows.slice(0, -damaged.length).map(({ record }) => JSON.parse(record))).toEqual([
    { name: 'Own', measured: { 'a "b".c': kept, other: { scale: 1 } } },
    ...records.slice(1),
  ]);
});
