import { isWindowsAbsPath } from './absolutePaths';

export const mintManifestPath = (folder: string, serviceId: string): string =>
  `${folder}${isWindowsAbsPath(folder) ? '\\' : '/'}${serviceId}.manifest.json`;

export interface MintExpectation {
  serviceId: string;
  manifestSha256: string;
  credHost: string;
  /** The environment variable that contains the API key. Null if the service needs no key. */
  envName: string | null;
}

export const mintRunnerArgs = (
  runnerPath: string,
  allowedRoot: string,
  { serviceId, manifestSha256, credHost }: Omit<MintExpectation, 'envName'>,
): string[] => [
  runnerPath,
  `--allowed-root=${allowedRoot}`,
  `--manifest=${mintManifestPath(allowedRoot, serviceId)}`,
  `--manifest-sha256=${manifestSha256}`,
  `--cred-host=${credHost}`,
];
