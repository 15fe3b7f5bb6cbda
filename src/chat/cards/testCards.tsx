import { cleanup, render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import type { Message } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';

afterEach(cleanup);

/** An engine with the thread "t" of the bot "b" open; its requests go to the page's `fetch`. */
export function cardEngine() {
  const selected = { selection: { botId: 'b', threadId: 't' }, selectedBot: { id: 'b' } };
  const engine = {
    ...createStore(selected),
    api: new EngineClient(),
    loadThread: vi.fn(async () => true),
    selectThread: vi.fn(),
    setNotice: vi.fn(),
  };
  return engine as typeof engine & EngineState;
}

export const cardMessage = (parts: Partial<Message>): Message => ({
  id: 'm',
  role: 'bot',
  kind: 'text',
  text: '',
  at: 1_000_000,
  ...parts,
});

export const renderCard = (card: ReactElement, engine: EngineState) =>
  render(inWorkspace(card, { engine }));
