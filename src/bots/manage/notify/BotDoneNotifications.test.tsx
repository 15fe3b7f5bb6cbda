// @vitest-environment jsdom
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { emitPageEvent } from '../../../engine/pageEvents';
import { createStore } from '../../../engine/store';
import { makeBot, makeMessage, makeThread } from '../../../shell/engineState/testEngine';
import type { EngineState } from '../../../shell/engineState/types';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { BotDoneNotifications } from './BotDoneNotifications';
import { setBotNotify } from './botNotify';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

it('notifies of a reminder once, and of what its run is asked afterwards', async () => {
  const tags: (string | undefined)[] = [];
  class Notice {
    static permission = 'granted';
    close = () => {};
    constructor(_: string, { tag }: NotificationOptions) {
      tags.push(tag);
    }
  }
  vi.stubGlobal('Notification', Notice);
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  setBotNotify('a', true);
  const bots = (busy: boolean) => [makeBot('a', { tasks: [makeThread('run', { busy })] })];
  const engine = createStore({ bots: bots(true), selection: null });
  render(inWorkspace(<BotDoneNotifications />, { engine: engine as unknown as EngineState }));
  const setBusy = (busy: boolean) => act(async () => engine.set({ bots: bots(busy) }));

  const message = makeMessage('m', 1, { runThreadId: 'run' });
  await act(async () => emitPageEvent('tolva:reminder', { threadId: 'a-main', message }));
  await setBusy(false);
  expect(tags).toEqual(['tolva-reminder-a-main']);
  await setBusy(true);
  await setBusy(false);
  expect(tags).toEqual(['tolva-reminder-a-main', 'tolva-r18-a']);
});
