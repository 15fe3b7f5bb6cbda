/*
 * Tests the checks on what the desktop app reports about Connector Mint. One matching response
 * serves as the base, and each rejection case changes a single field of it, so the error must name
 * exactly that field. The remaining tests cover Node command names and the normalizing of the
 * readiness response.
 */
import { expect, it } from 'vitest';
import { mintRunnerArgs } from '../../engine/connectors/mintRunner';
import {
  checkMintMaterialization,
  isNodeCommand,
  MINT_NOT_READY,
  mintDesktopReady,
  normalizeMintCapabilities,
} from './mintDesktop';

const expected = {
  serviceId: 'weather',
  manifestSha256: 'a'.repeat(64),
  credHost: 'api.example.com',
  envName: 'TOLVA_CM_KEY' as string | null,
};
/**
 * Both paths are POSIX paths, because a response that mixes path kinds is rejected.
 */
const [runnerPath, allowedRoot] = ['/opt/run.mjs', '/opt/mint'];
const answer = {
  ok: true,
  manifestPath: '/opt/mint/weather.manifest.json',
  manifestSha256: expected.manifestSha256,
  credHost: expected.credHost,
  allowedRoot,
  runnerPath,
  command: 'node',
  args: mintRunnerArgs(runnerPath, allowedRoot, expected),
  env: { TOLVA_CM_KEY: '' } as Record<string, string> | null,
};

it('accepts a response only if every field matches the request', () => {
  const good = { ok: true, command: 'node', runnerPath, allowedRoot };
  expect(checkMintMaterialization(answer, expected)).toEqual(good);
  // With no expected variable name, the environment has to be empty to pass.
  expect(checkMintMaterialization({ ...answer, env: {} }, { ...expected, envName: null })).toEqual(
    good,
  );
});

// The first value is the field name expected in the message. The changed hash and host are well
// formed, so these cases exercise the comparison with the request and not the format check.
// Reversed arguments show that order matters too.
it.each([
  ['ok', { ok: false }],
  ['paths', { runnerPath: 'C:\\run.mjs' }],
  ['paths', { allowedRoot: 'mint' }],
  ['sha256', { manifestSha256: 'b'.repeat(64) }],
  ['host', { credHost: 'evil.example.com' }],
  ['manifest', { manifestPath: '/opt/mint/other.manifest.json' }],
  ['command', { command: '/bin/sh' }],
  ['args', { args: [...answer.args, '--more'] }],
  ['args', { args: answer.args.toReversed() }],
  ['env', { env: { TOLVA_CM_KEY: '', NODE_OPTIONS: '-r evil' } }],
])('reports the wrong field "%s" of a response with %o', (field, change) => {
  expect(checkMintMaterialization({ ...answer, ...change }, expected)).toEqual({
    ok: false,
    error: `Tolva Desktop вернул неподходящие параметры Connector Mint (${field}).`,
  });
});

// The bare name works only as "node"; "node.exe" needs a full Windows path.
it.each([
  ['node', true],
  ['/usr/lib/node@20/bin/node', true],
  ['C:\\Program Files\\nodejs\\node.exe', true],
  ['/usr/../bin/node', false],
  ['/usr/bin/node --eval', false],
  ['/usr/bin/nodes', false],
  ['node.exe', false],
  ['C:\\a\\..\\node.exe', false],
  ['/usr/\nbin/node', false],
])('decides whether %j is a Node command: %s', (command, isNode) => {
  expect(isNodeCommand(command)).toBe(isNode);
});

it('is ready only if the response confirms both the desktop app and the runner', () => {
  const ready = { ok: true, desktopMintReady: true, runnerReady: true };
  // The relative runner path becomes null, yet the response still counts as ready.
  const found = normalizeMintCapabilities({ ...ready, runnerPath: 'run.mjs', allowedRoot });
  expect(found).toEqual({
    desktopMintReady: true,
    runnerReady: true,
    runnerPath: null,
    allowedRoot,
  });
  expect([mintDesktopReady(false, found), mintDesktopReady(true, found)]).toEqual([true, false]);
  const others = [null, [ready], { ...ready, ok: 1 }, { ...ready, runnerReady: false }];
  // toBe compares identity, so each unusable response must yield the shared constant itself and
  // not an equal copy.
  for (const other of others) expect(normalizeMintCapabilities(other)).toBe(MINT_NOT_READY);
});
