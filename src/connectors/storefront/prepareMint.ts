import type { ConnectorSpec } from '../../engine/connectors/types';
import {
  materializeMintDesktop675,
  materializeStagingMintManifest,
} from '../../engine/endpoints/connections';
import { connectorMessages } from '../catalog/messages';
import { isPosixAbsPath } from '../setup/checks';
import { checkMintMaterialization, mintDesktopReady } from '../setup/mintDesktop';
import { type Outcome, refuse } from '../setup/outcome';
import {
  buildConnectorRegistration,
  type ConnectorRegistration,
  type RegistrationInput,
} from '../setup/registration';
import type { StorefrontDesk } from './storefrontDesk';

interface Written {
  runnerPath: string;
  manifestsDir: string;
  command?: string;
}

/** The desktop app writes the manifest. Nothing of its answer is used unless all of it fits. */
async function writeAtDesktop(
  { workspace }: StorefrontDesk,
  { id, mint }: ConnectorSpec,
  { manifestJson = '', manifestSha256 = '', credHost = '' }: ConnectorRegistration,
): Promise<Written | null> {
  const { api } = workspace.engine;
  const sent = [manifestJson, manifestSha256, credHost] as const;
  const checked = checkMintMaterialization(await materializeMintDesktop675(api, id, ...sent), {
    serviceId: id,
    manifestSha256,
    credHost,
    envName: mint && mint.authType !== 'none' ? mint.envName : null,
  });
  if (!checked.ok) return null;
  const { runnerPath, allowedRoot, command } = checked;
  return { runnerPath, manifestsDir: allowedRoot, command };
}

async function writeAtStaging(
  { workspace }: StorefrontDesk,
  { id }: ConnectorSpec,
  { manifestJson = '' }: ConnectorRegistration,
): Promise<Written | null> {
  const { api } = workspace.engine;
  const { runnerPath, allowedRoot } = await materializeStagingMintManifest(api, id, manifestJson);
  const isUsable = isPosixAbsPath(runnerPath) && isPosixAbsPath(allowedRoot);
  return isUsable ? { runnerPath, manifestsDir: allowedRoot } : null;
}

/**
 * Has the manifest written that the runner will read, and gives the registration that starts it.
 * A failure leaves nothing behind that could be started.
 */
export async function prepareMint(
  desk: StorefrontDesk,
  spec: ConnectorSpec,
  planned: ConnectorRegistration,
  input: RegistrationInput,
): Promise<Outcome<{ registration: ConnectorRegistration }>> {
  const isAtDesktop = mintDesktopReady(desk.isCloud, desk.store.get().mint);
  const { mintDesktopFailed, mintStagingOnly } = connectorMessages;
  const failure = refuse(isAtDesktop ? mintDesktopFailed : mintStagingOnly);
  try {
    const written = await (isAtDesktop ? writeAtDesktop : writeAtStaging)(desk, spec, planned);
    if (!written) return failure;
    const { command, ...places } = written;
    const built = await buildConnectorRegistration(spec, { ...input, ...places });
    if (!built.ok) return failure;
    if (command) built.registration.payload.command = command;
    return built;
  } catch {
    return failure;
  }
}
