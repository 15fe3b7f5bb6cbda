/*
 * Decides whether the desktop app can run Connector Mint and whether the command it prepared may
 * be used. Readiness responses of unknown shape are reduced to a fixed set of capabilities, with
 * one frozen constant for the not ready case. A prepared launch is compared field by field with
 * the expected service, and only the command and the two paths are passed on.
 */
import { isPosixAbsPath, isWindowsAbsPath } from '../../engine/connectors/absolutePaths';
import {
  type MintExpectation,
  mintManifestPath,
  mintRunnerArgs,
} from '../../engine/connectors/mintRunner';
import type { MintDesktopResult } from '../../engine/records/workspaceTypes';
import { fail, type ValidationResult } from './validationResult';

export interface MintDesktopCapabilities {
  desktopMintReady: boolean;
  runnerReady: boolean;
  runnerPath: string | null;
  allowedRoot: string | null;
}

/**
 * Frozen because the same object is returned for each response that is not ready, so a change by
 * one caller would reach the others.
 */
export const MINT_NOT_READY: MintDesktopCapabilities = Object.freeze({
  desktopMintReady: false,
  runnerReady: false,
  runnerPath: null,
  allowedRoot: null,
});

const absPathOrNull = (value: unknown): string | null =>
  typeof value === 'string' && (isPosixAbsPath(value) || isWindowsAbsPath(value)) ? value : null;

export function normalizeMintCapabilities(response: unknown): MintDesktopCapabilities {
  if (typeof response !== 'object' || response === null || Array.isArray(response))
    return MINT_NOT_READY;
  const { ok, desktopMintReady, runnerReady, runnerPath, allowedRoot } = response as Record<
    string,
    unknown
  >;
  // Strict comparison with true means that truthy values such as 1 do not count as ready.
  if (ok !== true || desktopMintReady !== true || runnerReady !== true) return MINT_NOT_READY;
  return {
    desktopMintReady,
    runnerReady,
    runnerPath: absPathOrNull(runnerPath),
    allowedRoot: absPathOrNull(allowedRoot),
  };
}

/**
 * A cloud surface is never ready, whatever the desktop app reports.
 */
export const mintDesktopReady = (
  isCloudSurface: boolean,
  { desktopMintReady, runnerReady }: MintDesktopCapabilities,
): boolean => !isCloudSurface && desktopMintReady && runnerReady;

/** Accepts the name `node` or the full path of a Node executable. */
export function isNodeCommand(text: string): boolean {
  if (text === 'node') return true;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects control characters
  if (text.length > 1024 || /[\0-\x1f\x7f]/.test(text)) return false;
  // The patterns below allow dots in folder names, so "/usr/../bin/node" would match without this
  // check.
  if (text.split(/[\\/]/).some((name) => name === '.' || name === '..')) return false;
  return (
    /^\/(?:[A-Za-z0-9._@+-]+\/)*node$/.test(text) ||
    /^[A-Za-z]:\\(?:[^\\/]+\\)*node\.exe$/.test(text)
  );
}

/**
 * Compares the desktop app's response with what was requested. Returns the name of the first
 * field that is wrong, or null.
 */
function findInvalidField(
  result: MintDesktopResult | null | undefined,
  expected: MintExpectation,
): string | null {
  // Later checks read the fields directly, so a missing or failed response has to stop here.
  if (result?.ok !== true) return 'ok';
  const { runnerPath, allowedRoot, manifestSha256, credHost, args, env } = result;
  // Both paths must pass the same test. A POSIX runner with a Windows root fails, although each
  // path is absolute.
  const isOneKind = [isPosixAbsPath, isWindowsAbsPath].some(
    (isPath) => isPath(runnerPath) && isPath(allowedRoot),
  );
  if (!isOneKind) return 'paths';
  if (!/^[0-9a-f]{64}$/.test(manifestSha256) || manifestSha256 !== expected.manifestSha256) {
    return 'sha256';
  }
  if (!/^[a-z0-9.-]{1,253}$/.test(credHost) || credHost !== expected.credHost) return 'host';
  if (result.manifestPath !== mintManifestPath(allowedRoot, expected.serviceId)) return 'manifest';
  if (!isNodeCommand(result.command)) return 'command';
  // The arguments are rebuilt from the response's own two paths, which were checked above, and
  // from the expected service. Length and position must both agree, so an extra or reordered
  // argument is rejected.
  const expectedArgs = mintRunnerArgs(runnerPath, allowedRoot, expected);
  if (args.length !== expectedArgs.length || args.some((arg, i) => arg !== expectedArgs[i]))
    return 'args';
  // Only names are compared, not values. A null environment passes, and so does one without the
  // expected variable. If the expected name is null, a single variable is enough to fail.
  if (env && Object.keys(env).some((name) => name !== expected.envName)) return 'env';
  return null;
}

/**
 * Checks what the desktop app has prepared for running a service. A single wrong field rejects
 * the whole response, because it contains the command to run.
 */
export function checkMintMaterialization(
  result: MintDesktopResult | null | undefined,
  expected: MintExpectation,
): ValidationResult<{ command: string; runnerPath: string; allowedRoot: string }> {
  const field = findInvalidField(result, expected);
  // A missing result already gives the field "ok"; the second test lets the compiler treat the
  // result as present below.
  if (field || !result) {
    return fail(`Tolva Desktop вернул неподходящие параметры Connector Mint (${field}).`);
  }
  const { command, runnerPath, allowedRoot } = result;
  return { ok: true, command, runnerPath, allowedRoot };
}
