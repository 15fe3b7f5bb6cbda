/** How the user proves who they are to a service. */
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
  /** Absent where the region only names a data centre. */
  url?: string;
  note?: string;
}

/** A key of the vault that goes out in a request header. */
export interface ConnectorKeySpec {
  headerName?: string;
  /** Stands before the key; "Bearer " when absent. */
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

/** What the runner may ask of one service. The order of its members counts: its text is hashed. */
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
  /** Present where the user has an instance of their own. */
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

/** An application that the user creates at the provider. */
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

/** A program on the user's own computer. */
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

/** An outside service that can be linked to bots. */
export interface ConnectorSpec {
  /** Also the name of its MCP server. */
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
