import type { ConnectorSpec } from '../../engine/connectors/types';

/** What the user has typed on a service's card, and what came of the last action there. */
export interface ConnectorCardState {
  region: string;
  vaultRef: string;
  customDomain: string;
  status: 'not_connected' | 'verified' | 'error';
  /** In Russian, as all messages of connectors; the card translates it. */
  detail: string | null;
  busy: 'configure' | 'test' | 'toggle' | 'ready' | null;
  /** Where the user signs in, when the page was not left for it. */
  authUrl: string | null;
  computedSha256: string | null;
  computedHost: string | null;
  domainError: string | null;
  clientId: string;
  /** The name of the Vault entry that serves as client secret. A typed one never stands here. */
  secretLabel: string | null;
  /** Counts up to empty the field with the client secret. */
  secretNonce: number;
  copied: 'local' | 'cloud' | null;
  projectPath: string;
  wrapperPath: string;
  craftReady: boolean | null;
  /** How many tools a sign-in has opened that the user has not switched on yet. */
  oauthConfirm665: number | null;
  mintTemplateOpen665: boolean;
}

export const initialConnectorCardState = (spec: ConnectorSpec): ConnectorCardState => ({
  region: spec.defaultRegion ?? 'us',
  vaultRef: '',
  customDomain: '',
  status: 'not_connected',
  detail: null,
  busy: null,
  authUrl: null,
  computedSha256: null,
  computedHost: spec.mint?.defaultHost ?? null,
  domainError: null,
  clientId: '',
  secretLabel: null,
  secretNonce: 0,
  copied: null,
  projectPath: '',
  wrapperPath: '',
  craftReady: null,
  oauthConfirm665: null,
  mintTemplateOpen665: false,
});
