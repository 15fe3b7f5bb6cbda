/*
 * Tests whether the tools of a server can be read, switches servers on and off, and shows the
 * outcome on the card. Actions that a button starts run inside runOnCard, which marks the card as
 * busy and turns exceptions into an error on it. testAndEnableConnector does not mark the card
 * itself, so its caller has to do that, as finishSignIn does. After a server is switched, the
 * server list is loaded again so that the settings store knows the new state.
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
import { cardOf, patchCardState, type StorefrontDesk } from './storefrontDesk';

/** Runs what a button of a card begins; a second press meanwhile does nothing. */
export async function runOnCard(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  busy: NonNullable<ConnectorCardState['busy']>,
  work: () => Promise<void>,
): Promise<void> {
  // There is no `await` between this check and the patch that sets `busy`, so two quick presses
  // cannot both get past it.
  if (cardOf(desk, spec).busy) return;
  patchCardState(desk, spec, { busy, detail: null });
  desk.store.set({ statusLine: null });
  try {
    await work();
  } catch (error) {
    patchCardState(desk, spec, { status: 'error', detail: connectFailureText(error) });
  } finally {
    // Also runs after an error. If `busy` stayed set, the check at the top would refuse each later
    // action on this card.
    patchCardState(desk, spec, { busy: null });
  }
}

/** The sentence goes on after the reason, on the same line. */
const asReason = (error: string | undefined) => error?.replace(/\s+/g, ' ').replace(/\.$/, '');

/** Says why a server stays off that was asked for its tools and gave none. */
export function showUnreadable(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  { ok, error }: McpServerTest,
): 'zero' | 'failed' {
  // A result with `ok: true` and an error text counts as failed. Just `ok: true` without an error
  // means that the server answered but has no usable tools.
  const isEmpty = ok && !error;
  patchCardState(
    desk,
    spec,
    isEmpty
      ? { status: 'not_connected', detail: ZERO_TOOLS_TEXT }
      : { status: 'error', detail: readFailedText(asReason(error)) },
  );
  // finishSignIn depends on this difference: after `zero` it forgets the pending sign-in, and
  // after `failed` it keeps it for another check.
  return isEmpty ? 'zero' : 'failed';
}

/** Only a server that shows at least one tool is switched on without being asked. */
export async function testAndEnableConnector(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  isAfterReturn: boolean,
): Promise<'enabled' | 'zero' | 'failed'> {
  const { engine, settingsStore } = desk.workspace;
  try {
    const result = await testMcpServer(engine.api, spec.id);
    const { enable, tools } = toolsToEnable(result);
    if (!enable) return showUnreadable(desk, spec, result);
    // The order matters: the server is switched on after the test has found tools, and the card
    // becomes `verified` after the list has been reloaded.
    await patchMcpServerEnabled(engine.api, spec.id, true);
    await settingsStore.loadMcpServers();
    const detail = connectedAndOnText(tools);
    patchCardState(desk, spec, { status: 'verified', detail, authUrl: null });
    const count = toolCountText(tools);
    desk.store.set({
      statusLine: isAfterReturn
        ? `Подключено и включено: «${spec.name}» (${count}).`
        : `Готово — «${spec.name}» подключён и включён (${count}).`,
    });
    return 'enabled';
  } catch (error) {
    // Errors from the test, the switching and the reload all arrive here, so callers get `failed`
    // and need no `catch` for these requests.
    return showUnreadable(desk, spec, { ok: false, error: engineErrorText(error) });
  }
}

/** Unlocks the switch of the card, and never turns it. */
export const testConnectorRead = (desk: StorefrontDesk, spec: ConnectorSpec): Promise<void> =>
  runOnCard(desk, spec, 'test', async () => {
    const { ok, toolsCount, error } = await testMcpServer(desk.workspace.engine.api, spec.id);
    const isOn = findServer(desk.workspace, spec.id)?.enabled ?? false;
    if (!ok) {
      // An empty error text is replaced by the general message too, which `??` would not do.
      const detail = error || connectorMessages.readFailed;
      patchCardState(desk, spec, { status: 'error', detail });
    } else if (spec.authMode === 'oauth_static_app' && !toolsCount) {
      // In this mode a count of 0 or a missing count is an error. In the other modes the same
      // count leads to `verified` below.
      patchCardState(desk, spec, { status: 'error', detail: connectorMessages.noToolsForApp });
    } else {
      const detail = readCheckMessage(toolsCount, isOn);
      patchCardState(desk, spec, { status: 'verified', detail });
    }
  });

/**
 * Switching on requires a card that is `verified` or a server that is signed in. Switching off has
 * no such condition, so a service whose test fails can still be turned off.
 */
export async function toggleConnector(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  isOn: boolean,
): Promise<void> {
  const { engine, settingsStore } = desk.workspace;
  const isKnownGood =
    cardOf(desk, spec).status === 'verified' ||
    isSignedInServer(findServer(desk.workspace, spec.id));
  if (isOn && !isKnownGood) {
    patchCardState(desk, spec, { detail: connectorMessages.testBeforeOn });
    return;
  }
  await runOnCard(desk, spec, 'toggle', async () => {
    await patchMcpServerEnabled(engine.api, spec.id, isOn);
    await settingsStore.loadMcpServers();
    // Set after both requests, so a failed one leaves the line empty, as runOnCard has cleared it
    // at the start.
    desk.store.set({
      statusLine: isOn
        ? `Сервис «${spec.name}» включён.`
        : `Сервис «${spec.name}» выключен (настройки сохранены).`,
    });
  });
}
