import type { ConnectorSpec } from '../../engine/connectors/types';
import { getMintDesktopCapabilities675 } from '../../engine/endpoints/connections';
import { getVaultSecretsMetadata } from '../../engine/endpoints/vault';
import { createStore } from '../../engine/store';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { connectorMessages } from '../catalog/messages';
import { isOAuthAuthMode } from '../setup/authModes';
import { holdAutoEnable, recheckPendingOAuth } from '../setup/autoEnable';
import { VAULT_ITEM_ID_RE, vaultLabelFor } from '../setup/checks';
import type { ConnectorWorkspace } from '../setup/connectorWorkspace';
import { findConnectorSpec } from '../setup/findConnector';
import { MINT_NOT_READY, normalizeMintCapabilities } from '../setup/mintDesktop';
import { isPendingOAuth, parseOAuthReturn } from '../setup/pendingOAuth';
import type { ConnectorCardState } from './cardState';
import { changeCustomDomain } from './changeCustomDomain';
import { configureConnector } from './configureConnector';
import { runOnCard, testConnectorRead, toggleConnector } from './readConnector';
import { confirmOAuthReturn, recheckPendingSignIns } from './signInReturns';
import { patchCardState, type StorefrontDesk, type StorefrontValues } from './storefrontDesk';
import { isConnectorCloudSurface } from './surface';

async function loadVaultItems({ workspace, store }: StorefrontDesk): Promise<void> {
  const items = await getVaultSecretsMetadata(workspace.engine.api).catch(() => []);
  store.set({ vaultItems: items.filter(({ id }) => VAULT_ITEM_ID_RE.test(id)) });
}

async function loadMint({ workspace, store }: StorefrontDesk): Promise<void> {
  const answer = await getMintDesktopCapabilities675(workspace.engine.api).catch(() => null);
  store.set({ mint: normalizeMintCapabilities(answer) });
}

/** Takes a provider's answer out of the address, and gives the service that it is about. */
function takeOAuthReturn(): ConnectorSpec | null {
  const { pathname, search, hash } = window.location;
  const { matched, cleanedSearch, serverId } = parseOAuthReturn(search);
  if (!matched) return null;
  replaceAddress(window, pathname + cleanedSearch + hash, window.history.state);
  const spec = serverId === null ? undefined : findConnectorSpec(serverId);
  return spec && isOAuthAuthMode(spec) ? spec : null;
}

const checkDesktopReadiness = (desk: StorefrontDesk, spec: ConnectorSpec): Promise<void> =>
  runOnCard(desk, spec, 'ready', async () => {
    const config = await desk.workspace.settingsStore.loadConfig();
    const craftReady = Boolean(config?.craftWrapperPath);
    const detail = connectorMessages[craftReady ? 'desktopFound' : 'desktopMissing'];
    patchCardState(desk, spec, { craftReady, status: 'not_connected', detail });
  });

/**
 * The catalogue of services while it is open: what stands on each card, and the ways from nothing
 * to a server that is on. Nothing is switched on before it was read.
 */
export function createStorefront(workspace: ConnectorWorkspace) {
  const desk: StorefrontDesk = {
    workspace,
    store: createStore<StorefrontValues>({
      cards: {},
      statusLine: null,
      vaultItems: [],
      mint: MINT_NOT_READY,
    }),
    isCloud: isConnectorCloudSurface(),
    typedSecrets: new Map(),
    isOpen: false,
    isRechecking: false,
  };

  /** Begins to follow the sign-ins that were begun. The result ends it. */
  function open(): () => void {
    desk.isOpen = true;
    holdAutoEnable(true);
    void loadVaultItems(desk);
    if (!desk.isCloud) void loadMint(desk);
    if (!workspace.settingsStore.get().config) void workspace.settingsStore.loadConfig();

    const returned = takeOAuthReturn();
    if (returned && !isPendingOAuth(returned.id)) void confirmOAuthReturn(desk, returned);
    void recheckPendingSignIns(desk, returned?.id);

    const end = new AbortController();
    const look = () => {
      if (document.visibilityState === 'visible') void recheckPendingSignIns(desk);
    };
    document.addEventListener('visibilitychange', look, { signal: end.signal });
    window.addEventListener('focus', look, { signal: end.signal });
    return () => {
      end.abort();
      desk.isOpen = false;
      desk.typedSecrets.clear();
      holdAutoEnable(false);
      // Sign-ins that have no card here were waiting for it.
      void recheckPendingOAuth(workspace);
    };
  }

  return {
    get: desk.store.get,
    subscribe: desk.store.subscribe,
    isCloud: desk.isCloud,
    open,
    /** Keeps what was typed or chosen. The card has to prove itself again. */
    edit: (spec: ConnectorSpec, changes: Partial<ConnectorCardState>) =>
      patchCardState(desk, spec, { ...changes, status: 'not_connected' }),
    /** Changes only how the card looks. */
    show: (spec: ConnectorSpec, changes: Partial<ConnectorCardState>) =>
      patchCardState(desk, spec, changes),
    typeSecret(spec: ConnectorSpec, secret: string) {
      desk.typedSecrets.set(spec.id, secret);
      const secretLabel = vaultLabelFor(secret, desk.store.get().vaultItems);
      patchCardState(desk, spec, { secretLabel, status: 'not_connected' });
    },
    changeCustomDomain: (spec: ConnectorSpec, text: string) => changeCustomDomain(desk, spec, text),
    configureConnector: (spec: ConnectorSpec) => configureConnector(desk, spec),
    testConnectorRead: (spec: ConnectorSpec) => testConnectorRead(desk, spec),
    toggleConnector: (spec: ConnectorSpec, isOn: boolean) => toggleConnector(desk, spec, isOn),
    checkDesktopReadiness: (spec: ConnectorSpec) => checkDesktopReadiness(desk, spec),
  };
}

export type Storefront = ReturnType<typeof createStorefront>;
