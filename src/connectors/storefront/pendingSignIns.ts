import type { ConnectorSpec } from '../../engine/connectors/types';
import { testMcpServer } from '../../engine/endpoints/connections';
import { engineErrorText } from '../../engine/errorTexts';
import { connectorMessages } from '../catalog/messages';
import { findConnectorSpec } from '../setup/findConnector';
import { clearPendingOAuth, readPendingOAuth } from '../setup/pendingOAuth';
import { isSignedInServer, toolCountText, toolsToEnable } from '../setup/readTest';
import { runCardAction, showTestFailure, testAndEnableConnector } from './checkConnector';
import { getCardState, patchCardState, type StorefrontContext } from './storefrontContext';

const { signedInAlreadyOn, signInNotFinished, signInContinue } = connectorMessages;

/**
 * Handles the result of a sign-in that was not started in this browser. Another person may have
 * sent the link, so the service stays off until the user enables it.
 */
export async function confirmOAuthReturn(
  context: StorefrontContext,
  spec: ConnectorSpec,
): Promise<void> {
  const { engine, settingsStore } = context.workspace;
  const server = (await settingsStore.loadMcpServers())?.find(({ id }) => id === spec.id);
  if (!server) return;
  if (server.enabled) {
    return patchCardState(context, spec, { authUrl: null, detail: signedInAlreadyOn });
  }
  if (!isSignedInServer(server)) return patchCardState(context, spec, { detail: signInContinue });

  await runCardAction(context, spec, 'configure', async () => {
    patchCardState(context, spec, { detail: connectorMessages.signInConfirmedChecking });
    const result = await testMcpServer(engine.api, spec.id).catch((error: unknown) => ({
      ok: false,
      error: engineErrorText(error),
    }));
    const { enable, tools } = toolsToEnable(result);
    if (!enable) return void showTestFailure(context, spec, result);
    const confirmed = `«${spec.name}» авторизован (${toolCountText(tools)}).`;
    patchCardState(context, spec, {
      status: 'verified',
      authUrl: null,
      oauthConfirm665: tools,
      detail: `${confirmed} Нажмите «Включить ${spec.name}».`,
    });
    context.store.set({ statusLine: `${confirmed} Включите его одной кнопкой на карточке.` });
  });
}

/** Enables the service after a successful sign-in if its read test succeeds. */
async function completeSignIn(context: StorefrontContext, spec: ConnectorSpec, isOn: boolean) {
  if (isOn) {
    clearPendingOAuth(spec.id);
    const detail = signedInAlreadyOn;
    return patchCardState(context, spec, { status: 'verified', authUrl: null, detail });
  }
  const { busy } = getCardState(context, spec);
  // The sign-in is completed at the next check, because another action is still running on this
  // card.
  if (busy && busy !== 'configure') return;
  const detail = connectorMessages.signedInChecking;
  patchCardState(context, spec, { busy: 'configure', detail });
  const outcome = await testAndEnableConnector(context, spec, true);
  if (outcome !== 'failed') clearPendingOAuth(spec.id);
  patchCardState(context, spec, { busy });
}

/**
 * Checks the pending sign-ins and completes the successful ones. The card of `focusedId` also
 * shows that a sign-in is not finished.
 */
export async function recheckPendingSignIns(
  context: StorefrontContext,
  focusedId: string | null = null,
): Promise<void> {
  if (context.isRechecking || readPendingOAuth().size === 0) return;
  context.isRechecking = true;
  try {
    const servers = await context.workspace.settingsStore.loadMcpServers();
    if (!servers) return;
    for (const id of readPendingOAuth().keys()) {
      const spec = findConnectorSpec(id);
      const server = servers.find((one) => one.id === id);
      const isFocused = id === focusedId;
      if (!spec || !server) {
        if (isFocused) clearPendingOAuth(id);
      } else if (isSignedInServer(server)) {
        await completeSignIn(context, spec, server.enabled);
      } else if (isFocused) {
        patchCardState(context, spec, { detail: signInNotFinished });
      }
    }
  } finally {
    context.isRechecking = false;
  }
}
