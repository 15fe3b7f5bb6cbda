import type { RequestCore } from '../../engine/client/requestCore';
import { createPairing, revokeDevice } from '../../engine/endpoints/devices';
import {
  checkRemoteAccess,
  getRemoteAccess,
  setRemoteAccess,
} from '../../engine/endpoints/remoteAccess';
import { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import {
  type CompanionBridge,
  type CompanionState,
  isTailscaleProblem,
  shownProblem,
  tailscaleProblemText,
} from './companion';

function whyNot({ code, message }: EngineError): string | null {
  // A program of this computer says itself what it needs, often with a link.
  if (code === 'helper_failed') {
    return translate('Не вышло. Компьютер отвечает: {value0}', { value0: message });
  }
  return isTailscaleProblem(code) ? tailscaleProblemText(code) : null;
}

/** At its own computer the engine itself does what a desktop app would. */
export function engineCompanion(client: RequestCore) {
  const turn = async (...change: [Parameters<typeof setRemoteAccess>[1], boolean]) => {
    try {
      const state: CompanionState = await setRemoteAccess(client, ...change);
      const [name, isOn] = change;
      // It is on, and still nobody can come by it.
      const problem = name === 'tailscale' && isOn ? shownProblem(state) : null;
      return problem ? { ...state, error: problem } : state;
    } catch (error) {
      const text = error instanceof EngineError && whyNot(error);
      if (!text) throw error;
      return { ...(await getRemoteAccess(client)), error: text };
    }
  };
  return {
    state: () => getRemoteAccess(client),
    pairing: () => createPairing(client),
    setRoute: turn,
    setTailscaleComputers: (on: boolean) => turn('computers', on),
    keepAwake: (on: boolean) => turn('keepAwake', on),
    refreshTailscale: () => checkRemoteAccess(client),
    async revoke(phoneId: string) {
      await revokeDevice(client, phoneId);
      return getRemoteAccess(client);
    },
  } satisfies CompanionBridge;
}
