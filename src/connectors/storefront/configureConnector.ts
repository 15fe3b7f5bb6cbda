import type { ConnectorSpec } from '../../engine/connectors/types';
import { startMcpSignIn } from '../../engine/endpoints/connections';
import { connectorMessages } from '../catalog/messages';
import { isVaultKeyAuthMode } from '../setup/authModes';
import { isOneClickOAuth, openProviderUrl } from '../setup/oneClick';
import { markPendingOAuth } from '../setup/pendingOAuth';
import { findServer, saveRegistration } from '../setup/saveRegistration';
import { forgetSecret, prepareRegistration } from './prepareRegistration';
import { runOnCard, testAndEnableConnector } from './readConnector';
import { recheckPendingSignIns } from './signInReturns';
import { patchCardState, type StorefrontDesk } from './storefrontDesk';

const messages = connectorMessages;

/** How the service stood before its settings were saved. */
type Before = 'new' | 'off' | 'on';

function signInDetail(before: Before, hasPage: boolean): string {
  if (before === 'on') return messages[hasPage ? 'updatedOnSignInAgain' : 'updatedOnTestRead'];
  const isNew = before === 'new';
  if (!hasPage) return messages[isNew ? 'addedTestRead' : 'updatedTestRead'];
  const saved = isNew ? 'Подключение добавлено' : 'Настройки обновлены';
  return `${saved} (пока выключено). Завершите вход — после возврата Tolva сам проверит чтение и включит сервис.`;
}

async function signIn(desk: StorefrontDesk, spec: ConnectorSpec, before: Before): Promise<void> {
  const { authorizationUrl } = await startMcpSignIn(desk.workspace.engine.api, spec.id);
  if (before !== 'on') markPendingOAuth(spec.id);
  patchCardState(desk, spec, {
    status: 'not_connected',
    authUrl: authorizationUrl ?? null,
    detail: signInDetail(before, authorizationUrl !== undefined),
  });
  if (!authorizationUrl) {
    // A service that asks for no sign-in can be read at once.
    if (before !== 'on') await recheckPendingSignIns(desk, spec.id);
  } else if (isOneClickOAuth(spec) && desk.isOpen) {
    openProviderUrl(authorizationUrl);
  }
}

async function testAfterSaving(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  before: Before,
): Promise<void> {
  if (before === 'on') return patchCardState(desk, spec, { detail: messages.updatedStillOn });
  const detail = messages[before === 'new' ? 'savedChecking' : 'updatedChecking'];
  patchCardState(desk, spec, { status: 'not_connected', detail });
  await testAndEnableConnector(desk, spec, false);
}

async function configure(desk: StorefrontDesk, spec: ConnectorSpec): Promise<void> {
  const { workspace } = desk;
  const built = await prepareRegistration(desk, spec);
  if (!built.ok) return patchCardState(desk, spec, { status: 'error', detail: built.error });
  const { registration } = built;

  const server = findServer(workspace, spec.id);
  const before = !server ? 'new' : server.enabled ? 'on' : 'off';
  try {
    await saveRegistration(workspace, registration);
  } catch (error) {
    if (spec.authMode !== 'local_stdio' || server) throw error;
    return patchCardState(desk, spec, { status: 'error', detail: messages.localToolOnly });
  }
  await workspace.settingsStore.loadMcpServers();
  const { credHost: computedHost, manifestSha256: computedSha256 } = registration;
  if (computedHost) patchCardState(desk, spec, { computedHost, computedSha256 });
  await (isVaultKeyAuthMode(spec) ? testAfterSaving : signIn)(desk, spec, before);
}

/** Saves what stands on the card as a server of the engine, and goes on as far as it can. */
export const configureConnector = (desk: StorefrontDesk, spec: ConnectorSpec): Promise<void> =>
  runOnCard(desk, spec, 'configure', async () => {
    try {
      await configure(desk, spec);
    } finally {
      forgetSecret(desk, spec);
    }
  });
