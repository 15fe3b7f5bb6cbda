import type { ConnectorSpec } from '../../engine/connectors/types';
import { guessVaultItem, isVaultRefError } from '../setup/checks';
import { mintDesktopReady } from '../setup/mintDesktop';
import type { Outcome } from '../setup/outcome';
import {
  buildConnectorRegistration,
  type ConnectorRegistration,
  type RegistrationInput,
} from '../setup/registration';
import { findServer } from '../setup/saveRegistration';
import { prepareMint } from './prepareMint';
import { cardOf, patchCardState, type StorefrontDesk } from './storefrontDesk';

/** On a ready desktop one press is enough: the key that bears the service's name is taken. */
function chooseVaultRef(desk: StorefrontDesk, spec: ConnectorSpec): string {
  const { vaultRef } = cardOf(desk, spec);
  const { vaultItems, mint } = desk.store.get();
  const isChosenForThem =
    spec.authMode === 'mint_stdio' &&
    spec.mint?.authType !== 'none' &&
    mintDesktopReady(desk.isCloud, mint) &&
    desk.workspace.settingsStore.get().config?.supportsVaultBinding;
  if (vaultRef.trim() || !isChosenForThem) return vaultRef;
  const item = guessVaultItem(spec, vaultItems);
  return item ? `vault:${item.id}` : vaultRef;
}

function readInput(desk: StorefrontDesk, spec: ConnectorSpec): RegistrationInput {
  const card = cardOf(desk, spec);
  const { config } = desk.workspace.settingsStore.get();
  const server = findServer(desk.workspace, spec.id);
  return {
    regionId: card.region,
    vaultRef: card.vaultRef,
    customDomain: card.customDomain,
    clientId: card.clientId,
    clientSecret: desk.typedSecrets.get(spec.id) ?? '',
    existing: server !== undefined,
    existingHasSecret: server?.oauthClientSecretConfigured,
    existingClientId: server?.oauthClientId,
    vaultBinding: config?.supportsVaultBinding,
    vaultHasEntries: desk.store.get().vaultItems.length > 0,
    location: window.location,
    projectPath: card.projectPath,
    craftWrapperPath: config?.craftWrapperPath ?? card.wrapperPath,
  };
}

/** Drops the client secret, and with it what stands in its field. */
export function forgetSecret(desk: StorefrontDesk, spec: ConnectorSpec): void {
  desk.typedSecrets.delete(spec.id);
  const secretNonce = cardOf(desk, spec).secretNonce + 1;
  patchCardState(desk, spec, { secretLabel: null, secretNonce });
}

/** Checks what stands on the card, and brings it into the form that the engine takes. */
export async function prepareRegistration(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
): Promise<Outcome<{ registration: ConnectorRegistration }>> {
  patchCardState(desk, spec, { authUrl: null, vaultRef: chooseVaultRef(desk, spec) });
  const input = readInput(desk, spec);
  const built = await buildConnectorRegistration(spec, input);
  if (!built.ok) {
    if (isVaultRefError(built.error)) {
      // What was typed may be the key itself.
      forgetSecret(desk, spec);
      patchCardState(desk, spec, { vaultRef: '' });
    }
    return built;
  }
  const { registration } = built;
  return registration.manifestJson ? prepareMint(desk, spec, registration, input) : built;
}
