import { useEffect, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { isLoopbackHost } from '../../engine/hosts';
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { addLazyMethods, createLazyPart, type LazyPart } from '../../engine/loading/lazyPart';
import { onUserSignOut } from '../../engine/pageEvents';
import type { EngineState } from '../../shell/engineState/types';
import { laterParts } from '../laterParts';
import type { OwnedOutbox } from './createOutbox';
import { createOutboxState } from './outboxState';
import type { Outbox } from './types';

let latest: LazyPart<OwnedOutbox> | null = null;

function hideFromOthers(): void {
  void latest?.load().then((outbox) => outbox.hideFromOthers().catch(() => {}));
}

/** The messages that are nowhere but on this device. */
export const countUnsent = async (): Promise<number> =>
  latest ? (await latest.load()).get().queuedCount : 0;

/** Two pages never deliver at the same time. Plain http offers no locks. */
const lock = <Result>(work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request('tolva-outbox-flush', work) : work();

/** The outbox of this device for as long as the chat is on screen. */
export function useOutbox(engine: EngineState): Outbox {
  const [{ outbox, part }] = useState(() => {
    const isBrowserOnline = () => navigator.onLine !== false;
    const state = createOutboxState(isBrowserOnline());
    const outside = {
      engine,
      openStore: async () => (await import('./OutboxStore')).OutboxStore.open(),
      storage: deviceStorage,
      isLoopback: isLoopbackHost(),
      isBrowserOnline,
      now: Date.now,
      lock,
    };
    const part = createLazyPart(laterParts, ({ createOutbox }) => createOutbox(outside, state));
    const { get, subscribe } = state;
    return { part, outbox: addLazyMethods({ get, subscribe }, part) };
  });
  useEffect(() => {
    // Stays for the life of the page: another screen may stand in the chat's place at a sign-out.
    if (!latest) onUserSignOut(hideFromOthers);
    latest = part;
    return startAfterFirstScreen(async () => (await part.load()).start());
  }, [part]);
  return outbox;
}
