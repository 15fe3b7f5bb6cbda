/*
 * Turns the input on a card into a registration request. The key reference is settled first and
 * stored on the card, because collectInput reads it from there. The input then goes through
 * buildConnectorRegistration, and a result that contains a manifest continues to prepareMint,
 * which builds again with the same input and the paths of the written files.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { guessVaultItem, isVaultRefError } from '../setup/checks';
import { mintDesktopReady } from '../setup/mintDesktop';
import {
  buildConnectorRegistration,
  type ConnectorRegistration,
  type RegistrationInput,
} from '../setup/registration';
import { findServer } from '../setup/saveRegistration';
import type { ValidationResult } from '../setup/validationResult';
import { prepareMint } from './prepareMint';
import { getCardState, patchCardState, type StorefrontContext } from './storefrontContext';

/**
 * If the desktop app is ready and no key is selected, uses the Vault item whose label matches the
 * service. One click is enough then.
 */
function chooseVaultRef(context: StorefrontContext, spec: ConnectorSpec): string {
  const { vaultRef } = getCardState(context, spec);
  const { vaultItems, mint } = context.store.get();
  const canGuessKey =
    spec.authMode === 'mint_stdio' &&
    spec.mint?.authType !== 'none' &&
    mintDesktopReady(context.isCloud, mint) &&
    context.workspace.settingsStore.get().config?.supportsVaultBinding;
  // A reference that the user has entered takes precedence. One that consists of spaces counts as
  // not entered.
  if (vaultRef.trim() || !canGuessKey) return vaultRef;
  // A matching item with the id `abc` gives `vault:abc`. Without a match the field keeps its
  // value, and the validation decides about it.
  const item = guessVaultItem(spec, vaultItems);
  return item ? `vault:${item.id}` : vaultRef;
}

/**
 * Collects values from four places: the card, the settings, the known servers and the map of
 * client secrets. The secret has to come from the map, since the card holds just its label.
 */
function collectInput(context: StorefrontContext, spec: ConnectorSpec): RegistrationInput {
  const card = getCardState(context, spec);
  const { config } = context.workspace.settingsStore.get();
  const server = findServer(context.workspace, spec.id);
  return {
    regionId: card.region,
    vaultRef: card.vaultRef,
    customDomain: card.customDomain,
    clientId: card.clientId,
    clientSecret: context.clientSecrets.get(spec.id) ?? '',
    existing: server !== undefined,
    existingHasSecret: server?.oauthClientSecretConfigured,
    existingClientId: server?.oauthClientId,
    vaultBinding: config?.supportsVaultBinding,
    vaultHasEntries: context.store.get().vaultItems.length > 0,
    location: window.location,
    projectPath: card.projectPath,
    craftWrapperPath: config?.craftWrapperPath ?? card.wrapperPath,
  };
}

/** Deletes the client secret and clears its input field. */
export function clearClientSecret(context: StorefrontContext, spec: ConnectorSpec): void {
  context.clientSecrets.delete(spec.id);
  // patchCardState ignores changes that alter nothing. The higher number, for example 4 after 3,
  // makes this a change even if `secretLabel` is already null.
  const secretNonce = getCardState(context, spec).secretNonce + 1;
  patchCardState(context, spec, { secretLabel: null, secretNonce });
}

/** Validates the input on the card and builds the request for the engine. */
export async function prepareRegistration(
  context: StorefrontContext,
  spec: ConnectorSpec,
): Promise<ValidationResult<{ registration: ConnectorRegistration }>> {
  // The sign-in address of an earlier attempt is removed here, before the new attempt can fail.
  patchCardState(context, spec, { authUrl: null, vaultRef: chooseVaultRef(context, spec) });
  const input = collectInput(context, spec);
  const built = await buildConnectorRegistration(spec, input);
  if (!built.ok) {
    // After other errors the input stays on the card, so that the user can correct it.
    if (isVaultRefError(built.error)) {
      // The input may be an actual key, so it is deleted.
      clearClientSecret(context, spec);
      patchCardState(context, spec, { vaultRef: '' });
    }
    return built;
  }
  const { registration } = built;
  return registration.manifestJson ? prepareMint(context, spec, registration, input) : built;
}
