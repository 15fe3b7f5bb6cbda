import { repeat } from '../../base/repeat';
import { type Engine, workspaceOf } from '../../context';
import { listShut } from '../../people/invitations';

const LOOK_EVERY = 1000;

/** Ends what the bots of people do who were put out, and goes on with what waited once they are invited
 * again. The owner types both at the computer, in another process. */
export function watchPutOut(engine: Engine): NodeJS.Timeout {
  let before = listShut(engine);
  return repeat(LOOK_EVERY, () => {
    const out = listShut(engine);
    for (const id of out) for (const turn of engine.turns.ofAccount(id)) turn.stop();
    const back = before.filter((id) => !out.includes(id));
    before = out;
    for (const id of back) engine.turns.goOn(workspaceOf(engine, id));
  });
}
