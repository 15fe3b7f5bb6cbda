/*
 * Runs the tests and switches behind a connector card and writes their outcome to the card state
 * and the shared status line. `runCardAction` is the frame around a user action: it holds the
 * card's `busy` flag, clears old messages and turns a thrown error into card text. The read test
 * and the switch enter through it, while `testAndEnableConnector` takes no lock itself and reports
 * failures by its return value. After the engine changes a server, the server list is reloaded so
 * that later lookups see the new state.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { patchMcpServerEnabled, testMcpServer } from '../../engine/endpoints/connections';
import { engineErrorText } from '../../engine/errorTexts';
import type { McpServerTest } from '../../engine/records/workspaceTypes';
import { connectorMessages } from '../catalog/messages';
import { connectFailureText } from '../setup/connectFailureText';
import {
  connectedAndOnText,
  isSignedInServer,
  readCheckMessage,
  readFailedText,
  toolCountText,
  toolsToEnable,
  ZERO_TOOLS_TEXT,
} from '../setup/readTest';
import { findServer } from '../setup/saveRegistration';
import type { ConnectorCardState } from './cardState';
import { getCardState, patchCardState, type StorefrontContext } from './storefrontContext';

/** Runs the action of a card button. Does nothing while another action of this card is running. */
export async function runCardAction(
  context: StorefrontContext,
  spec: ConnectorSpec,
  busy: NonNullable<ConnectorCardState['busy']>,
  action: () => Promise<void>,
): Promise<void> {
  // The check and the patch below run without an `await` between them, so of two clicks in the
  // same tick the second finds `busy` set and resolves without an error.
  if (getCardState(context, spec).busy) return;
  patchCardState(context, spec, { busy, detail: null });
  context.store.set({ statusLine: null });
  try {
    await action();
  } catch (error) {
    patchCardState(context, spec, { status: 'error', detail: connectFailureText(error) });
  } finally {
    // Patches `busy` alone, so the status and detail written by the action or by the catch stay
    // visible.
    patchCardState(context, spec, { busy: null });
  }
}

/** The error becomes part of a longer sentence, so line breaks and the final period are removed. */
const formatReason = (error: string | undefined) => error?.replace(/\s+/g, ' ').replace(/\.$/, '');

/** Shows why a server was not enabled after its test. */
export function showTestFailure(
  context: StorefrontContext,
  spec: ConnectorSpec,
  { ok, error }: McpServerTest,
): 'zero' | 'failed' {
  // A result of `{ ok: true }` without an error means zero tools and gives `zero`. An error text
  // makes it `failed`, even if `ok` is true.
  const isEmpty = ok && !error;
  patchCardState(
    context,
    spec,
    isEmpty
      ? { status: 'not_connected', detail: ZERO_TOOLS_TEXT }
      : { status: 'error', detail: readFailedText(formatReason(error)) },
  );
  return isEmpty ? 'zero' : 'failed';
}

/** Tests a server and enables it if it offers at least one tool. */
export async function testAndEnableConnector(
  context: StorefrontContext,
  spec: ConnectorSpec,
  isAfterReturn: boolean,
): Promise<'enabled' | 'zero' | 'failed'> {
  const { engine, settingsStore } = context.workspace;
  try {
    const result = await testMcpServer(engine.api, spec.id);
    const { enable, tools } = toolsToEnable(result);
    // The server is still off here, so a failed or empty test needs no rollback.
    if (!enable) return showTestFailure(context, spec, result);
    await patchMcpServerEnabled(engine.api, spec.id, true);
    // Cards read `enabled` from the loaded list, so it is refreshed before the card reports
    // success.
    await settingsStore.loadMcpServers();
    const detail = connectedAndOnText(tools);
    patchCardState(context, spec, { status: 'verified', detail, authUrl: null });
    const count = toolCountText(tools);
    context.store.set({
      statusLine: isAfterReturn
        ? `Подключено и включено: «${spec.name}» (${count}).`
        : `Готово — «${spec.name}» подключён и включён (${count}).`,
    });
    return 'enabled';
  } catch (error) {
    // Errors end here instead of reaching `runCardAction`, so the caller gets `failed` and the
    // card shows the read failure text.
    return showTestFailure(context, spec, { ok: false, error: engineErrorText(error) });
  }
}

/**
 * Tests a server without enabling it. After a successful test the user can switch the service on.
 */
export const testConnectorRead = (context: StorefrontContext, spec: ConnectorSpec): Promise<void> =>
  runCardAction(context, spec, 'test', async () => {
    const { ok, toolsCount, error } = await testMcpServer(context.workspace.engine.api, spec.id);
    // Looked up after the test has finished, so the message matches the server's state at that
    // moment.
    const isOn = findServer(context.workspace, spec.id)?.enabled ?? false;
    if (!ok) {
      const detail = error || connectorMessages.readFailed;
      patchCardState(context, spec, { status: 'error', detail });
    } else if (spec.authMode === 'oauth_static_app' && !toolsCount) {
      // For this mode a missing or zero tool count is an error, although the engine answered `ok`.
      // Other modes become `verified` with the same count.
      patchCardState(context, spec, { status: 'error', detail: connectorMessages.noToolsForApp });
    } else {
      const detail = readCheckMessage(toolsCount, isOn);
      patchCardState(context, spec, { status: 'verified', detail });
    }
  });

/**
 * Switches a service on or off. Switching off needs no test, while switching on needs a verified
 * card or a signed-in server.
 */
export async function toggleConnector(
  context: StorefrontContext,
  spec: ConnectorSpec,
  isOn: boolean,
): Promise<void> {
  const { engine, settingsStore } = context.workspace;
  // `status` belongs to the card state and starts as `not_connected`, so a signed-in server is
  // accepted as the second proof.
  const isTested =
    getCardState(context, spec).status === 'verified' ||
    isSignedInServer(findServer(context.workspace, spec.id));
  if (isOn && !isTested) {
    // This refusal happens before `runCardAction`, so `busy` and the status line stay as they
    // were.
    patchCardState(context, spec, { detail: connectorMessages.testBeforeOn });
    return;
  }
  await runCardAction(context, spec, 'toggle', async () => {
    await patchMcpServerEnabled(engine.api, spec.id, isOn);
    await settingsStore.loadMcpServers();
    context.store.set({
      statusLine: isOn
        ? `Сервис «${spec.name}» включён.`
        : `Сервис «${spec.name}» выключен (настройки сохранены).`,
    });
  });
}
