import { useMemo } from 'react';
import type { RequestCore } from '../../engine/client/requestCore';
import { createPairing, revokeDevice } from '../../engine/endpoints/devices';
import {
  checkRemoteAccess,
  getRemoteAccess,
  setRemoteAccess,
} from '../../engine/endpoints/remoteAccess';
import { EngineError } from '../../engine/errors';
import { isLoopbackHost } from '../../engine/hosts';
import { translate } from '../../i18n/translate';
import { useQuery } from '../../shell/kit/useQuery';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  type CompanionBridge,
  type CompanionState,
  isTailscaleProblem,
  shownProblem,
  tailscaleProblemText,
} from './companion';

function getFailureText({ code, message }: EngineError): string | null {
  // The message comes from a program that the engine has started, such as Tailscale. It says what
  // the program needs, often with a link.
  if (code === 'helper_failed') {
    return translate('Не вышло. Компьютер отвечает: {value0}', { value0: message });
  }
  return isTailscaleProblem(code) ? tailscaleProblemText(code) : null;
}

/**
 * Controls remote access through the engine, with the same functions that the desktop app offers.
 * Works only on the engine's own computer.
 */
function createEngineCompanion(client: RequestCore) {
  const switchRoute = async (...change: [Parameters<typeof setRemoteAccess>[1], boolean]) => {
    try {
      const state: CompanionState = await setRemoteAccess(client, ...change);
      const [name, isOn] = change;
      // Tailscale is on, but other devices still cannot connect.
      const problem = name === 'tailscale' && isOn ? shownProblem(state) : null;
      return problem ? { ...state, error: problem } : state;
    } catch (error) {
      const text = error instanceof EngineError && getFailureText(error);
      if (!text) throw error;
      return { ...(await getRemoteAccess(client)), error: text };
    }
  };
  return {
    state: () => getRemoteAccess(client),
    pairing: () => createPairing(client),
    setRoute: switchRoute,
    setTailscaleComputers: (on: boolean) => switchRoute('computers', on),
    keepAwake: (on: boolean) => switchRoute('keepAwake', on),
    refreshTailscale: () => checkRemoteAccess(client),
    async revoke(phoneId: string) {
      await revokeDevice(client, phoneId);
      return getRemoteAccess(client);
    },
  } satisfies CompanionBridge;
}

/** The engine changes remote access only on its own computer and only for its owner. */
export function useEngineCompanion(isDesktopApp: boolean) {
  const { engine } = useWorkspace();
  const isEngineComputer = isLoopbackHost() && !isDesktopApp;
  const isOwner = useStore(engine, ({ session }) => session?.kind === 'loopback');
  // If the user has signed in on this computer, only the engine knows whether they are the owner.
  const { answer } = useQuery(`${isEngineComputer} ${isOwner}`, async () =>
    isEngineComputer && !isOwner ? getRemoteAccess(engine.api) : null,
  );
  const isOffered = isEngineComputer && (isOwner || answer !== null);
  return useMemo(
    () => (isOffered ? createEngineCompanion(engine.api) : undefined),
    [engine, isOffered],
  );
}
