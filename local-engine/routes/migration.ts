/*
 * Serves the import of agents and teams: a preview, the import itself, a later sync, team links,
 * team files and a simulated cloud for tests. The preview parses the upload and answers with what
 * `previewImport` makes of it, while import and sync both receive a document and pass it to
 * `runImport`. The cloud routes call `requireSimulatedCloud` before anything else.
 */
import { type Context, Hono } from 'hono';
import { calculateInSteps } from '../base/database/runInSteps';
import { notFound } from '../base/http/apiError';
import { Input, readBody, readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { findKnownBots } from '../importing/findKnownBots';
import { disableCards, disableKnownCards } from '../importing/importedCards';
import { importTeam } from '../importing/importTeam';
import { importTeamLinks } from '../importing/importTeamLinks';
import { previewMove } from '../importing/kova/previewMove';
import { previewImport } from '../importing/previewImport';
import { parseImport, receiveImport, receiveParts } from '../importing/receiveImport';
import { listImportedAgents, runImport } from '../importing/runImport';
import { cloudAccount, receiveMigration } from '../integrations/simulated/cloudAccount';
import { requireComputerOwner } from '../people/access';

/**
 * The limits are in bytes: 512 MB is 536,870,912 and 32 MB is 33,554,432.
 */
const MB = 1024 * 1024;
const MAX_TRANSFER_SIZE = 512 * MB;
const MAX_TEAM_SIZE = 32 * MB;

/**
 * Tolerates any input: a value that is not an array gives an empty set, and items that are not
 * strings are dropped. `['a', 5, 'b', 'a']` gives a set of "a" and "b".
 */
const toStringSet = (value: unknown): Set<string> =>
  new Set(Array.isArray(value) ? value.filter((one) => typeof one === 'string') : []);

/** Only tests have a cloud account that receives agents. */
function requireSimulatedCloud(c: Context<ApiEnv>): void {
  if (!c.var.workspace.settings.isTest) throw notFound('cloud');
}

export const migration = new Hono<ApiEnv>()
  .post('/tolva-migration/preview', async (c) => {
    // The header is searched for substrings, so preferences can be combined. `return=minimal,
    // omit=skills` puts both `archive_threads` and `skills` in the list for `receiveParts`.
    const prefer = c.req.header('prefer') ?? '';
    const isShort = prefer.includes('return=minimal');
    const parts = await receiveParts(c, [
      ...(isShort ? ['archive_threads' as const] : []),
      ...(prefer.includes('omit=skills') ? ['skills' as const] : []),
    ]);
    // For this source the fields describe the move and no upload is parsed. Ownership of the
    // computer is required before `previewMove` runs.
    if (parts.fields.source === 'openkova_local') {
      requireComputerOwner(c.var.workspace);
      const move = await previewMove(c.var.workspace, new Input(parts.fields), isShort);
      return previewImport(move);
    }
    const parsed = await parseImport(parts);
    const w = c.var.workspace;
    // The bots must be found first, because `disableKnownCards` uses them to produce the document
    // that replaces the parsed one.
    const bots = await calculateInSteps(findKnownBots(w, parsed));
    const document = await calculateInSteps(disableKnownCards(w, parsed.document, bots));
    return previewImport({ ...parsed, document });
  })
  .post('/tolva-migration/import', async (c) => {
    const received = await receiveImport(c);
    // The return value is not used, so this call matters only for its change to
    // `received.document`. It has to run before `runImport` reads the document.
    disableCards(received.document, toStringSet(received.fields.disabled_card_ids));
    return c.json(await runImport(c.var.workspace, received, c.req.header('idempotency-key')));
  })
  .post('/tolva-migration/sync', async (c) => {
    const received = await receiveImport(c);
    const { bot_id, record_id } = received.fields;
    const createdBefore = { botId: String(bot_id ?? ''), recordId: String(record_id ?? '') };
    // Unlike the import route, sync does not read the `idempotency-key` header. It identifies the
    // earlier import through `createdBefore` and returns only the archive.
    const { archive } = await runImport(c.var.workspace, received, '', {
      isSync: true,
      createdBefore,
    });
    return c.json(archive);
  })
  .get('/tolva-migration/imports', (c) => c.json({ imports: listImportedAgents(c.var.workspace) }))
  .post('/tolva-migration/team-graph', async (c) => {
    const { fields } = await readInput(c);
    return c.json({ ok: true, saved: importTeamLinks(c.var.workspace, fields) });
  })
  .post('/teams/import', async (c) => {
    const content = await readBody(c, MAX_TEAM_SIZE);
    return c.json(await importTeam(c.var.workspace, content), 201);
  })
  .get('/tolva-migration/cloud-target', (c) => {
    requireSimulatedCloud(c);
    return c.json(cloudAccount);
  })
  .post('/tolva-migration/cloud-transfer', async (c) => {
    // Checked before the body is read, so a refused request does not load up to 512 MB.
    requireSimulatedCloud(c);
    const { fields } = await readInput(c, MAX_TRANSFER_SIZE);
    const key = c.req.header('idempotency-key') ?? '';
    return c.json(receiveMigration(c.var.workspace, key, fields));
  });
