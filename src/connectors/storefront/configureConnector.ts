/*
 * Saves what was entered on a card as an engine server and carries on until the service is tested
 * or waits for a sign-in. `configure` prepares the registration, notes whether the server was new,
 * off or on, saves it and reloads the list. Services with a Vault key are then tested, and the
 * others start a sign-in. The earlier state decides the messages and whether the service is
 * switched on automatically: one that was already on is neither tested nor marked as pending.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { startMcpSignIn } from '../../engine/endpoints/connections';
import { connectorMessages } from '../catalog/messages';
import { isVaultKeyAuthMode } from '../setup/authModes';
import { isOneClickOAuth, openProviderUrl } from '../setup/oneClick';
import { markPendingOAuth } from '../setup/pendingOAuth';
import { findServer, saveRegistration } from '../setup/saveRegistration';
import { runCardAction, testAndEnableConnector } from './checkConnector';
import { recheckPendingSignIns } from './pendingSignIns';
import { clearClientSecret, prepareRegistration } from './prepareRegistration';
import { patchCardState, type StorefrontContext } from './storefrontContext';

const messages = connectorMessages;

/** Whether the service was new, off or on before its settings were saved. */
type PreviousState = 'new' | 'off' | 'on';

/**
 * Picks the text shown once a sign-in has been requested. For example, `new` without a page gives
 * `addedTestRead`, and `on` with a page gives `updatedOnSignInAgain`.
 */
function getSignInMessage(previousState: PreviousState, hasPage: boolean): string {
  if (previousState === 'on')
    return messages[hasPage ? 'updatedOnSignInAgain' : 'updatedOnTestRead'];
  const isNew = previousState === 'new';
  if (!hasPage) return messages[isNew ? 'addedTestRead' : 'updatedTestRead'];
  const saved = isNew ? 'Подключение добавлено' : 'Настройки обновлены';
  return `${saved} (пока выключено). Завершите вход — после возврата Tolva сам проверит чтение и включит сервис.`;
}

async function signIn(
  context: StorefrontContext,
  spec: ConnectorSpec,
  previousState: PreviousState,
): Promise<void> {
  const { authorizationUrl } = await startMcpSignIn(context.workspace.engine.api, spec.id);
  // The mark is set before the recheck below, so a service that needs no page is already pending
  // when it is rechecked.
  if (previousState !== 'on') markPendingOAuth(spec.id);
  patchCardState(context, spec, {
    status: 'not_connected',
    authUrl: authorizationUrl ?? null,
    detail: getSignInMessage(previousState, authorizationUrl !== undefined),
  });
  if (!authorizationUrl) {
    // A service without a sign-in page can be tested immediately.
    if (previousState !== 'on') await recheckPendingSignIns(context, spec.id);
  } else if (isOneClickOAuth(spec) && context.isOpen) {
    // Opened only for one-click services while the storefront is open. Otherwise `authUrl` on the
    // card is what the user has to go on with.
    openProviderUrl(authorizationUrl);
  }
}

async function testAfterSaving(
  context: StorefrontContext,
  spec: ConnectorSpec,
  previousState: PreviousState,
): Promise<void> {
  // Only the detail changes here, so the card keeps the status it had.
  if (previousState === 'on')
    return patchCardState(context, spec, { detail: messages.updatedStillOn });
  const detail = messages[previousState === 'new' ? 'savedChecking' : 'updatedChecking'];
  patchCardState(context, spec, { status: 'not_connected', detail });
  await testAndEnableConnector(context, spec, false);
}

async function configure(context: StorefrontContext, spec: ConnectorSpec): Promise<void> {
  const { workspace } = context;
  const built = await prepareRegistration(context, spec);
  if (!built.ok) return patchCardState(context, spec, { status: 'error', detail: built.error });
  const { registration } = built;

  // Must be read before saving. After the save and reload a new server would be found too, and
  // `new` could no longer be told from `off`.
  const server = findServer(workspace, spec.id);
  const previousState = !server ? 'new' : server.enabled ? 'on' : 'off';
  try {
    await saveRegistration(workspace, registration);
  } catch (error) {
    // A first save of a local program that fails gets its own message. With an existing server, or
    // in another mode, the error goes on to `runCardAction`.
    if (spec.authMode !== 'local_stdio' || server) throw error;
    return patchCardState(context, spec, { status: 'error', detail: messages.localToolOnly });
  }
  await workspace.settingsStore.loadMcpServers();
  const { credHost: computedHost, manifestSha256: computedSha256 } = registration;
  // Registrations without a credential host leave the host and hash on the card untouched.
  if (computedHost) patchCardState(context, spec, { computedHost, computedSha256 });
  await (isVaultKeyAuthMode(spec) ? testAfterSaving : signIn)(context, spec, previousState);
}

/**
 * Saves the card's input as an MCP server of the engine, then starts the sign-in or the read
 * test.
 */
export const configureConnector = (
  context: StorefrontContext,
  spec: ConnectorSpec,
): Promise<void> =>
  runCardAction(context, spec, 'configure', async () => {
    try {
      await configure(context, spec);
    } finally {
      // Runs after success, a rejected input or a thrown error, and before `runCardAction`
      // releases `busy`, so the next action cannot pick up the old secret.
      clearClientSecret(context, spec);
    }
  });
