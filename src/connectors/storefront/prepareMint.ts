/*
 * Gets a manifest written to disk and builds the registration that refers to it. The planned
 * registration supplies the manifest, either the desktop app or the staging endpoint writes it,
 * and the returned paths go into a second call of buildConnectorRegistration. Invalid responses,
 * build errors and exceptions all end in the one failure message that belongs to the chosen way of
 * writing.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import {
  materializeMintDesktop675,
  materializeStagingMintManifest,
} from '../../engine/endpoints/connections';
import { connectorMessages } from '../catalog/messages';
import { isPosixAbsPath } from '../setup/checks';
import { checkMintMaterialization, mintDesktopReady } from '../setup/mintDesktop';
import {
  buildConnectorRegistration,
  type ConnectorRegistration,
  type RegistrationInput,
} from '../setup/registration';
import { fail, type ValidationResult } from '../setup/validationResult';
import type { StorefrontContext } from './storefrontContext';

/**
 * `manifestsDir` holds the `allowedRoot` of the response. `command` is filled in by the desktop
 * app's way only.
 */
interface WrittenManifest {
  runnerPath: string;
  manifestsDir: string;
  command?: string;
}

/**
 * Lets the desktop app write the manifest, and returns what is needed to run the service. Returns
 * null if any field of the response is invalid.
 */
async function writeManifestInDesktopApp(
  { workspace }: StorefrontContext,
  { id, mint }: ConnectorSpec,
  { manifestJson = '', manifestSha256 = '', credHost = '' }: ConnectorRegistration,
): Promise<WrittenManifest | null> {
  const { api } = workspace.engine;
  const manifestArgs = [manifestJson, manifestSha256, credHost] as const;
  // The hash and the host that were sent are also the expected values, so the response is checked
  // against this very request. For a service without authentication the expected `envName` is
  // null.
  const validation = checkMintMaterialization(
    await materializeMintDesktop675(api, id, ...manifestArgs),
    {
      serviceId: id,
      manifestSha256,
      credHost,
      envName: mint && mint.authType !== 'none' ? mint.envName : null,
    },
  );
  if (!validation.ok) return null;
  const { runnerPath, allowedRoot, command } = validation;
  return { runnerPath, manifestsDir: allowedRoot, command };
}

/**
 * Both paths must pass isPosixAbsPath, otherwise the result is null. No command is returned, so
 * the one from the built registration stays in place.
 */
async function writeManifestOnStaging(
  { workspace }: StorefrontContext,
  { id }: ConnectorSpec,
  { manifestJson = '' }: ConnectorRegistration,
): Promise<WrittenManifest | null> {
  const { api } = workspace.engine;
  const { runnerPath, allowedRoot } = await materializeStagingMintManifest(api, id, manifestJson);
  const isUsable = isPosixAbsPath(runnerPath) && isPosixAbsPath(allowedRoot);
  return isUsable ? { runnerPath, manifestsDir: allowedRoot } : null;
}

/**
 * Writes the manifest of a service to a file, and returns the registration that runs the service
 * with it. After an error the service cannot be started.
 */
export async function prepareMint(
  context: StorefrontContext,
  spec: ConnectorSpec,
  planned: ConnectorRegistration,
  input: RegistrationInput,
): Promise<ValidationResult<{ registration: ConnectorRegistration }>> {
  const isAtDesktop = mintDesktopReady(context.isCloud, context.store.get().mint);
  const { mintDesktopFailed, mintStagingOnly } = connectorMessages;
  const failure = fail(isAtDesktop ? mintDesktopFailed : mintStagingOnly);
  try {
    // The `await` has to stay inside the `try`, so that a rejected request becomes `failure` and
    // does not reach the caller as an exception.
    const written = await (isAtDesktop ? writeManifestInDesktopApp : writeManifestOnStaging)(
      context,
      spec,
      planned,
    );
    if (!written) return failure;
    // `command` is not an input of the build, so it is split off. The two paths replace fields of
    // the same name in `input`.
    const { command, ...paths } = written;
    const built = await buildConnectorRegistration(spec, { ...input, ...paths });
    if (!built.ok) return failure;
    // Set after the build, because the build would otherwise decide the command. A missing or
    // empty command changes nothing.
    if (command) built.registration.payload.command = command;
    return built;
  } catch {
    return failure;
  }
}
