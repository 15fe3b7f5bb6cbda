/*
 * Runs actions on computers: packages, the exit node, restarts, snapshots and handovers. A handler
 * with an id in its path first resolves the computer; requireSimulatedComputer then refuses
 * servers reached by SSH, while status, restart and the snapshot list serve both kinds. Actions
 * that a client may repeat on a simulated computer go through runOnce, which keeps the answers on
 * that computer under a key made of the action and the requestId. Restart and restore there also
 * demand that nobody holds the screen.
 */
import { type Context, Hono } from 'hono';
import { BUILTIN_PACKAGE_IDS, BUILTIN_PACKAGES } from '../../src/engine/computers/builtinPackages';
import { ApiError } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv, Workspace } from '../context';
import { logComputerStep } from '../integrations/computers/computerSteps';
import { resumeHandover } from '../integrations/computers/handovers';
import { applyPackage, describePackage, switchExitNode } from '../integrations/computers/packages';
import { restartServer } from '../integrations/computers/restartServer';
import type { SimulatedComputer } from '../integrations/computers/simulatedComputers';
import { listSnapshots, restoreSnapshot } from '../integrations/computers/snapshots';
import { getComputerControl } from '../integrations/desktops/computerControl';
import { requireComputer } from './computerList';

/**
 * Packages, snapshots and safe restarts exist only on simulated computers, not on servers that
 * are reached by SSH.
 */
function requireSimulatedComputer(c: Context<ApiEnv>): { w: Workspace; played: SimulatedComputer } {
  const { w, simulated } = requireComputer(c);
  if (simulated) return { w, played: simulated };
  throw new ApiError(422, 'not_supported', 'A server that is reached by SSH cannot do this.');
}

/**
 * If a client repeats a request because the response was lost, it gets the first response again.
 */
function runOnce<Answer>({ answers }: SimulatedComputer, key: string, work: () => Answer): Answer {
  // The key is tested rather than the value, because work may return undefined, as a restore does,
  // and that still counts as done. If work throws, nothing is stored, so the same key may try
  // again.
  if (!answers.has(key)) answers.set(key, work());
  return answers.get(key) as Answer;
}

function requireFreeScreen(w: Workspace, { computerId }: SimulatedComputer): void {
  // Null is the one value that lets the caller go on; anything else ends in a 409.
  if (getComputerControl(w, computerId).getHeldUntil() === null) return;
  throw new ApiError(409, 'screen_held', 'Hand control of the screen back to the bot first.');
}

function logStepOfPerson(w: Workspace, computerId: string, action: string, text: string): void {
  // The text is translated before it is logged, so the step keeps the wording of that moment.
  logComputerStep(w, computerId, { actor: 'human', action, summary: translate(w, text) });
}

export const packages = new Hono<ApiEnv>()
  .get('/computers/packages', (c) => c.json({ packages: BUILTIN_PACKAGES }))
  .get('/computers/:id/package/status', (c) => {
    const { w, simulated } = requireComputer(c);
    if (simulated) return c.json(describePackage(w, simulated));
    // A server reached by SSH gets this fixed answer instead of a 422, so clients can ask about
    // either kind of computer.
    return c.json({ packageId: null, status: 'none', tier: 'byo_vps', networkMode: 'server_ip' });
  })
  .post('/computers/:id/package/apply', async (c) => {
    const { w, played } = requireSimulatedComputer(c);
    const input = await readInput(c);
    const packageId = input.oneOf('packageId', BUILTIN_PACKAGE_IDS);
    // For the requestId “r1” the key is “apply r1”. A repeat applies nothing, but the answer below
    // is described anew and so shows the present state, not a stored one.
    runOnce(played, `apply ${input.text('requestId')}`, () => applyPackage(w, played, packageId));
    return c.json(describePackage(w, played));
  })
  .post('/computers/:id/package/routines/:routineId/resume', (c) => {
    const { played } = requireSimulatedComputer(c);
    played.isOverspending = false;
    return c.json({ ok: true });
  })
  .post('/computers/:id/network/tailscale-exit', async (c) => {
    const { w, played } = requireSimulatedComputer(c);
    const action = (await readInput(c)).oneOf('action', ['connect', 'disconnect']);
    return c.json(switchExitNode(w, played, action === 'connect'));
  })
  .post('/computers/:id/reboot-safe', async (c) => {
    const { w, simulated, server } = requireComputer(c);
    const requestId = (await readInput(c)).text('requestId');
    const note = () =>
      logStepOfPerson(w, c.req.param('id'), 'restart', 'The computer was restarted.');
    // runOnce needs a simulated computer, so here the requestId goes to restartServer instead. The
    // step is logged after the await; a restart that throws therefore leaves no step behind.
    if (server) {
      await restartServer(w, server, requestId);
      note();
      return c.json({ estimatedReadyMs: 60_000 });
    }
    const answer = runOnce(simulated, `restart ${requestId}`, () => {
      // Inside runOnce this check concerns the first run alone. A repeat of a finished restart
      // gets its stored answer even if somebody holds the screen by then, and a refusal is not
      // stored, so the client may retry with the same requestId.
      requireFreeScreen(w, simulated);
      note();
      return w.simulatedComputers.wake(simulated);
    });
    return c.json(answer);
  })
  .get('/computers/:id/snapshots', (c) => {
    const { w, simulated } = requireComputer(c);
    return c.json({ snapshots: simulated ? listSnapshots(w, simulated) : [] });
  })
  .post('/computers/:id/rollback', async (c) => {
    const { w, played } = requireSimulatedComputer(c);
    const input = await readInput(c);
    const snapshotId = input.text('snapshotId');
    // The snapshot is part of the key: “restore r1 s1” and “restore r1 s2” are two separate runs.
    // The step is logged last, so a restore that throws is not recorded as done.
    runOnce(played, `restore ${input.text('requestId')} ${snapshotId}`, () => {
      requireFreeScreen(w, played);
      restoreSnapshot(w, played, snapshotId);
      logStepOfPerson(w, played.computerId, 'restore', 'The computer was restored from a copy.');
    });
    return c.json({ ok: true });
  })
  .post('/computers/:id/handover/:handoverId/resume', async (c) => {
    const { w, played } = requireSimulatedComputer(c);
    const handoverId = c.req.param('handoverId');
    // The body is read while the key is being built. From then on runOnce tests and fills its map
    // without an await in between, so two equal requests cannot both do the work.
    runOnce(played, `hand over ${handoverId} ${(await readInput(c)).text('requestId')}`, () => {
      resumeHandover(w, played, handoverId);
      logStepOfPerson(
        w,
        played.computerId,
        'handover',
        'You did the part that only a person can do.',
      );
    });
    return c.json({ ok: true });
  });
