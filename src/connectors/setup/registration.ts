import { mintRunnerArgs } from '../../engine/connectors/mintRunner';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { buildMintManifest } from './mintManifest';
import { buildOAuthAppConfig, type OAuthAppInput, scopesRefused } from './oauthApp';
import { type Outcome, refuse } from './outcome';
import { validateCraftProjectPath, validateWrapperPath } from './paths';
import { isReadOnlyScopeSet } from './scopes';
import { bindApiKeyHeader, parseVaultRef } from './vaultRefs';

export const FORBIDDEN_WRAPPER_FLAGS = ['--deep', '--allow-run', '--inbox'];
export const DEFAULT_MINT_RUNNER_PATH = '/opt/tolva/connectors/tolva-openapi-mcp-runner.mjs';
export const DEFAULT_MINT_MANIFESTS_DIR = '/opt/tolva/connectors/mint-manifests';

const wrapperArgs = ['<wrapperPath>', '--project', '<boundAbsProjectPath>'];

/** The body that creates the server at the engine; without `name` it updates one. */
export interface ConnectorPayload {
  name: string;
  enabled: false;
  [field: string]: unknown;
}

export interface ConnectorRegistration {
  resolvedUrl?: string;
  payload: ConnectorPayload;
  /** The only host that the runner sends the key to. */
  credHost?: string;
  manifestSha256?: string;
  manifestJson?: string;
}

/** What was typed and chosen on the card, and what is known of its server. */
export interface RegistrationInput extends OAuthAppInput {
  regionId?: string;
  vaultRef?: string;
  customDomain?: string;
  projectPath?: string;
  craftWrapperPath?: string;
  runnerPath?: string;
  manifestsDir?: string;
}

type Registered = Outcome<{ registration: ConnectorRegistration }>;

export function connectorUrlForRegion(
  { url, regions = [], defaultRegion = 'us' }: ConnectorSpec,
  regionId: string = defaultRegion,
): string | null {
  const region = regions.find(({ id }) => id === regionId) ?? regions[0];
  return region?.url ?? url ?? null;
}

/** A server that is reached by its address; the members keep their order in the body. */
const remote = (id: string, resolvedUrl: string, access: Record<string, unknown>): Registered => ({
  ok: true,
  registration: {
    resolvedUrl,
    payload: { name: id, type: 'http', url: resolvedUrl, ...access, enabled: false },
  },
});

function registerRemote(spec: ConnectorSpec, input: RegistrationInput): Registered {
  const { id, authMode, dcrScopes } = spec;
  const url = connectorUrlForRegion(spec, input.regionId);
  if (!url) return refuse(`Не задан URL для коннектора ${id}.`);
  if (authMode === 'oauth_static_app') {
    const app = buildOAuthAppConfig(spec, input);
    if (!app.ok) return app;
    const { oauth, vaultKeys } = app;
    return remote(id, url, { oauth, ...(vaultKeys && { vaultKeys }) });
  }
  if (authMode === 'api_key_vault') {
    const key = bindApiKeyHeader(spec, input.vaultRef ?? '', input);
    if (!key.ok) return key;
    return remote(id, url, { headers: key.headers, vaultKeys: [key.itemId] });
  }
  if (!dcrScopes) return remote(id, url, {});
  if (!isReadOnlyScopeSet(dcrScopes)) return refuse(scopesRefused(id));
  return remote(id, url, { oauth: { scopes: [...dcrScopes] } });
}

/** The one program of the user's own computer that may be started, and only through its wrapper. */
function registerLocal({ id, local }: ConnectorSpec, input: RegistrationInput): Registered {
  if (!local) return refuse(`Не задана команда для ${id}.`);
  const { command, args, wrapper } = local;
  if (args.some((arg) => FORBIDDEN_WRAPPER_FLAGS.includes(arg))) {
    return refuse(`Команда ${id} содержит запрещённый флаг (--deep / --allow-run / --inbox).`);
  }
  const isWrapped =
    wrapper === 'craft_anything_v1' &&
    command === 'node' &&
    JSON.stringify(args) === JSON.stringify(wrapperArgs);
  if (!isWrapped) return refuse(`Команда ${id} должна запускаться только через обёртку Tolva.`);
  const program = validateWrapperPath(input.craftWrapperPath);
  if (!program.ok) return program;
  const project = validateCraftProjectPath(input.projectPath);
  if (!project.ok) return project;
  const given = [program.path, '--project', project.path];
  return {
    ok: true,
    registration: { payload: { name: id, command, args: given, enabled: false } },
  };
}

async function registerMint(spec: ConnectorSpec, input: RegistrationInput): Promise<Registered> {
  const { id, mint } = spec;
  if (!mint) return refuse(`Отсутствует шаблон Connector Mint для ${id}.`);
  let access = {};
  if (mint.authType !== 'none') {
    const key = parseVaultRef(input.vaultRef ?? '', input);
    if (!key.ok) return key;
    access = { env: { [mint.envName]: key.ref }, vaultKeys: [key.itemId] };
  }
  const built = buildMintManifest(spec, input.customDomain);
  if (!built.ok) return built;
  const { host: credHost, canonicalJson: manifestJson } = built;
  const manifestSha256 = sha256Hex(manifestJson);
  const args = mintRunnerArgs(
    input.runnerPath || DEFAULT_MINT_RUNNER_PATH,
    input.manifestsDir || DEFAULT_MINT_MANIFESTS_DIR,
    { serviceId: id, manifestSha256, credHost },
  );
  const payload = { name: id, command: 'node', args, ...access, enabled: false } as const;
  return { ok: true, registration: { payload, credHost, manifestSha256, manifestJson } };
}

/** Turns a service of the catalogue and what was typed on its card into the body for the engine.
 * A server always begins switched off. */
export async function buildConnectorRegistration(
  spec: ConnectorSpec,
  input: RegistrationInput = {},
): Promise<Registered> {
  switch (spec.authMode) {
    case 'oauth_dcr':
    case 'oauth_static_app':
    case 'api_key_vault':
      return registerRemote(spec, input);
    case 'local_stdio':
      return registerLocal(spec, input);
    case 'mint_stdio':
      return registerMint(spec, input);
  }
}
