/*
 * Shows and changes the ways by which other devices reach this computer. Checking and switching
 * wait until the work is done and then answer with describe, so a client gets the new state from
 * the same call.
 */
import { type Context, Hono } from 'hono';
import { readInput } from '../base/http/input';
import { notFound } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { listPhones } from '../people/phones';
import { isSwitch } from '../reach/outside/outside';

const describe = (c: Context<ApiEnv>) => {
  // Read once, so that both device fields below come from the same list.
  const phones = listPhones(c.var.workspace);
  return c.json({
    ...c.var.workspace.outside.describe(),
    devices: phones,
    connectedDeviceIds: phones.filter(({ isHere }) => isHere).map(({ id }) => id),
  });
};

/** By which ways others reach this computer. */
export const outside = new Hono<ApiEnv>()
  .get('/outside', describe)
  .post('/outside/check', async (c) => {
    await c.var.workspace.outside.check();
    return describe(c);
  })
  .put('/outside/:switch', async (c) => {
    const name = c.req.param('switch');
    // An unknown switch name ends here, before the body is read.
    if (!isSwitch(name)) throw notFound('switch');
    await c.var.workspace.outside.turn(name, (await readInput(c)).flag('on'));
    return describe(c);
  });
