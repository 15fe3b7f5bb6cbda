/*
 * Exposes the memory notes of a bot and the journal of their changes over HTTP. The handlers read
 * the parameters, leave the work to the memory functions and answer with JSON. Reading or saving a
 * note returns a hash of its text, which the client can send as `expectedHash` with its next save
 * to show which version it changed.
 */
import { Hono } from 'hono';
import { notFound } from '../base/http/apiError';
import { queryNumber, readInput } from '../base/http/input';
import { hashOf } from '../base/ids';
import type { ApiEnv } from '../context';
import { findNote, readMemory, saveNote } from '../workspaces/memory/memory';
import { readJournal, revertNote } from '../workspaces/memory/memoryJournal';

/** `saveNote` checks the length itself. */
const anyText = { max: Number.POSITIVE_INFINITY, mayBeBlank: true };

export const memory = new Hono<ApiEnv>()
  .get('/bots/:botId/memory', (c) => c.json(readMemory(c.var.workspace, c.req.param('botId'))))
  .get('/bots/:botId/memory/file', (c) => {
    const path = c.req.query('path') ?? '';
    const note = findNote(c.var.workspace, c.req.param('botId'), path);
    if (!note) throw notFound('note');
    // `exists` can be a constant here, because a note that was not found has already ended the
    // request.
    return c.json({ path, text: note.text, hash: hashOf(note.text), exists: true });
  })
  .put('/bots/:botId/memory/file', async (c) => {
    const input = await readInput(c);
    const path = input.text('path');
    const text = input.text('text', anyText);
    const expectedHash = input.optionalText('expectedHash');
    saveNote(c.var.workspace, c.req.param('botId'), { path, text, expectedHash });
    // The hash is made from the submitted text. If `saveNote` stored a different text, the
    // client's next `expectedHash` would not match.
    return c.json({ path, text, hash: hashOf(text) });
  })
  .get('/bots/:botId/memory/journal', async (c) => {
    const entries = await readJournal(
      c.var.workspace,
      c.req.param('botId'),
      queryNumber(c, 'limit', 50, 200),
    );
    return c.json({ entries });
  })
  .post('/bots/:botId/memory/journal/:entryId/revert', (c) => {
    const { botId, entryId } = c.req.param();
    revertNote(c.var.workspace, botId, entryId);
    return c.json({ ok: true });
  });
