import { type Context, Hono } from 'hono';
import { Input, readInput } from '../base/http/input';
import { notFound } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { bringTeam } from '../importing/bringTeam';
import { addNewer, bringOver, listImported } from '../importing/imports';
import { installTeam } from '../importing/installTeam';
import { previewMove } from '../importing/predecessor/previewMove';
import { readReceived, receiveImport, receiveParts, withChats } from '../importing/receiveImport';
import { needComputer } from '../people/access';
import { cloudAccount, receiveParcel } from '../reach/played/cloudAccount';

const MB = 1024 * 1024;
const LARGEST_PARCEL = 512 * MB;
const LARGEST_TEAM = 32 * MB;

const textsIn = (value: unknown): Set<string> =>
  new Set(Array.isArray(value) ? value.filter((one) => typeof one === 'string') : []);

/** No cloud takes agents from here yet. */
function needCloud(c: Context<ApiEnv>): void {
  if (!c.var.workspace.settings.isTest) throw notFound('cloud');
}

export const migration = new Hono<ApiEnv>()
  .post('/tolva-migration/preview', async (c) => {
    const isShort = c.req.header('prefer')?.includes('return=minimal') === true;
    const parts = await receiveParts(c, !isShort);
    if (parts.fields.source === 'openkova_local') {
      needComputer(c.var.workspace);
      return c.json(await previewMove(c.var.workspace, new Input(parts.fields), isShort));
    }
    const received = readReceived(parts);
    if (!isShort) return c.json(withChats(received));
    const agents = received.document.agents.map((agent) => ({ ...agent, archive_threads: [] }));
    return c.json({ ...received.document, agents });
  })
  .post('/tolva-migration/import', async (c) => {
    const received = await receiveImport(c);
    const disabled = textsIn(received.fields.disabled_card_ids);
    return c.json(await bringOver(c.var.workspace, received, disabled));
  })
  .post('/tolva-migration/sync', async (c) => {
    const received = await receiveImport(c);
    const { bot_id, record_id } = received.fields;
    const record = { botId: String(bot_id ?? ''), recordId: String(record_id ?? '') };
    return c.json(await addNewer(c.var.workspace, received, record));
  })
  .get('/tolva-migration/imports', (c) => c.json({ imports: listImported(c.var.workspace) }))
  .post('/tolva-migration/team-graph', async (c) => {
    const { fields } = await readInput(c);
    return c.json({ ok: true, saved: bringTeam(c.var.workspace, fields) });
  })
  .post('/teams/import', async (c) => {
    const { fields } = await readInput(c, LARGEST_TEAM);
    return c.json(installTeam(c.var.workspace, fields), 201);
  })
  .get('/tolva-migration/cloud-target', (c) => {
    needCloud(c);
    return c.json(cloudAccount);
  })
  .post('/tolva-migration/cloud-transfer', async (c) => {
    needCloud(c);
    const { fields } = await readInput(c, LARGEST_PARCEL);
    const key = c.req.header('idempotency-key') ?? '';
    return c.json(receiveParcel(c.var.workspace, key, fields));
  });
