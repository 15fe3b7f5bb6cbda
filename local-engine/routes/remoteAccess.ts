/*
 * Shows and changes how this computer can be reached from outside. Every route ends in describe,
 * so a check or a switch answers with the state after it.
 */
import { type Context, Hono } from 'hono';
import { notFound } from '../base/http/apiError';
import { readInput } from '../base/http/input';
import type { ApiEnv } from '../context';
import { isRemoteAccessSwitch } from '../integrations/remoteAccess/remoteAccess';
import { listPhones } from '../people/phones';

const describe = (c: Context<ApiEnv>) => {
  // The list is read once, so the connected ids are always among the devices of the same answer.
  const phones = listPhones(c.var.workspace);
  return c.json({
    ...c.var.workspace.remoteAccess.describe(),
    devices: phones,
    connectedDeviceIds: phones.filter(({ isHere }) => isHere).map(({ id }) => id),
  });
};

export const remoteAccess = new Hono<ApiEnv>()
  .get('/outside', describe)
  .post('/outside/check', async (c) => {
    await c.var.workspace.remoteAccess.check();
    return describe(c);
  })
  .put('/outside/:switch', async (c) => {
    const name = c.req.param('switch');
    // Unknown names end here, before the body is read or any switch is set.
    if (!isRemoteAccessSwitch(name)) throw notFound('switch');
    await c.var.workspace.remoteAccess.setSwitch(name, (await readInput(c)).flag('on'));
    return describe(c);
  });
