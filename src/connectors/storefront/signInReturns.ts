import type { ConnectorSpec } from '../../engine/connectors/types';
import { testMcpServer } from '../../engine/endpoints/connections';
import { engineErrorText } from '../../engine/errorTexts';
import { connectorMessages } from '../catalog/messages';
import { findConnectorSpec } from '../setup/findConnector';
import { clearPendingOAuth, readPendingOAuth } from '../setup/pendingOAuth';
import { isSignedInServer, toolCountText, toolsToEnable } from '../setup/readTest';
import { runOnCard, showUnreadable, testAndEnableConnector } from './readConnector';
import { cardOf, patchCardState, type StorefrontDesk } from './storefrontDesk';

const { signedInAlreadyOn, signInNotFinished, signInContinue } = connectorMessages;

/**
 * The browser comes back from a sign-in that this client does not remember. Whoever began it, the
 * service is switched on only by the user's own tap.
 */
export async function confirmOAuthReturn(desk: StorefrontDesk, spec: ConnectorSpec): Promise<void> {
  const { engine, settingsStore } = desk.workspace;
  const server = (await settingsStore.loadMcpServers())?.find(({ id }) => id === spec.id);
  if (!server) return;
  if (server.enabled) {
    return patchCardState(desk, spec, { authUrl: null, detail: signedInAlreadyOn });
  }
  if (!isSignedInServer(server)) return patchCardState(desk, spec, { detail: signInContinue });

  await runOnCard(desk, spec, 'configure', async () => {
    patchCardState(desk, spec, { detail: connectorMessages.signInConfirmedChecking });
    const result = await testMcpServer(engine.api, spec.id).catch((error: unknown) => ({
      ok: false,
      error: engineErrorText(error),
    }));
    const { enable, tools } = toolsToEnable(result);
    if (!enable) return void showUnreadable(desk, spec, result);
    const confirmed = `«${spec.name}» авторизован (${toolCountText(tools)}).`;
    patchCardState(desk, spec, {
      status: 'verified',
      authUrl: null,
      oauthConfirm665: tools,
      detail: `${confirmed} Нажмите «Включить ${spec.name}».`,
    });
    desk.store.set({ statusLine: `${confirmed} Включите его одной кнопкой на карточке.` });
  });
}

/** The sign-in is done: what can be read is switched on. */
async function finishSignIn(desk: StorefrontDesk, spec: ConnectorSpec, isOn: boolean) {
  if (isOn) {
    clearPendingOAuth(spec.id);
    const detail = signedInAlreadyOn;
    return patchCardState(desk, spec, { status: 'verified', authUrl: null, detail });
  }
  const { busy } = cardOf(desk, spec);
  // The user is at work on this card; the next look finds the sign-in as well.
  if (busy && busy !== 'configure') return;
  const detail = connectorMessages.signedInChecking;
  patchCardState(desk, spec, { busy: 'configure', detail });
  const outcome = await testAndEnableConnector(desk, spec, true);
  if (outcome !== 'failed') clearPendingOAuth(spec.id);
  patchCardState(desk, spec, { busy });
}

/**
 * Looks whether the sign-ins that were begun are done, and switches on what can be read. The card
 * in focus is told also when there is nothing new.
 */
export async function recheckPendingSignIns(
  desk: StorefrontDesk,
  focusedId: string | null = null,
): Promise<void> {
  if (desk.isRechecking || readPendingOAuth().size === 0) return;
  desk.isRechecking = true;
  try {
    const servers = await desk.workspace.settingsStore.loadMcpServers();
    if (!servers) return;
    for (const id of readPendingOAuth().keys()) {
      const spec = findConnectorSpec(id);
      const server = servers.find((one) => one.id === id);
      const isFocused = id === focusedId;
      if (!spec || !server) {
        if (isFocused) clearPendingOAuth(id);
      } else if (isSignedInServer(server)) {
        await finishSignIn(desk, spec, server.enabled);
      } else if (isFocused) {
        patchCardState(desk, spec, { detail: signInNotFinished });
      }
    }
  } finally {
    desk.isRechecking = false;
  }
}
