/*
 * Checks which request body an answer on a card turns into. The kind of card and its request id
 * select the form, and fetch is stubbed to capture what is sent.
 */
import { expect, it } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { failureText } from '../../engine/errorTexts';
import type { MessageCard } from '../../engine/records/types';
import { sendOption } from './decision';

const place = { api: new EngineClient(), botId: 'b', threadId: 't' };
const cardWith = (parts: Partial<MessageCard>): MessageCard => ({
  title: '',
  subtitle: '',
  options: [],
  requestId: 'r',
  ...parts,
});

// Permission options are matched without regard to case and outer spaces, so 'Always Allow '
// becomes a plain allow. Answers to questions keep their spaces, and even 'deny' is passed on as
// text. Without a request id, the thread and the answer are sent instead.
it.each<[Partial<MessageCard>, string, object]>([
  [{ tool: 'shell' }, 'Always Allow ', { requestId: 'r', behavior: 'allow' }],
  [{ requestType: 'permission' }, 'deny', { requestId: 'r', behavior: 'deny' }],
  [
    { requestType: 'question', tool: 'shell' },
    ' Maybe ',
    { requestId: 'r', behavior: 'answer', message: ' Maybe ' },
  ],
  [
    { questionRequest: true, tool: 'shell' },
    'deny',
    { requestId: 'r', behavior: 'answer', message: 'deny' },
  ],
  [{ requestId: undefined }, 'Yes', { threadId: 't', answered: 'Yes' }],
])('sends the decision for a card with %j answered with "%s"', async (parts, option, body) => {
  const sent = stubFetch({});
  await sendOption(place, 'm', cardWith(parts), option);
  expect(sent[0]?.body).toEqual(body);
});

it('rejects an unknown option on a permission card without sending anything', async () => {
  const sent = stubFetch({});
  const result = await sendOption(place, 'm', cardWith({ tool: 'shell' }), 'Sure');
  // If the call succeeded, the left side would be true, which is no text and fails the match.
  expect(result.ok || failureText(result)).toMatch(/^This response option is not supported/);
  expect(sent).toEqual([]);
});
