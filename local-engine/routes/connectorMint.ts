import { Hono } from 'hono';
import { needMarker } from '../base/http/guard';
import { type Input, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { findMintPlace, writeManifest } from '../reach/mint/manifests';

const readManifestFields = (input: Input) => ({
  serviceId: input.text('serviceId'),
  manifestJson: input.text('manifestJson', { max: 64 * 1024 }),
});

export const connectorMint = new Hono<ApiEnv>()
  .get('/tolva-connector-mint/capabilities', (c) => {
    const place = findMintPlace(c.var.workspace);
    const isReady = place !== null;
    return c.json({ ok: true, desktopMintReady: isReady, runnerReady: isReady, ...place });
  })
  .post('/tolva-connector-mint/materialize', async (c) => {
    needMarker(c);
    const input = await readInput(c);
    const answer = await writeManifest(c.var.workspace, {
      ...readManifestFields(input),
      manifestSha256: input.text('manifestSha256'),
      credHost: input.text('credHost'),
    });
    return c.json(answer);
  });

/** Clients that found no runner when they began still write their manifest by this path. */
export const stagingMint = new Hono<ApiEnv>().post('/mint-manifest', async (c) =>
  c.json(await writeManifest(c.var.workspace, readManifestFields(await readInput(c)))),
);
