import type { ConnectorSpec } from '../../engine/connectors/types';

/** The input on a connector card and the result of its last action. */
export interface ConnectorCardState {
  region: string;
  vaultRef: string;
  customDomain: string;
  status: 'not_connected' | 'verified' | 'error';
  /** A Russian message. The card translates it. */
  detail: string | null;
  busy: 'configure' | 'test' | 'toggle' | 'ready' | null;
  /** The provider's sign-in page, if it did not open automatically. */
  authUrl: string | null;
  computedSha256: string | null;
  computedHost: string | null;
  domainError: string | null;
  clientId: string;
  /**
   * The label of the Vault item that is used as the client secret. Never contains a typed secret.
   */
  secretLabel: string | null;
  /** Incremented to clear the input field of the client secret. */
  secretNonce: number;
  copied: 'local' | 'cloud' | null;
  projectPath: string;
  wrapperPath: string;
  craftReady: boolean | null;
  /**
   * Number of tools that a completed sign-in offers. Set while the user still has to enable the
   * service.
   */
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
