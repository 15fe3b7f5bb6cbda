/*
 * Checks how inbox rows become items with a chat message inside, using a row with a card, a row
 * with plain text and a row without an ID.
 */
import { describe, expect, it } from 'vitest';
import { EngineClient } from '../client/EngineClient';
import { stubFetch } from '../client/testing/stubFetch';
import { getInbox } from './inbox';

const api = new EngineClient();

describe('the inbox', () => {
  it('converts a card to its chat message, with the ID of that message', async () => {
    const link = 'https://app.composio.dev/login';
    stubFetch({
      body: {
        rows: [
          {
            id: 'i',
            threadId: 't',
            origin: { botId: 'b', messageId: 'm' },
            card: { title: 'Sign in', subtitle: link, options: ['Yes'] },
            createdAt: 9,
            unread: false,
            tab: 'archive',
          },
          { id: 'j', from: { name: 'Bo' }, text: 'Done', unread: true, tab: 'done' },
          { text: 'no id' },
        ],
      },
    });
    // `rest` collects surplus items, so its being empty proves that the row without an ID was
    // dropped.
    const [card, text, ...rest] = await getInbox(api);
    expect(rest).toEqual([]);
    // The origin joins the thread ID of the row with the IDs in its `origin`. The message takes
    // the ID `m`, not the row ID `i`. The archive tab does not count as done.
    expect(card).toMatchObject({
      kind: 'message',
      title: 'Sign in',
      text: link,
      at: 9,
      read: true,
      done: false,
      origin: { botId: 'b', threadId: 't', messageId: 'm' },
      message: { id: 'm', kind: 'card', role: 'bot', at: 9, card: { options: ['Yes'] } },
    });
    // Without a card, the sender's name becomes the title; without an origin, the message falls
    // back to the row ID `j`.
    expect(text).toMatchObject({ title: 'Bo', read: false, done: true, message: { id: 'j' } });
    expect(text?.origin).toBeUndefined();
  });
});
