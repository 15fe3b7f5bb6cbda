import type { RequestCore } from '../../engine/client/core';
import { createPairing, revokeDevice } from '../../engine/endpoints/devices';
import { checkOutside, getOutside, turnOutside } from '../../engine/endpoints/outside';
import { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';
import type { CompanionBridge, CompanionState } from './companion';

/** At its own computer the engine itself does what a desktop app would. */
export function engineCompanion(client: RequestCore): CompanionBridge & {
  refreshTailscale(): Promise<CompanionState>;
} {
  const turn = async (...change: [Parameters<typeof turnOutside>[1], boolean]) => {
    try {
      return await turnOutside(client, ...change);
    } catch (error) {
      if (!(error instanceof EngineError) || error.code !== 'helper_failed') throw error;
      // A program of this computer says itself what it needs, often with a link.
      const text = translate('Не вышло. Компьютер отвечает: {value0}', { value0: error.message });
      return { ...(await getOutside(client)), error: text };
    }
  };
  return {
    state: () => getOutside(client),
    pairing: () => createPairing(client),
    setRoute: turn,
    setTailscaleComputers: (on) => turn('computers', on),
    keepAwake: (on) => turn('keepAwake', on),
    refreshTailscale: () => checkOutside(client),
    async revoke(phoneId) {
      await revokeDevice(client, phoneId);
      return getOutside(client);
    },
  };
}
