/** How the user authenticates with a service. */
export type ConnectorAuthMode =
  'oauth_dcr' | 'oauth_static_app' | 'api_key_vault' | 'local_stdio' | 'mint_stdio';

export type ConnectorGroupId =
  'core' | 'aggregators' | 'finance' | 'dcr_bonus' | 'mint_readonly' | 'oauth_app_wave15';

export interface ConnectorGroup {
  id: ConnectorGroupId;
  title: string;
  subtitle: string;
  titleEn: string;
  subtitleEn: string;
  defaultOpen: boolean;
}

export interface ConnectorRegion {
  id: 'us' | 'eu';
  label: string;
  /** Absent if the region has no address of its own. */
  url?: string;
  note?: string;
}

/** A key from the vault that is sent in a request header. */
export interface ConnectorKeySpec {
  headerName?: string;
  /** Text before the key in the header; "Bearer " by default. */
  prefix?: string;
  vaultLabelHint?: string;
  docsUrl?: string;
}

export interface MintInput {
  type: 'string' | 'integer' | 'number' | 'boolean';
  location: 'query' | 'path';
  maxLength?: number;
  minimum?: number;
  maximum?: number;
  description?: string;
}

export interface MintEndpoint {
  id: string;
  description?: string;
  method: 'GET';
  access: 'read';
  pathTemplate: string;
  inputSchema: { type: 'object'; properties: Record<string, MintInput>; required: string[] };
  responseLimits: { timeoutMs: number; maxBytes: number };
}

/**
 * Lists the requests that bots may send to a service without an MCP server. A small MCP server of
 * Tolva's own sends them. The order of the fields matters, because the engine compares the hash
 * of the JSON text.
 */
export interface ConnectorMintManifest {
  serviceId: string;
  version: string;
  baseUrl: string;
  allowedHosts: string[];
  auth: { type: 'apiKeyHeader' | 'bearer' | 'none'; envName?: string; headerName?: string };
  endpoints: MintEndpoint[];
}

export interface ConnectorMintSpec {
  envName: string;
  authType: 'bearer' | 'apiKeyHeader' | 'none';
  headerName?: string;
  defaultHost: string;
  basePath: string;
  /** Present if users can have their own instance of the service. */
  customDomain?: {
    label: string;
    placeholder: string;
    requiredSuffix?: string;
    helpText: string;
  };
  manifestTemplate: ConnectorMintManifest;
  rawManifestJson?: string;
  expectedManifestSha256?: string;
}

/** An OAuth app that the user creates at the provider. */
export interface ConnectorOAuthAppSpec {
  setupDocsUrl: string;
  internalGuideRef?: string;
  clientIdVaultHint: string;
  clientSecretVaultHint: string;
  clientSecretRequired: boolean;
  redirectUris: { localLoopback: string; cloudHttps: string };
  readOnlyScopes: string[];
  sendScopesInOAuthPayload: boolean;
  scopesNote?: string;
}

/** An MCP server that runs as a program on the user's own computer. */
export interface ConnectorLocalSpec {
  command: string;
  args: string[];
  wrapper: string;
  availability: string;
  installDocsUrl: string;
  license: string;
  licenseHref: string;
  licenseFiles: { label: string; href: string }[];
}

/** An external service that can be connected to bots. */
export interface ConnectorSpec {
  /** The id of the service. Its MCP server has the same name. */
  id: string;
  name: string;
  subtitle?: string;
  group: ConnectorGroupId;
  release?: string;
  category: string;
  icon: string;
  authMode: ConnectorAuthMode;
  enabled: false;
  url?: string;
  defaultRegion?: 'us' | 'eu';
  regions?: ConnectorRegion[];
  dcrScopes?: string[];
  permissionsOnProviderScreen?: boolean;
  key?: ConnectorKeySpec;
  mint?: ConnectorMintSpec;
  oauthApp?: ConnectorOAuthAppSpec;
  local?: ConnectorLocalSpec;
  notice: string;
  en?: { subtitle?: string; category?: string; notice?: string };
  acceptanceStep?: string;
}
