/*
 * Checks what a loan gives the borrower of a bot: control of the browser, reach into the network,
 * and which addresses count as typed. The tests act through the API as two accounts, `tolva` and
 * `guest`, then read the resulting rights from status codes or directly from the borrower's
 * workspace. The tests revoke invites, change settings and add messages, so a new `Lending` is
 * started for each of them.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { readTypedTexts } from '../bot/browser/givenTexts';
import type { Turn } from '../bot/turn/turn';
import { workspaceOf } from '../context';
import { readEgressPolicy } from '../integrations/browser/browserSettings';
import { Lending } from './testSharing';

let lending: Lending;
beforeEach(async () => {
  lending = await Lending.start();
});
afterEach(() => lending.remove());

const terms = (mode: string) => ({
  capability_overrides: {
    allow_owner_bridge: true,
    computer_scopes: { browser: { enabled: true, mode }, approval_mode: 'trusted' },
  },
});

test.each([
  ['act', 200],
  ['browse', 403],
])('a guest who may “%s” in a lent browser gets control: %s', async (mode, status) => {
  const { invite } = await lending.lend(terms(mode));
  const [bot] = (await lending.guest.bots()).filter(({ shared }) => shared !== undefined);
  const path = `/api/bots/${bot?.id}/computer/control`;
  const act = async (action: string) => (await lending.guest.call('POST', path, { action })).status;
  // Only taking control depends on the mode. Releasing gives 200 in both rows, even after a
  // refused take with 403.
  expect(await act('take')).toBe(status);
  expect(await act('release')).toBe(200);
  await lending.tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  // The same request succeeded just before the invite was revoked, so the 404 comes from the end
  // of the loan.
  expect(await act('release')).toBe(404);
});

test('a bot that somebody else lends to the owner of the computer does not reach its network', async () => {
  const { tolva, guest } = lending;
  // The owner of the computer turns the local network on first; otherwise a borrowed bot would be
  // refused for lack of the setting, not because it is borrowed.
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  const [own] = await guest.bots();
  const model = { sponsor_instance_id: 'mine', allowed_model_id: 'mine', allowed_models: ['mine'] };
  // The roles are swapped here: `guest` issues the invite for its own bot, and `tolva` redeems it.
  const { code } = await lending.invite(
    { sponsor_bot_id: own?.id, ...model, ...terms('act') },
    guest,
  );
  await tolva.call('POST', '/api/bot-invites/redeem', { code, claim_id: 'a' });
  const w = workspaceOf(tolva.engine, 'local');
  const { bots } = (
    await tolva.call<{ bots: { id: string; shared?: object }[] }>('GET', '/api/bots')
  ).body;
  const mayReach = (isBorrowed: boolean) =>
    bots
      .filter(({ shared }) => (shared !== undefined) === isBorrowed)
      .map(({ id }) => readEgressPolicy(w, id).mayReachNetwork);
  expect([mayReach(true), mayReach(false)[0]]).toEqual([[false], true]);
});

test('an address in the history of a lent bot is not one that its guest has typed', async () => {
  const { tolva, guest, botId } = lending;
  // Both addresses are equal except for `to`, so only their origin can explain a different result.
  const address = (name: string) => `http://bank.example/transfer?to=${name}&token=k7Qx93abPz81`;
  const { threadId } = await tolva.mainBot();
  const message = { text: address('owner'), threadId, sendId: 'a' };
  await tolva.call('POST', `/api/bots/${botId}/messages`, message);
  await tolva.engine.turns.get(threadId)?.done;
  await lending.lend({ history_scope: 'full_history' });
  await lending.ask(address('guest'), { text: 'Done.' });
  const lent = (await guest.bots()).find(({ shared }) => shared !== undefined);
  const w = workspaceOf(tolva.engine, guest.accountId);
  // Shows that the owner's address is in the history. Without this, the last check would also pass
  // if nothing had been copied.
  expect((await lending.readMessages()).map(({ text }) => text)).toContain(address('owner'));
  const turn = { w, botId: lent?.id, threadId: lent?.threadId } as Turn;
  expect(readTypedTexts(turn)).toEqual([address('guest')]);
});
