/*
 * Checks that the model pill follows the connection phase of the engine.
 */
import { act, cleanup, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { createStore } from '../../engine/store';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { BotControls } from './BotControls';

afterEach(cleanup);

it('hides the access level of the bot while the engine is offline', async () => {
  const { engine } = await createEngineWithMessages([]);
  // A separate store with the engine's values lets the test change `authPhase` itself.
  const { get, set, subscribe } = createStore(engine.get());
  renderInChat(<BotControls />, makeChatParts({ engine: { ...engine, get, subscribe } }));
  // The button must have appeared first. Otherwise the check for its absence would also pass
  // before anything has loaded.
  await screen.findByRole('button', { name: /Access level/ });
  act(() => set({ authPhase: 'offline' }));
  expect(screen.queryByRole('button', { name: /Access level/ })).toBeNull();
});
