import { useEffect, useState } from 'react';
import { deviceStorage } from '../../engine/deviceStorage';
import { isLoopbackHost } from '../../shell/engineState/hosts';
import type { EngineState } from '../../shell/engineState/types';
import type { WorkspaceStore } from '../../shell/stores/types';
import { createOutbox, type OwnedOutbox } from './createOutbox';
import type { Outbox } from './types';

let latest: OwnedOutbox | null = null;

function forgetPerson(event: Event): void {
  const { reason } = (event as CustomEvent<{ reason?: string }>).detail ?? {};
  // After another session has taken over, the unsent texts may still be the same person's.
  if (reason === 'signed-out') void latest?.forgetPerson().catch(() => {});
}

/** Two pages never deliver at the same time. Plain http offers no locks. */
const lock = <Result>(work: () => Promise<Result>): Promise<Result> =>
  navigator.locks ? navigator.locks.request('tolva-outbox-flush', work) : work();

/** The outbox of this device for as long as the chat is on screen. */
export function useOutbox(engine: EngineState, api: WorkspaceStore): Outbox {
  const [outbox] = useState(() =>
    createOutbox({
      engine,
      api,
      // Not needed to read the conversation, but loaded as soon as it stands.
      openStore: async () => (await import('./OutboxStore')).OutboxStore.open(),
      storage: deviceStorage,
      isLoopback: isLoopbackHost(),
      isBrowserOnline: () => navigator.onLine !== false,
      now: Date.now,
      lock,
    }),
  );
  useEffect(() => {
    latest = outbox;
    // Stays for the life of the page: another screen may stand in the chat's place at a sign-out.
    window.addEventListener('tolva:signed-out', forgetPerson);
    return outbox.start();
  }, [outbox]);
  return outbox;
}
