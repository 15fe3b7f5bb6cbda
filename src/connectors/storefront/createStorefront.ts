/*
 * Keeps the state of the open catalogue in one store and returns the actions that its cards call.
 * The actions share one context object and write their results to a card through patchCardState,
 * so the page follows them by subscribing to the store. `open` loads what the cards need, takes a
 * sign-in result out of the page's address, and then rechecks pending sign-ins when the page
 * becomes visible or gets the focus. The function that `open` returns has to be called on closing,
 * because it removes the listeners and empties the map of client secrets.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import { getMintDesktopCapabilities675 } from '../../engine/endpoints/connections';
import { getVaultSecretsMetadata } from '../../engine/endpoints/vault';
import { sha256Hex } from '../../engine/sha256Hex';
import { createStore } from '../../engine/store';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { connectorMessages } from '../catalog/messages';
import { isOAuthAuthMode } from '../setup/authModes';
import { holdAutoEnable, recheckPendingOAuth } from '../setup/autoEnable';
import { VAULT_ITEM_ID_RE, vaultLabelFor } from '../setup/checks';
import type { ConnectorWorkspace } from '../setup/connectorWorkspace';
import { findConnectorSpec } from '../setup/findConnector';
import { MINT_NOT_READY, normalizeMintCapabilities } from '../setup/mintDesktop';
import { buildMintManifest } from '../setup/mintManifest';
import { isPendingOAuth, parseOAuthReturn } from '../setup/pendingOAuth';
import type { ConnectorCardState } from './cardState';
import { runCardAction, testConnectorRead, toggleConnector } from './checkConnector';
import { configureConnector } from './configureConnector';
import { isConnectorCloudSurface } from './connectorSurface';
import { confirmOAuthReturn, recheckPendingSignIns } from './pendingSignIns';
import { patchCardState, type StorefrontContext, type StorefrontState } from './storefrontContext';

/**
 * A failed request gives an empty list, which also replaces items that were loaded earlier.
 */
async function loadVaultItems({ workspace, store }: StorefrontContext): Promise<void> {
  const items = await getVaultSecretsMetadata(workspace.engine.api).catch(() => []);
  // Items whose id does not fit the pattern stay out of the store, from which chooseVaultRef takes
  // its candidates for a `vault:` reference.
  store.set({ vaultItems: items.filter(({ id }) => VAULT_ITEM_ID_RE.test(id)) });
}

/**
 * A failed request is passed on as null, so it goes through the same normalization as a response.
 */
async function loadMint({ workspace, store }: StorefrontContext): Promise<void> {
  const response = await getMintDesktopCapabilities675(workspace.engine.api).catch(() => null);
  store.set({ mint: normalizeMintCapabilities(response) });
}

/** Removes the result of a sign-in from the page's address and returns its connector. */
function consumeOAuthReturn(): ConnectorSpec | null {
  const { pathname, search, hash } = window.location;
  const { matched, cleanedSearch, serverId } = parseOAuthReturn(search);
  if (!matched) return null;
  // The address is cleaned before the connector is looked up. So the result also disappears if its
  // server is unknown, and a reload does not handle it a second time.
  replaceAddress(window, pathname + cleanedSearch + hash, window.history.state);
  const spec = serverId === null ? undefined : findConnectorSpec(serverId);
  return spec && isOAuthAuthMode(spec) ? spec : null;
}

/**
 * Called on every keystroke in the domain field. Validates the domain and shows the host and the
 * manifest hash that result from it.
 */
function changeCustomDomain(
  context: StorefrontContext,
  spec: ConnectorSpec,
  customDomain: string,
): void {
  const emptyResult = { computedHost: null, computedSha256: null };
  const patch = (changes: Parameters<typeof patchCardState>[2]) =>
    patchCardState(context, spec, changes);
  // The host, the hash and the error belong to the previous text, so they are cleared before the
  // new text is checked. The status is reset because an earlier test does not apply to another
  // domain.
  patch({ customDomain, domainError: null, status: 'not_connected', ...emptyResult });
  // An empty field is not an error. Input of three spaces, for example, ends here with no host and
  // no message.
  if (customDomain.trim() === '') return;
  const built = buildMintManifest(spec, customDomain);
  patch(
    built.ok
      ? { computedHost: built.host, computedSha256: sha256Hex(built.canonicalJson) }
      : { domainError: built.error },
  );
}

/**
 * Finding the wrapper sets `craftReady`, but the status is `not_connected` in both cases, because
 * a found program does not replace the read test.
 */
const checkDesktopReadiness = (context: StorefrontContext, spec: ConnectorSpec): Promise<void> =>
  runCardAction(context, spec, 'ready', async () => {
    const config = await context.workspace.settingsStore.loadConfig();
    const craftReady = Boolean(config?.craftWrapperPath);
    const detail = connectorMessages[craftReady ? 'desktopFound' : 'desktopMissing'];
    patchCardState(context, spec, { craftReady, status: 'not_connected', detail });
  });

/**
 * Creates the state and the actions of the open catalogue. A service is enabled only after a
 * successful read test.
 */
export function createStorefront(workspace: ConnectorWorkspace) {
  // The actions receive this same object, not a copy. An action that is still waiting for a
  // response therefore sees later changes to `isOpen`, `isRechecking` and `clientSecrets`.
  const context: StorefrontContext = {
    workspace,
    store: createStore<StorefrontState>({
      cards: {},
      statusLine: null,
      vaultItems: [],
      mint: MINT_NOT_READY,
    }),
    isCloud: isConnectorCloudSurface(),
    clientSecrets: new Map(),
    isOpen: false,
    isRechecking: false,
  };

  /** Starts to watch for completed sign-ins. Returns a function that stops this. */
  function open(): () => void {
    context.isOpen = true;
    holdAutoEnable(true);
    void loadVaultItems(context);
    if (!context.isCloud) void loadMint(context);
    if (!workspace.settingsStore.get().config) void workspace.settingsStore.loadConfig();

    const returned = consumeOAuthReturn();
    // A sign-in that is pending in this browser is left to the recheck below, which may enable the
    // service. One that is not pending here goes to confirmOAuthReturn, which leaves the service
    // off.
    if (returned && !isPendingOAuth(returned.id)) void confirmOAuthReturn(context, returned);
    void recheckPendingSignIns(context, returned?.id);

    const listenersController = new AbortController();
    // No connector id is passed here, so a sign-in that is still unfinished does not change its
    // card each time the user comes back.
    const checkSignIns = () => {
      // The `visibilitychange` event also fires when the page is hidden. If it and `focus` arrive
      // together, `isRechecking` makes the second call return while the first is running.
      if (document.visibilityState === 'visible') void recheckPendingSignIns(context);
    };
    document.addEventListener('visibilitychange', checkSignIns, {
      signal: listenersController.signal,
    });
    window.addEventListener('focus', checkSignIns, { signal: listenersController.signal });
    return () => {
      listenersController.abort();
      context.isOpen = false;
      context.clientSecrets.clear();
      holdAutoEnable(false);
      // The open catalogue completes only sign-ins to servers that have a card. This completes
      // the others.
      void recheckPendingOAuth(workspace);
    };
  }

  return {
    get: context.store.get,
    subscribe: context.store.subscribe,
    isCloud: context.isCloud,
    open,
    /** Saves changed input. The service has to be tested again afterwards. */
    edit: (spec: ConnectorSpec, changes: Partial<ConnectorCardState>) =>
      patchCardState(context, spec, { ...changes, status: 'not_connected' }),
    /** Changes only the display of the card. */
    patchCard: (spec: ConnectorSpec, changes: Partial<ConnectorCardState>) =>
      patchCardState(context, spec, changes),
    // The secret itself goes into the map, and the card in the store receives just the label.
    setClientSecret(spec: ConnectorSpec, secret: string) {
      context.clientSecrets.set(spec.id, secret);
      const secretLabel = vaultLabelFor(secret, context.store.get().vaultItems);
      patchCardState(context, spec, { secretLabel, status: 'not_connected' });
    },
    changeCustomDomain: (spec: ConnectorSpec, text: string) =>
      changeCustomDomain(context, spec, text),
    configureConnector: (spec: ConnectorSpec) => configureConnector(context, spec),
    testConnectorRead: (spec: ConnectorSpec) => testConnectorRead(context, spec),
    toggleConnector: (spec: ConnectorSpec, isOn: boolean) => toggleConnector(context, spec, isOn),
    checkDesktopReadiness: (spec: ConnectorSpec) => checkDesktopReadiness(context, spec),
  };
}

/**
 * Derived from the returned object, so a new action becomes part of the type without a second
 * declaration.
 */
export type Storefront = ReturnType<typeof createStorefront>;
