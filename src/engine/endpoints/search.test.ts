// @vitest-environment jsdom

import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { tolvaSearch } from './search';

const api = new EngineClient();

describe('search', () => {
  it.each([
    [['é&a'], 'q=%C3%A9%26a&scope=all&exclude_cron=1&limit=30'],
    [
      ['a', { scope: 'memory', excludeCron: false, limit: 0, botId: 'b', threadId: 't' }],
      'q=a&scope=memory&exclude_cron=0&limit=1&bot_id=b&thread_id=t',
    ],
    [['a'.repeat(500), { limit: 900 }], `q=${'a'.repeat(300)}&scope=all&exclude_cron=1&limit=100`],
  ] as const)('builds the query with its limits, case %#', async ([text, options], query) => {
    const sent = stubFetch({});
    await tolvaSearch(api, text, options);
    expect(sent[0]?.path).toBe(`/api/tolva-search?${query}`);
  });

  it('keeps only results that can be opened', async () => {
    const hit = { id: 'r', botId: 'b', type: 'memory', memoryPath: 'memory/a  composio.md' };
    const results = [hit, { ...hit, type: 'file' }, { ...hit, botId: '' }, null];
    stubFetch({ body: { results } });
    const page = await tolvaSearch(api, 'a');
    expect(page).toMatchObject({
      results: [{ memoryPath: 'memory/a  composio.md', botName: 'Bot', title: 'Result' }],
      totalReturned: 1,
      tookMs: 0,
    });
  });

  it('rejects with an AbortError when its signal is aborted', async () => {
    const sent = stubFetch({});
    const typing = new AbortController();
    typing.abort();
    await expect(tolvaSearch(api, 'a', {}, typing.signal)).rejects.toHaveProperty(
      'name',
      'AbortError',
    );
    expect(sent).toEqual([]);
  });
});
