/*
 * Lists, adds, changes and removes what a team remembers. Each route answers with the complete
 * list after the change, so a client can replace its copy. A decision on an entry may also settle
 * an open request in a conversation, which is found by the ID of the entry.
 */
import { Hono } from 'hono';
import { readInput } from '../base/http/input';
import { decide } from '../bot/approvals/decide';
import type { ApiEnv, Workspace } from '../context';
import {
  addTeamEntry,
  changeTeamEntry,
  listTeamMemory,
  readTeamFact,
} from '../workspaces/memory/teamMemory';
import { findOpenRequest } from '../workspaces/threads/userRequests';

const describeMemory = (w: Workspace) => ({ label: '', entries: listTeamMemory(w) });

/** A decision about an entry also answers the card in a conversation that still asks about it. */
function answerCard(w: Workspace, id: string, behavior: 'allow' | 'deny'): void {
  // An entry without an open request is normal, and then there is no card to answer.
  const request = findOpenRequest(w, id);
  if (request) decide(w, request.threadId, id, { behavior });
}

export const teamMemory = new Hono<ApiEnv>()
  .get('/team-memory', (c) => c.json(describeMemory(c.var.workspace)))
  .post('/team-memory', async (c) => {
    const w = c.var.workspace;
    // An entry added through this route counts as accepted at once and waits for no decision.
    addTeamEntry(w, readTeamFact(await readInput(c)), 'accepted');
    return c.json(describeMemory(w));
  })
  .patch('/team-memory/:id', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    // The revision the client last saw travels with the ID, so that a change can be matched
    // against the state it was based on.
    const entry = { id: c.req.param('id'), revision: input.number('expectedRevision') };
    // The entry and its card change together: if answering the card throws, the change of the
    // entry must not remain.
    w.db.transaction(() => {
      // Accepting wins if a request also asks for deletion. With neither, the body is read as a
      // new fact, and the card stays open.
      if (input.optionalFlag('accept')) {
        changeTeamEntry(w, entry, { status: 'accepted' });
        answerCard(w, entry.id, 'allow');
      } else if (input.optionalOneOf('status', ['deleted'])) {
        changeTeamEntry(w, entry, { status: 'deleted' });
        answerCard(w, entry.id, 'deny');
      } else changeTeamEntry(w, entry, readTeamFact(input));
    });
    return c.json(describeMemory(w));
  });
