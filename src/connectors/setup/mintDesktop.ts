import { isPosixAbsPath, isWindowsAbsPath } from '../../engine/connectors/absolutePaths';
import {
  type MintExpectation,
  mintManifestPath,
  mintRunnerArgs,
} from '../../engine/connectors/mintRunner';
import type { MintDesktopResult } from '../../engine/records/workspaceTypes';
import { type Outcome, refuse } from './outcome';

export interface MintDesktopCapabilities {
  desktopMintReady: boolean;
  runnerReady: boolean;
  runnerPath: string | null;
  allowedRoot: string | null;
}

export const MINT_NOT_READY: MintDesktopCapabilities = Object.freeze({
  desktopMintReady: false,
  runnerReady: false,
  runnerPath: null,
  allowedRoot: null,
});

const absPathOrNull = (value: unknown): string | null =>
  typeof value === 'string' && (isPosixAbsPath(value) || isWindowsAbsPath(value)) ? value : null;

export function normalizeMintCapabilities(answer: unknown): MintDesktopCapabilities {
  if (typeof answer !== 'object' || answer === null || Array.isArray(answer)) return MINT_NOT_READY;
  const { ok, desktopMintReady, runnerReady, runnerPath, allowedRoot } = answer as Record<
    string,
    unknown
  >;
  if (ok !== true || desktopMintReady !== true || runnerReady !== true) return MINT_NOT_READY;
  return {
    desktopMintReady,
    runnerReady,
    runnerPath: absPathOrNull(runnerPath),
    allowedRoot: absPathOrNull(allowedRoot),
  };
}

export const mintDesktopReady = (
  isCloudSurface: boolean,
  { desktopMintReady, runnerReady }: MintDesktopCapabilities,
): boolean => !isCloudSurface && desktopMintReady && runnerReady;

/** The plain name, or the full path of a Node program. */
export function isNodeCommand(text: string): boolean {
  if (text === 'node') return true;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
  if (text.length > 1024 || /[\0-\x1f\x7f]/.test(text)) return false;
  if (text.split(/[\\/]/).some((name) => name === '.' || name === '..')) return false;
  return (
    /^\/(?:[A-Za-z0-9._@+-]+\/)*node$/.test(text) ||
    /^[A-Za-z]:\\(?:[^\\/]+\\)*node\.exe$/.test(text)
  );
}

/** The first field of the answer that is not what was sent or asked for. */
function findWrongField(
  answer: MintDesktopResult | null | undefined,
  expected: MintExpectation,
): string | null {
  if (answer?.ok !== true) return 'ok';
  const { runnerPath, allowedRoot, manifestSha256, credHost, args, env } = answer;
  const isOneKind = [isPosixAbsPath, isWindowsAbsPath].some(
    (isPath) => isPath(runnerPath) && isPath(allowedRoot),
  );
  if (!isOneKind) return 'paths';
  if (!/^[0-9a-f]{64}$/.test(manifestSha256) || manifestSha256 !== expected.manifestSha256) {
    return 'sha256';
  }
  if (!/^[a-z0-9.-]{1,253}$/.test(credHost) || credHost !== expected.credHost) return 'host';
  if (answer.manifestPath !== mintManifestPath(allowedRoot, expected.serviceId)) return 'manifest';
  if (!isNodeCommand(answer.command)) return 'command';
  const wanted = mintRunnerArgs(runnerPath, allowedRoot, expected);
  if (args.length !== wanted.length || args.some((arg, i) => arg !== wanted[i])) return 'args';
  if (env && Object.keys(env).some((name) => name !== expected.envName)) return 'env';
  return null;
}

/** Nothing of the answer is used unless every field fits. */
export function checkMintMaterialization(
  answer: MintDesktopResult | null | undefined,
  expected: MintExpectation,
): Outcome<{ command: string; runnerPath: string; allowedRoot: string }> {
  const field = findWrongField(answer, expected);
  if (field || !answer) {
    return refuse(`Tolva Desktop вернул неподходящие параметры Connector Mint (${field}).`);
  }
  const { command, runnerPath, allowedRoot } = answer;
  return { ok: true, command, runnerPath, allowedRoot };
}
