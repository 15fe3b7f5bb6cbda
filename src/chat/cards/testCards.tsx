/*
 * Gives the card tests an engine, a message and a render function, and clears shared state after
 * each test. A test creates the engine, replaces API calls on it if needed, and hands the same
 * object to renderCard. Importing this module is enough to register the cleanup.
 */
import { cleanup, render } from '@testing-library/react';
import type { ReactElement } from 'react';
import { afterEach, vi } from 'vitest';
import { EngineClient } from '../../engine/client/EngineClient';
import {
  deviceStorage,
  deviceStorageKeys,
  tabStorage,
  tabStorageKeys,
} from '../../engine/deviceStorage';
import type { Message } from '../../engine/records/types';
import { createStore } from '../../engine/store';
import type { EngineState } from '../../shell/engineState/types';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';

// The storage event has to come last, so that a listener that reads the storage again finds it
// empty.
afterEach(() => {
  cleanup();
  for (const key of deviceStorageKeys()) deviceStorage.remove(key);
  for (const key of tabStorageKeys()) tabStorage.remove(key);
  // Makes the page forget what was entered on cards.
  window.dispatchEvent(new StorageEvent('storage'));
});

/** An engine state with the thread "t" of the bot "b" open. Its requests use the global `fetch`. */
export function createCardEngine() {
  const selected = { selection: { botId: 'b', threadId: 't' }, selectedBot: { id: 'b' } };
  const engine = {
    ...createStore(selected),
    api: new EngineClient(),
    loadThread: vi.fn(async () => true),
    selectThread: vi.fn(),
    setNotice: vi.fn(),
  };
  // The cast hides that only part of EngineState is built here: a card that reads another member
  // gets undefined.
  return engine as typeof engine & EngineState;
}

/**
 * Overrides are spread last and therefore win over the defaults.
 */
export const makeCardMessage = (overrides: Partial<Message>): Message => ({
  id: 'm',
  role: 'bot',
  kind: 'text',
  text: '',
  at: 1_000_000,
  ...overrides,
});

export const renderCard = (card: ReactElement, engine: EngineState) =>
  render(inWorkspace(card, { engine }));
