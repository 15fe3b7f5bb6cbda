// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { getAnnouncementText } from '../../content/markdown/text/getAnnouncementText';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages } from '../testing/testChat';
import { onFinishedAnswer } from './onFinishedAnswer';

// Feeds onFinishedAnswer a thread that already holds "old" and checks which messages reach the
// callback, here with their Markdown turned into plain text.
it('announces each new answer once, as plain text', async () => {
  const { engine, page } = await createEngineWithMessages([makeMessage('old', 1)]);
  const announce = vi.fn();
  const stop = onFinishedAnswer(engine, ({ text }) => announce(getAnnouncementText(text)));
  const message = makeMessage('new', 2, { text: '**Done.** See [the plan](https://x.example)' });
  const frame = { type: 'message', threadId: 'a-main', message, patch: false } as const;
  // The repeated frame brings no new ID, so it yields no second call.
  page.emit(frame, frame);
  // After a change of thread, the messages found there count as known.
  engine.selectThread('b', 'b-main');
  engine.selectThread('a', 'a-main');
  expect(announce.mock.calls).toEqual([['Done. See the plan']]);
  stop();
});
