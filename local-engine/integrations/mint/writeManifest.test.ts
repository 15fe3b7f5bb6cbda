/*
 * Follows the connector templates from the app's registration through the engine's endpoints to
 * `prepareRunner`, to show that all three agree on manifest, hash, paths and arguments. `register`
 * builds what the client sends, `engine.call` posts it, and the paths or arguments in the answer
 * lead to `prepareRunner`. The tests share one engine and its folder, so a test that removes the
 * runner must put it back. The last group also shares one saved manifest, which its final test
 * changes and deletes.
 */
import { readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { ConnectorCatalog } from '../../../src/connectors/catalog/catalog';
import {
  checkMintMaterialization,
  normalizeMintCapabilities,
} from '../../../src/connectors/setup/mintDesktop';
import { buildConnectorRegistration } from '../../../src/connectors/setup/registration';
import { normalizeMintDesktop } from '../../../src/engine/records/workspaceConnections';
import { TestEngine } from '../../testEngine';
import { prepareRunner } from './prepareRunner';

let engine: TestEngine;
/**
 * A function, because `engine` has no value until `beforeAll` has run.
 */
const runner = () => join(engine.folder, 'runner.mjs');
/**
 * The header that marks a request as coming from the app. Without it, `materialize` answers 403.
 */
const marker = { 'x-tolva-csrf': '1' };
const base = '/api/tolva-connector-mint';

beforeAll(async () => {
  engine = await TestEngine.start();
  // An empty file is enough: `findRunnerPaths` checks that it exists, and the tests call
  // `prepareRunner` directly.
  writeFileSync(runner(), '');
});
afterAll(() => engine.remove());

/**
 * Filtered while the file loads, because `it.each` needs its rows before any hook runs.
 */
const templates = ConnectorCatalog.filter(({ authMode }) => authMode === 'mint_stdio');
const weather = templates.find(({ id }) => id === 'open-meteo-weather');

/**
 * Creates the manifest and the server setup that the client sends when a user connects a service.
 */
async function register(spec = weather, place = {}) {
  if (!spec) throw new Error('There is no such service.');
  // A template that requires a domain suffix gets a domain with that ending, otherwise
  // `acme.n8n.cloud`. `place` comes last, so it can add the paths that the engine returned.
  const built = await buildConnectorRegistration(spec, {
    vaultRef: '0a1b2c3d-0000-4000-8000-00000000abcd',
    customDomain: `acme${spec.mint?.customDomain?.requiredSuffix ?? '.n8n.cloud'}`,
    ...place,
  });
  if (!built.ok) throw new Error(built.error);
  const { payload, manifestJson, manifestSha256 = '', credHost = '' } = built.registration;
  return { payload, sent: { serviceId: spec.id, manifestJson, manifestSha256, credHost } };
}

describe('a connected template', () => {
  it.each(templates.map((spec) => [spec.id, spec] as const))('%s can be run', async (_, spec) => {
    const { sent } = await register(spec);
    const { status, body } = await engine.call('POST', `${base}/materialize`, sent, marker);
    expect(status).toBe(200);
    // Null stands for a template that needs no key.
    const envName = spec.mint?.envName || null;
    const checked = checkMintMaterialization(normalizeMintDesktop(body), { ...sent, envName });
    expect(checked).toMatchObject({ ok: true, runnerPath: runner() });

    const place = checked.ok && {
      runnerPath: checked.runnerPath,
      manifestsDir: checked.allowedRoot,
    };
    // The first registration could not know the engine's paths. The second one includes them, and
    // so gives the command that would really be started.
    const { payload } = await register(spec, place || {});
    const [program, ...args] = payload.args as string[];
    expect(program).toBe(runner());
    // The spaces around the key show that `prepareRunner` trims it.
    const env = envName ? { [envName]: ' key ', PATH: '/bin' } : {};
    const prepared = await prepareRunner(args, env);
    expect(prepared).toMatchObject({ manifest: { serviceId: spec.id } });
    expect(prepared.credential).toBe(envName ? 'key' : undefined);
  });

  it('is also written by the staging endpoint', async () => {
    const { sent } = await register();
    const { serviceId, manifestJson } = sent;
    const path = '/__tolva-staging/mint-manifest';
    const { body } = await engine.call('POST', path, { serviceId, manifestJson });
    expect(body).toMatchObject({ ok: true, runnerPath: runner() });
    // The file must hold the exact text that was sent, because its hash is taken from that text
    // and even new formatting would change it.
    expect(readFileSync(body.manifestPath as string, 'utf8')).toBe(manifestJson);
  });
});

// The first three manifests are valid, but one announced value differs from what `checkUpload`
// finds in them. The id `../../key` is thus refused before a path is built from it. The last case
// fails in parsing, which comes before the comparison, so it has another message.
it.each([
  [{ manifestSha256: 'a'.repeat(64) }, /not the one that was announced/],
  [{ credHost: 'evil.example.com' }, /not the one that was announced/],
  [{ serviceId: '../../key' }, /not the one that was announced/],
  [{ manifestJson: '{' }, /is not JSON/],
])('refuses a manifest with %o', async (change, message) => {
  const { sent } = await register();
  const answer = await engine.call('POST', `${base}/materialize`, { ...sent, ...change }, marker);
  expect(answer).toMatchObject({ status: 400, body: { code: 'bad_manifest' } });
  expect(answer.body.error).toMatch(message);
});

it('refuses to write a manifest for a request that does not come from the app', async () => {
  const { sent } = await register();
  expect((await engine.call('POST', `${base}/materialize`, sent)).status).toBe(403);
});

it('reports whether the runner is installed', async () => {
  const ask = async () =>
    normalizeMintCapabilities((await engine.call('GET', `${base}/capabilities`)).body);
  expect(await ask()).toMatchObject({ desktopMintReady: true, runnerPath: runner() });
  // The engine looks for the file at each request, so the change shows without a restart.
  rmSync(runner());
  expect(await ask()).toMatchObject({ desktopMintReady: false, runnerPath: null });
  const { sent } = await register();
  const answer = await engine.call('POST', `${base}/materialize`, sent, marker);
  expect(answer).toMatchObject({ status: 503, body: { code: 'mint_not_ready' } });
  // The group below saves a manifest first, which would fail with 503 without the runner.
  writeFileSync(runner(), '');
});

describe('starting the runner', () => {
  let args: string[];
  let path: string;
  let text: string;
  beforeAll(async () => {
    const { sent } = await register(templates.find(({ id }) => id === 'gitlab-readonly'));
    const { body } = await engine.call('POST', `${base}/materialize`, sent, marker);
    // Leaves out the runner's path, just as `runner.ts` passes on what follows the program in
    // `process.argv`.
    args = (body.args as string[]).slice(1);
    path = body.manifestPath as string;
    text = readFileSync(path, 'utf8');
  });
  const env = { TOLVA_CM_GITLAB_PRIVATE_TOKEN: 'key' };
  // Replaces the value of one argument and keeps the others. The equals sign matters: `manifest`
  // must not also match `--manifest-sha256=`.
  const withArg = (name: string, value: string) =>
    args.map((arg) => (arg.startsWith(`--${name}=`) ? `--${name}=${value}` : arg));

  it('fails without a valid key', async () => {
    await expect(prepareRunner(args, {})).rejects.toThrow(/TOLVA_CM_GITLAB_PRIVATE_TOKEN is empty/);
    // This is a reference to a key in the vault, not the key itself.
    const unopened = { TOLVA_CM_GITLAB_PRIVATE_TOKEN: 'vault:linked-1' };
    await expect(prepareRunner(args, unopened)).rejects.toThrow(/The key is missing/);
    // The last letter is Cyrillic and only looks like a Latin one. An HTTP header cannot carry it.
    const mistyped = { TOLVA_CM_GITLAB_PRIVATE_TOKEN: 'glpat-а' };
    await expect(prepareRunner(args, mistyped)).rejects.toThrow(/Copy it again/);
  });

  it('fails for another host than that of the key', async () => {
    const other = withArg('cred-host', 'evil.example.com');
    await expect(prepareRunner(other, env)).rejects.toThrow(/belongs to another host/);
  });

  it('fails with a manifest that is outside its folder, changed or missing', async () => {
    // The content is the same as in the saved manifest, so the place alone is the reason for the
    // refusal.
    const outside = join(engine.folder, 'outside.json');
    writeFileSync(outside, text);
    await expect(prepareRunner(withArg('manifest', outside), env)).rejects.toThrow(/outside/);
    // The link lies in the right folder but leads out of it, so comparing the written path would
    // not be enough.
    const link = join(path, '..', 'link.json');
    symlinkSync(outside, link);
    await expect(prepareRunner(withArg('manifest', link), env)).rejects.toThrow(/outside/);
    // The text is still valid JSON, but it no longer fits the hash in the arguments. From here on
    // the shared file is spoiled, so tests that need it must come earlier.
    writeFileSync(path, text.replace('/api/v4/projects', '/api/v4/users'));
    await expect(prepareRunner(args, env)).rejects.toThrow(/has changed/);
    rmSync(path);
    await expect(prepareRunner(args, env)).rejects.toThrow(/is gone/);
  });
});
