import { type Context, Hono } from 'hono';
import { BUILTIN_PACKAGE_IDS, BUILTIN_PACKAGES } from '../../src/engine/computers/catalogue';
import { readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import type { ApiEnv, Workspace } from '../context';
import { listCopies, restoreCopy } from '../reach/computers/copies';
import { resumeHandover } from '../reach/computers/handovers';
import { applyPackage, describePackage, switchExit } from '../reach/computers/packages';
import type { Played } from '../reach/computers/playedComputers';
import { restartServer } from '../reach/computers/restartServer';
import { noteStep } from '../reach/computers/steps';
import { holdOfComputer } from '../reach/desktops/computerHold';
import { findComputer } from './computerList';

/** Only a computer that Tolva has set up itself can do all of this. */
function findPlayed(c: Context<ApiEnv>): { w: Workspace; played: Played } {
  const { w, played } = findComputer(c);
  if (played) return { w, played };
  throw new Refusal(422, 'not_supported', 'A server that is reached by SSH cannot do this.');
}

/** A request that comes again, because its answer was lost, is answered without more work. */
function once<Answer>({ answers }: Played, key: string, work: () => Answer): Answer {
  if (!answers.has(key)) answers.set(key, work());
  return answers.get(key) as Answer;
}

function needFreeScreen(w: Workspace, { computerId }: Played): void {
  if (holdOfComputer(w, computerId).heldUntil() === null) return;
  throw new Refusal(409, 'screen_held', 'Hand control of the screen back to the bot first.');
}

function noteByPerson(w: Workspace, computerId: string, action: string, text: string): void {
  noteStep(w, computerId, { actor: 'human', action, summary: phrase(w, text) });
}

export const packages = new Hono<ApiEnv>()
  .get('/computers/packages', (c) => c.json({ packages: BUILTIN_PACKAGES }))
  .get('/computers/:id/package/status', (c) => {
    const { w, played } = findComputer(c);
    if (played) return c.json(describePackage(w, played));
    return c.json({ packageId: null, status: 'none', tier: 'byo_vps', networkMode: 'server_ip' });
  })
  .post('/computers/:id/package/apply', async (c) => {
    const { w, played } = findPlayed(c);
    const input = await readInput(c);
    const packageId = input.oneOf('packageId', BUILTIN_PACKAGE_IDS);
    once(played, `apply ${input.text('requestId')}`, () => applyPackage(w, played, packageId));
    return c.json(describePackage(w, played));
  })
  .post('/computers/:id/package/routines/:routineId/resume', (c) => {
    const { played } = findPlayed(c);
    played.isOverspending = false;
    return c.json({ ok: true });
  })
  .post('/computers/:id/network/tailscale-exit', async (c) => {
    const { w, played } = findPlayed(c);
    const action = (await readInput(c)).oneOf('action', ['connect', 'disconnect']);
    return c.json(switchExit(w, played, action === 'connect'));
  })
  .post('/computers/:id/reboot-safe', async (c) => {
    const { w, played, server } = findComputer(c);
    const requestId = (await readInput(c)).text('requestId');
    const note = () => noteByPerson(w, c.req.param('id'), 'restart', 'The computer was restarted.');
    if (server) {
      await restartServer(w, server, requestId);
      note();
      return c.json({ estimatedReadyMs: 60_000 });
    }
    const answer = once(played, `restart ${requestId}`, () => {
      needFreeScreen(w, played);
      note();
      return w.playedComputers.wake(played);
    });
    return c.json(answer);
  })
  .get('/computers/:id/snapshots', (c) => {
    const { w, played } = findComputer(c);
    return c.json({ snapshots: played ? listCopies(w, played) : [] });
  })
  .post('/computers/:id/rollback', async (c) => {
    const { w, played } = findPlayed(c);
    const input = await readInput(c);
    const snapshotId = input.text('snapshotId');
    once(played, `restore ${input.text('requestId')} ${snapshotId}`, () => {
      needFreeScreen(w, played);
      restoreCopy(w, played, snapshotId);
      noteByPerson(w, played.computerId, 'restore', 'The computer was taken back to a copy.');
    });
    return c.json({ ok: true });
  })
  .post('/computers/:id/handover/:handoverId/resume', async (c) => {
    const { w, played } = findPlayed(c);
    const handoverId = c.req.param('handoverId');
    once(played, `hand over ${handoverId} ${(await readInput(c)).text('requestId')}`, () => {
      resumeHandover(w, played, handoverId);
      noteByPerson(w, played.computerId, 'handover', 'You did what only a person can do.');
    });
    return c.json({ ok: true });
  });
