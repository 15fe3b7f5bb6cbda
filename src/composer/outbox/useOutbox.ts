import { useEffect, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { isLoopbackHost } from '../../engine/hosts';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { addLazyMethods, createLazyPart, type LazyPart } from '../../engine/loading/lazyPart';
import { onUserSignOut } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { lazyComposerModule } from '../useSend';
import type { OutboxController } from './createOutbox';
import { createOutboxState } from './outboxState';
import type { InFlightMessage, Outbox } from './types';

let latestOutbox: LazyPart<OutboxController> | null = null;

function hideAfterSignOut(): void {
  void latestOutbox?.load().then((outbox) => outbox.hideAfterSignOut().catch(() => {}));
}

export const countUnsentMessages = async (): Promise<number> =>
  latestOutbox ? (await latestOutbox.load()).get().items.length : 0;

/** Prevents two pages from sending at the same time. The lock API is missing on plain HTTP. */
const lock = <Result>(work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request('tolva-outbox-flush', work) : work();

/** Provides the outbox of this device while the chat is mounted. */
export function useOutbox(engine: EngineState): Outbox {
  const [{ outbox, part }] = useState(() => {
    const isBrowserOnline = () => navigator.onLine !== false;
    const state = createOutboxState(isBrowserOnline());
    const environment = {
      engine,
      openStore: async () => (await import('./OutboxStore')).OutboxStore.open(),
      storage: deviceStorage,
      isLoopback: isLoopbackHost(),
      isBrowserOnline,
      now: Date.now,
      lock,
    };
    const part = createLazyPart(lazyComposerModule, ({ createOutbox }) =>
      createOutbox(environment, state),
    );
    const { get, subscribe } = state;
    const own = {
      get,
      subscribe,
      // The caller needs the result before it clears the text field, so this cannot wait.
      saveInFlight: (message: InFlightMessage) => part.find()?.saveInFlight(message) ?? false,
    };
    return { part, outbox: addLazyMethods(own, part) };
  });
  useEffect(() => {
    // Registered once and never removed, because another screen may have replaced the chat when
    // the user signs out.
    if (!latestOutbox) onUserSignOut(hideAfterSignOut);
    latestOutbox = part;
    return startAfterFirstScreen(async () => (await part.load()).start());
  }, [part]);
  return outbox;
}
