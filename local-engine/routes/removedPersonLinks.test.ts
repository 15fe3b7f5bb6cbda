/*
 * Checks what becomes of links when the person behind them, or a person who came in through them,
 * loses the invitation. The first test creates one link of each sort and tries them all after the
 * removal and again after a new invitation. The second signs several people in through one link
 * while sign-up is closed. Both change invitations by direct calls on the engine and watch the
 * effect over HTTP.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { invite, revokeInvitation } from '../people/accountInvites';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { openRoom } from '../rooms/testRoom';
import { Guest } from '../sharing/testSharing';
import { TestEngine } from '../testEngine';

type Json = Record<string, unknown>;

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

const email = 'ada@example.test';

/** Creates everything by which Ada lets others in or receives calls from outside. */
async function createLinks(ada: Guest) {
  // The path is the message of the failed assertion, so a broken setup names the request that
  // failed.
  const create = async <Body = Json>(path: string, body: Json) => {
    const answer = await ada.call<Body>('POST', path, body);
    expect(answer.status, path).toBeLessThan(300);
    return answer.body;
  };
  const [bot] = await ada.bots();
  const page = { title: 'Trip', html: '<h1>Trip</h1>', ttl: '30d', brandMode: 'tolva' };
  const { room } = await create<{ room: Json }>('/api/rooms', { trustTier: 'family_full' });
  const own = await create<{ share: Json }>('/api/canvas/share', page);
  const ofRoom = await create<{ share: Json }>('/api/canvas/share', { ...page, roomId: room.id });
  const lent = await create('/api/bot-invites', {
    sponsor_bot_id: bot?.id,
    trust_tier: 'client_scoped',
    sponsor_instance_id: 'practice',
    allowed_model_id: 'practice-1',
    cap_amount: 1000,
  });
  const roomInvite = await create(`/api/rooms/${room.id}/invites`, { ttl: '30d' });
  const listing = {
    source_bot_id: bot?.id,
    title: 'Garden',
    tagline: 'Plants',
    demo_enabled: true,
  };
  await create('/api/marketplace/listings', listing);
  const hook = await create<{ credential: Json }>('/api/webhooks', {
    name: 'Orders',
    prompt: 'table',
    botId: bot?.id,
    enabled: true,
  });
  const pathOf = (url: unknown) => new URL(String(url)).pathname;
  const bob = new Guest(tolva, 'bob@example.test');
  // The claim id joins the engine's time and the code, so claims for different codes differ.
  const redeemCode = (code: string) =>
    bob.call('POST', '/api/bots/activate-code', {
      code,
      claim_id: tolva.engine.clock.now() + code,
    });
  const visit = async (id: unknown) => (await tolva.fetch(`/s/${id}`)).status;
  // Only the attempts are in this function, not the creation. Each call tries the same links
  // again, which lets a test compare them before and after a change.
  return async () => ({
    page: await visit(own.share.id),
    'page of a room': await visit(ofRoom.share.id),
    bot: (await bob.call('GET', `/api/bot-invites/preview?code=${lent.code}`)).status,
    room: (await redeemCode(pathOf(roomInvite.url))).status,
    'bot for everybody': (
      await bob.call<{ items: Json[] }>('GET', '/api/marketplace/listings')
    ).body.items.some(({ title }) => title === 'Garden'),
    webhook: (
      await tolva.call(
        'POST',
        pathOf(hook.credential.url),
        {},
        {
          authorization: `Bearer ${hook.credential.secret}`,
        },
      )
    ).status,
  });
}

test('removing a person disables all their links, a new invitation enables them again', async () => {
  const ada = new Guest(tolva, email);
  const open = await createLinks(ada);
  // A copy of the engine that acts for the loopback account, so the invitation is withdrawn by
  // somebody other than Ada.
  const owner = { ...tolva.engine, accountId: LOOPBACK_ACCOUNT };
  revokeInvitation(owner, email);
  const closed = {
    page: 404,
    'page of a room': 404,
    bot: 410,
    room: 410,
    'bot for everybody': false,
    webhook: 401,
  };
  expect(await open()).toEqual(closed);
  invite(owner, email);
  // Nothing was created anew in between. The old links work again, so the removal had only
  // disabled them and not deleted them.
  expect(await open()).toEqual({
    page: 200,
    'page of a room': 200,
    bot: 200,
    room: 200,
    'bot for everybody': true,
    webhook: 202,
  });
});

// The links are made by functions because this table is built before beforeEach has started an
// engine.
test.each([
  [
    'a bot',
    async () => {
      // Several people come in through this one link below, hence more than one redemption.
      const wanted = {
        sponsor_bot_id: (await tolva.mainBot()).id,
        trust_tier: 'client_scoped',
        sponsor_instance_id: 'practice',
        allowed_model_id: 'practice-1',
        cap_amount: 1000,
        max_redemptions: 5,
      };
      return (await tolva.call('POST', '/api/bot-invites', wanted)).body.invite_url;
    },
  ],
  [
    'a room',
    async () => {
      const { owner } = await openRoom(tolva, []);
      return (await owner.call('POST', '/invites', { ttl: '7d' })).body.url;
    },
  ],
])('a removed person cannot open another account through the link to %s', async (_, makeLink) => {
  // With sign-up closed, a new address needs the link to get in.
  tolva.engine.settings.isSignUpOpen = false;
  const link = String(await makeLink());
  // Gives the error code as text if the start is refused, otherwise the status of the second step.
  // Expectations below therefore compare with either a word or a number.
  const signIn = async (email: string) => {
    // Opening the link sets a cookie that ties the sign-in to it. Only the name and value before
    // the first semicolon are sent back, without the attributes.
    const cookie = (await fetch(link)).headers.get('set-cookie')?.split(';')[0] ?? '';
    const started = await tolva.call('POST', '/api/auth/email/start', { email }, { cookie });
    if (started.status !== 200) return started.body.code;
    // The code can be read only after the start request, which mails it.
    const answer = { email, code: tolva.readMailedCode() };
    return (await tolva.call('POST', '/api/auth/email/verify', answer, { cookie })).status;
  };
  const owner = { ...tolva.engine, accountId: LOOPBACK_ACCOUNT };
  expect(await signIn('eve@example.test')).toBe(200);
  expect(await signIn('bob@example.test')).toBe(200);
  revokeInvitation(owner, 'eve@example.test');
  // This address has not been used before, so the refusal shows that the removal reaches further
  // than the exact address of eve. Bob, who came in earlier, can still sign in.
  expect(await signIn('eve+2@example.test')).toBe('invitation_needed');
  expect(await signIn('bob@example.test')).toBe(200);
  invite(owner, 'eve@example.test');
  // Carl is new as well. He gets in through the same link once eve is invited again.
  expect(await signIn('carl@example.test')).toBe(200);
});
