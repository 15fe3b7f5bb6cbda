/*
 * Lets clients ask whether connector manifests can be run here, and writes a manifest they send.
 * Both writing routes end in `writeManifest` and share the same basic fields. Only the first also
 * passes a checksum and a host and asks for the CSRF header.
 */
import { Hono } from 'hono';
import { type Input, readInput } from '../base/http/input';
import { requireCsrfHeader } from '../base/http/requestGuard';
import type { ApiEnv } from '../context';
import { findRunnerPaths, writeManifest } from '../integrations/mint/writeManifest';

/**
 * The manifest may be up to 64 * 1024 = 65,536 long.
 */
const readManifestFields = (input: Input) => ({
  serviceId: input.text('serviceId'),
  manifestJson: input.text('manifestJson', { max: 64 * 1024 }),
});

export const connectorMint = new Hono<ApiEnv>()
  .get('/tolva-connector-mint/capabilities', (c) => {
    // Null means that no runner was found. Both flags are then false, and spreading null adds no
    // path fields.
    const paths = findRunnerPaths(c.var.workspace);
    const isReady = paths !== null;
    return c.json({ ok: true, desktopMintReady: isReady, runnerReady: isReady, ...paths });
  })
  .post('/tolva-connector-mint/materialize', async (c) => {
    requireCsrfHeader(c);
    const input = await readInput(c);
    const answer = await writeManifest(c.var.workspace, {
      ...readManifestFields(input),
      manifestSha256: input.text('manifestSha256'),
      credHost: input.text('credHost'),
    });
    return c.json(answer);
  });

/**
 * Saves the manifest of a service, for clients that found no program to run it (`mint/runner.ts`)
 * when they started.
 */
export const stagingMint = new Hono<ApiEnv>().post('/mint-manifest', async (c) =>
  c.json(await writeManifest(c.var.workspace, readManifestFields(await readInput(c)))),
);
