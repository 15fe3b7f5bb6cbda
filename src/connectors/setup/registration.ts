/*
 * Turns a catalogue entry and the input on its card into the request body that registers the
 * service as an MCP server. buildConnectorRegistration chooses a builder by `authMode`: one for
 * services reached by URL, one for the local wrapper script, and one for a runner that is started
 * with a manifest and its hash. The builders check their input step by step and return the first
 * failure as a message, so a caller gets a registration only after every check has passed.
 */
import { mintRunnerArgs } from '../../engine/connectors/mintRunner';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { sha256Hex } from '../../engine/sha256Hex';
import { validateCraftProjectPath, validateWrapperPath } from './craftPaths';
import { buildMintManifest } from './mintManifest';
import { buildOAuthAppConfig, formatScopesError, type OAuthAppInput } from './oauthApp';
import { isReadOnlyScopeSet } from './scopes';
import { fail, type ValidationResult } from './validationResult';
import { bindApiKeyHeader, parseVaultRef } from './vaultRefs';

/**
 * buildLocalRegistration looks for these before it compares the whole argument list. The
 * comparison would reject them too, but with a less precise message.
 */
export const FORBIDDEN_WRAPPER_FLAGS = ['--deep', '--allow-run', '--inbox'];
export const DEFAULT_MINT_RUNNER_PATH = '/opt/tolva/connectors/tolva-openapi-mcp-runner.mjs';
export const DEFAULT_MINT_MANIFESTS_DIR = '/opt/tolva/connectors/mint-manifests';

/**
 * The catalogue entry must contain exactly these placeholders. They serve only for the comparison;
 * the final arguments are built from the validated paths.
 */
const wrapperArgs = ['<wrapperPath>', '--project', '<boundAbsProjectPath>'];

/**
 * The request body for an MCP server. With a `name` the engine creates the server, without one it
 * updates an existing server.
 */
export interface ConnectorPayload {
  name: string;
  /**
   * The literal type makes a payload that switches the server on a compile error.
   */
  enabled: false;
  [field: string]: unknown;
}

export interface ConnectorRegistration {
  resolvedUrl?: string;
  payload: ConnectorPayload;
  /** The only host that receives the service's key. */
  credHost?: string;
  manifestSha256?: string;
  /**
   * The exact text that `manifestSha256` was computed from. Even a change in whitespace would
   * break the match with the hash in the runner's arguments.
   */
  manifestJson?: string;
}

/** The input on the card and the known state of its server. */
export interface RegistrationInput extends OAuthAppInput {
  regionId?: string;
  vaultRef?: string;
  customDomain?: string;
  projectPath?: string;
  craftWrapperPath?: string;
  runnerPath?: string;
  manifestsDir?: string;
}

type RegistrationResult = ValidationResult<{ registration: ConnectorRegistration }>;

export function connectorUrlForRegion(
  { url, regions = [], defaultRegion = 'us' }: ConnectorSpec,
  regionId: string = defaultRegion,
): string | null {
  // An id that matches no region falls back to the first region, and an entry without regions uses
  // its own `url`. The result is null only if neither gives an address.
  const region = regions.find(({ id }) => id === regionId) ?? regions[0];
  return region?.url ?? url ?? null;
}

/**
 * Builds the registration of a service that is reached by URL. The order of the fields in its
 * payload must not change.
 */
const createRemoteResult = (
  id: string,
  resolvedUrl: string,
  access: Record<string, unknown>,
): RegistrationResult => ({
  ok: true,
  registration: {
    resolvedUrl,
    payload: { name: id, type: 'http', url: resolvedUrl, ...access, enabled: false },
  },
});

function buildRemoteRegistration(
  spec: ConnectorSpec,
  input: RegistrationInput,
): RegistrationResult {
  const { id, authMode, dcrScopes } = spec;
  const url = connectorUrlForRegion(spec, input.regionId);
  if (!url) return fail(`Не задан URL для коннектора ${id}.`);
  if (authMode === 'oauth_static_app') {
    const app = buildOAuthAppConfig(spec, input);
    if (!app.ok) return app;
    const { oauth, vaultKeys } = app;
    // Spreading undefined adds nothing, so the payload has no `vaultKeys` field at all if the app
    // config names no keys.
    return createRemoteResult(id, url, { oauth, ...(vaultKeys && { vaultKeys }) });
  }
  if (authMode === 'api_key_vault') {
    const key = bindApiKeyHeader(spec, input.vaultRef ?? '', input);
    if (!key.ok) return key;
    return createRemoteResult(id, url, { headers: key.headers, vaultKeys: [key.itemId] });
  }
  // Only `oauth_dcr` gets this far. An entry without a scope list is registered without an `oauth`
  // field, but an empty list is truthy and is rejected by the next check.
  if (!dcrScopes) return createRemoteResult(id, url, {});
  if (!isReadOnlyScopeSet(dcrScopes)) return fail(formatScopesError(id));
  return createRemoteResult(id, url, { oauth: { scopes: [...dcrScopes] } });
}

/**
 * Builds the registration of a program on the user's computer. Only Craft Anything is allowed,
 * and Tolva's wrapper script has to start it.
 */
function buildLocalRegistration(
  { id, local }: ConnectorSpec,
  input: RegistrationInput,
): RegistrationResult {
  if (!local) return fail(`Не задана команда для ${id}.`);
  const { command, args, wrapper } = local;
  if (args.some((arg) => FORBIDDEN_WRAPPER_FLAGS.includes(arg))) {
    return fail(`Команда ${id} содержит запрещённый флаг (--deep / --allow-run / --inbox).`);
  }
  // Comparing the JSON text requires the same arguments in the same order, so an extra, missing or
  // swapped argument fails as well.
  const isWrapped =
    wrapper === 'craft_anything_v1' &&
    command === 'node' &&
    JSON.stringify(args) === JSON.stringify(wrapperArgs);
  if (!isWrapped) return fail(`Команда ${id} должна запускаться только через обёртку Tolva.`);
  const program = validateWrapperPath(input.craftWrapperPath);
  if (!program.ok) return program;
  const project = validateCraftProjectPath(input.projectPath);
  if (!project.ok) return project;
  const finalArgs = [program.path, '--project', project.path];
  return {
    ok: true,
    registration: { payload: { name: id, command, args: finalArgs, enabled: false } },
  };
}

async function buildMintRegistration(
  spec: ConnectorSpec,
  input: RegistrationInput,
): Promise<RegistrationResult> {
  const { id, mint } = spec;
  if (!mint) return fail(`Отсутствует шаблон Connector Mint для ${id}.`);
  let access = {};
  // A service without authentication must skip parseVaultRef, which fails if no key is picked.
  // `access` then stays empty and adds no fields to the payload.
  if (mint.authType !== 'none') {
    const key = parseVaultRef(input.vaultRef ?? '', input);
    if (!key.ok) return key;
    access = { env: { [mint.envName]: key.ref }, vaultKeys: [key.itemId] };
  }
  const built = buildMintManifest(spec, input.customDomain);
  if (!built.ok) return built;
  const { host: credHost, canonicalJson: manifestJson } = built;
  const manifestSha256 = sha256Hex(manifestJson);
  // An empty path counts as not set and gives the default, which `??` would not do.
  const args = mintRunnerArgs(
    input.runnerPath || DEFAULT_MINT_RUNNER_PATH,
    input.manifestsDir || DEFAULT_MINT_MANIFESTS_DIR,
    { serviceId: id, manifestSha256, credHost },
  );
  const payload = { name: id, command: 'node', args, ...access, enabled: false } as const;
  return { ok: true, registration: { payload, credHost, manifestSha256, manifestJson } };
}

/**
 * Builds the request body for a catalogue entry and the input on its card. New servers are always
 * off.
 */
export async function buildConnectorRegistration(
  spec: ConnectorSpec,
  input: RegistrationInput = {},
): Promise<RegistrationResult> {
  switch (spec.authMode) {
    case 'oauth_dcr':
    case 'oauth_static_app':
    case 'api_key_vault':
      return buildRemoteRegistration(spec, input);
    case 'local_stdio':
      return buildLocalRegistration(spec, input);
    case 'mint_stdio':
      return buildMintRegistration(spec, input);
  }
}
