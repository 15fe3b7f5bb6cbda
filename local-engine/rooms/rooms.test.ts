/*
 * Tests rooms from the outside, mostly through HTTP calls to a real engine: membership, invite
 * links, turns, approvals, budgets, room memory and live events. A fresh engine is started before
 * each test and held in a shared variable that the helpers and clients build on. A typical test
 * opens a room with an owner and some guests, acts as one of them, waits until the room is idle,
 * and then reads the room as the same or another member. Messages such as 'slow', 'fail' or 'ask'
 * steer the bot into a certain kind of answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestModel } from '../integrations/models/testModel';
import { revokeInvitation } from '../people/accountInvites';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { TestVisitor } from '../people/testVisitor';
import { Guest } from '../sharing/testSharing';
import { TestEngine, TestStream } from '../testEngine';
import { requireRoom } from '../workspaces/rooms';
import { addMember } from './roomMembers';
import {
  addBots,
  answerRequest,
  openRoom,
  RoomClient,
  type SeenMessage,
  type SeenRoom,
} from './testRoom';
import { RoomPage } from './testRoomPage';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
// The variable is read when the hook runs, so a test that replaces the engine by a restarted one
// gets the replacement removed.
afterEach(() => tolva.remove());

const ADA = 'ada.lovelace@example.test';
/**
 * The two parts of an inbox row that are needed to answer it: the thread goes into the path and
 * the request id into the body.
 */
interface AskedRow {
  origin: { threadId: string };
  card: { requestId: string };
}

/**
 * Waiting for an idle room first makes sure that the last message is a finished answer and not one
 * that is still being written.
 */
const readLastMessage = (member: RoomClient) =>
  member.waitUntilIdle().then(({ messages }) => messages.at(-1));

test('a removed member receives no further messages of the room', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA, 'bob@example.test']);
  const [ada, bob] = guests as [RoomClient, RoomClient];
  const pages = [new RoomPage(tolva, ada), new RoomPage(tolva, bob)] as const;
  await owner.send('before');
  // Both pages must have received the first message before the removal. Otherwise a page that
  // never worked would pass as one that was cut off.
  for (const page of pages) await page.waitUntil(() => page.list().length === 1);
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await owner.send('after');
  // Bob's page shows the new message first, which proves that it was delivered. Only then does its
  // absence from Ada's page mean something.
  await pages[1].waitUntil(() => secondPageShows('after'));
  await pages[0].waitUntil(() => pages[0].refusedStatus === 404);
  // The last thing that the removed member hears is the news of their own removal; what they had
  // already received stays on the page.
  expect(pages[0].events.at(-1)).toEqual({ name: 'room.revoked', data: { participantId: ada.id } });
  expect(pages[0].list().map(({ text }) => text)).toEqual(['before']);
  expect((await ada.call('GET', '')).status).toBe(404);
  expect((await ada.send('still here')).status).toBe(404);
  await Promise.all(pages.map((page) => page.close()));

  function secondPageShows(text: string): boolean {
    return pages[1].list().some((message) => message.text === text);
  }
});

// Each row pairs a title with the action that ends the access. The first moves the engine clock by
// 15 days, which is 1,296,000,000 ms, so nothing has to wait in real time.
test.each([
  ['the room has ended', () => tolva.engine.clock.advance(15 * 24 * 3600_000)],
  [
    'its person was uninvited',
    () => revokeInvitation({ ...tolva.engine, accountId: LOOPBACK_ACCOUNT }, ADA),
  ],
])('an open page of a room is closed within seconds after %s', async (_, end) => {
  const { body } = await tolva.call<{ room: { id: string } }>('POST', '/api/rooms', {
    trustTier: 'client_scoped',
  });
  const { id } = body.room;
  const guest = new Guest(tolva, ADA);
  // The membership is written directly, without an invite link, so the guest's headers are enough
  // to open the event stream.
  addMember(tolva.engine, requireRoom(tolva.engine, id), guest.accountId);
  const { headers } = guest;
  // Reading the body as text finishes only when the engine closes the stream. If it stayed open,
  // this signal would abort the request after 10 seconds and the expectation would fail.
  const signal = AbortSignal.timeout(10_000);
  const stream = await tolva.fetch(`/api/rooms/${id}/events`, { headers, signal });
  end();
  await expect(stream.text()).resolves.toBeDefined();
});

test('a removed member needs a newer link to return; after leaving, the old link still works', async () => {
  const { owner, guests, code } = await openRoom(tolva, [ADA, 'bob@example.test']);
  const [ada, bob] = guests as [RoomClient, RoomClient];
  // The same route serves both cases, and the caller makes the difference: the owner removes Ada,
  // while Bob revokes himself and thereby leaves.
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  await bob.call('POST', `/participants/${bob.id}/revoke`);
  const redeemInvite = ({ person }: RoomClient, link: string) =>
    person.call('POST', '/api/bots/activate-code', { code: link, claim_id: link });
  expect(await redeemInvite(ada, code)).toMatchObject({
    status: 410,
    body: { code: 'ERR_ACCESS_REMOVED' },
  });
  expect(await redeemInvite(bob, code)).toMatchObject({ status: 200 });
  const { body: newer } = await owner.call('POST', '/invites', {});
  const listBlockedPeople = async () =>
    ((await owner.read()).invites as { shutFor: string[] }[]).map((invite) => invite.shutFor);
  // The newest invite comes first. The new link shuts out nobody, and the old one still names Ada.
  expect(await listBlockedPeople()).toEqual([[], ['Ada Lovelace']]);
  const path = new URL(String(newer.url)).pathname;
  expect(await redeemInvite(ada, path)).toMatchObject({ status: 200 });
  // Returning through the newer link also lifts the block on the old one.
  expect(await listBlockedPeople()).toEqual([[], []]);

  // An admin can add a removed person again.
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  expect((await ada.call('GET', '')).status).toBe(404);
  const back = { kind: 'person', id: ada.id };
  expect((await owner.call('POST', '/participants', back)).status).toBe(200);
  expect((await ada.call('GET', '')).status).toBe(200);
  // This person has an account but has never been in the room, so an admin cannot add them by id
  // alone.
  const stranger = new Guest(tolva, 'eve@example.test');
  const unknown = { kind: 'person', id: stranger.accountId };
  expect((await owner.call('POST', '/participants', unknown)).status).toBe(404);
});

test('a removed member cannot return by an old link with another e-mail address', async () => {
  const { owner, guests, code } = await openRoom(tolva, [ADA, 'bob@example.test']);
  const [ada, bob] = guests as [RoomClient, RoomClient];
  const invite = (email: string) =>
    owner.call('POST', '/participants', { kind: 'person', id: `email:${email}`, email });
  // The sent mail accumulates, so the last link in it belongs to the latest invitation. It has to
  // be read right after each invitation, before another one is sent.
  const findMailedLink = () => [...tolva.readSentMail().matchAll(/\/g\/[\w-]+/g)].at(-1)?.[0] ?? '';
  await invite('carl@example.test');
  const linkForCarl = findMailedLink();
  await invite(ADA);
  const linkForAda = findMailedLink();
  const redeemInvite = async (email: string, link: string) => {
    // The claim id combines address and link, which makes every attempt with another address or
    // link a claim of its own.
    const claim = { code: link, claim_id: email + link };
    return (await new Guest(tolva, email).call('POST', '/api/bots/activate-code', claim)).status;
  };
  const listBlockedPeople = async () => {
    const { invites } = await owner.read();
    return (invites as { email: string | null; shutFor: string[] }[]).map((one) => [
      one.email,
      one.shutFor.length,
    ]);
  };

  await owner.call('POST', `/participants/${ada.id}/revoke`);
  // These are new accounts with addresses that resemble Ada's. After her removal both the general
  // link and the one mailed to her refuse them with 410.
  expect(await redeemInvite('ada.lovelace+2@example.test', code)).toBe(410);
  expect(await redeemInvite('ada.lovelace+3@example.test', linkForAda)).toBe(410);
  // Newest first: the invitation to Ada is shut for one person, the one to Carl for nobody, and
  // the general link, which has no address, for one.
  expect(await listBlockedPeople()).toEqual([
    [ADA, 1],
    ['carl@example.test', 0],
    [null, 1],
  ]);
  // People who are already members are not affected by the block: Bob keeps his access and can
  // even redeem the general link again. Carl's separate invitation also still works.
  expect((await bob.call('GET', '')).status).toBe(200);
  expect(await redeemInvite('bob@example.test', code)).toBe(200);
  expect(await redeemInvite('carl@example.test', linkForCarl)).toBe(200);

  // Adding the removed person again makes the invite work for new people.
  await owner.call('POST', '/participants', { kind: 'person', id: ada.id });
  expect(await redeemInvite('dora@example.test', code)).toBe(200);
  expect((await listBlockedPeople()).map(([, count]) => count)).not.toContain(1);
});

test('a valid invite link shows the room and its host before the sign-in', async () => {
  const { owner, code } = await openRoom(tolva, []);
  const previewInvite = async (link: string) =>
    (await tolva.call('GET', `/api/cloud-auth/invite?code=${link}`)).body;
  // The owner has not set a name yet, so the host is null. After the name is set, the same link
  // shows it.
  expect(await previewInvite(code)).toEqual({ ok: true, room: { title: 'Launch', host: null } });
  await tolva.call('PUT', '/api/auth/name', { name: 'Mira' });
  expect(await previewInvite(code)).toMatchObject({ room: { host: 'Mira' } });
  const [invite] = (await owner.read()).invites as { id: string }[];
  await owner.call('POST', `/invites/${invite?.id}/revoke`);
  // The second link lacks its last character and matches no invite. Neither the revoked nor the
  // damaged link may reveal the room.
  for (const link of [code, code.slice(0, -1)])
    expect(await previewInvite(link)).not.toHaveProperty('room');
});

test('a room link joins nobody before they press, and opens the room for its members', async () => {
  const { owner, guests, code } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  // A GET only looks at the link, while joining takes a POST to the same path.
  const look = (headers: Record<string, string>) =>
    tolva.call('GET', `/api/bots/activate-code?code=${code}`, undefined, headers);
  const eve = new Guest(tolva, 'eve@example.test');
  expect((await look(eve.headers)).body).toEqual({
    ok: true,
    room: { title: 'Launch', host: null },
  });
  // Still only the owner and Ada: looking at the link has not made Eve a member.
  expect((await owner.read()).people).toHaveLength(2);
  const [invite] = (await owner.read()).invites as { id: string }[];
  await owner.call('POST', `/invites/${invite?.id}/revoke`);
  // One revoked link gives three different replies. Eve, who never joined, learns that it was
  // revoked, Ada as a member is led to the room, and once removed she is told about the removal
  // instead.
  expect((await look(eve.headers)).body.code).toBe('ERR_INVITE_REVOKED');
  expect((await look(ada.headers)).body.room_id).toBe(owner.roomId);
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  expect((await look(ada.headers)).body.code).toBe('ERR_ACCESS_REMOVED');
});

test('only an admin can send an e-mail invitation, and it admits one person', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  // The capital letter in the address is intended: the list of invites below shows it in lower
  // case.
  const invitation = { kind: 'person', id: 'email:eve@example.test', email: 'Eve@example.test' };
  expect((await (guests[0] as RoomClient).call('POST', '/participants', invitation)).status).toBe(
    403,
  );
  expect((await owner.call('POST', '/participants', invitation)).status).toBe(200);
  const { people, invites } = (await owner.read()) as SeenRoom & { invites: { email: string }[] };
  // An invited person does not count as a member until they redeem the link, so only the owner and
  // Ada are listed.
  expect(people).toHaveLength(2);
  expect(invites.map(({ email }) => email)).toEqual(['eve@example.test', null]);
  const [code = ''] = /\/g\/[\w-]+/.exec(tolva.readSentMail()) ?? [];
  const redeemInvite = (email: string) =>
    new Guest(tolva, email).call('POST', '/api/bots/activate-code', { code, claim_id: email });
  // Redeeming twice as Eve succeeds both times because it is the same person with the same claim
  // id. Mallory would be a second person, and the link is used up by then.
  expect((await redeemInvite('eve@example.test')).body.room_id).toBe(owner.roomId);
  expect((await redeemInvite('eve@example.test')).status).toBe(200);
  expect((await redeemInvite('mallory@example.test')).body.code).toBe('ERR_INVITE_EXHAUSTED');
});

test('an e-mail invitation admits only its own address, or the owner of this computer', async () => {
  // The host is a guest with a room of their own, so that the owner of the computer is not a
  // member of it. The last step of the test depends on this.
  const host = new Guest(tolva, ADA);
  const { id } = (await host.call<{ room: { id: string } }>('POST', '/api/rooms', {})).body.room;
  const inviteEve = async () => {
    const { body } = await host.call('POST', `/api/rooms/${id}/participants`, {
      email: 'eve@example.test',
    });
    return new URL(String(body.inviteUrl)).pathname;
  };
  const link = await inviteEve();
  const claim = { code: link, claim_id: link };
  const mallory = new Guest(tolva, 'mallory@example.test');
  // The refusal names the intended address only in a masked form, enough for the right person to
  // recognise it.
  expect(await mallory.call('POST', '/api/bots/activate-code', claim)).toMatchObject({
    status: 410,
    body: { code: 'ERR_INVITE_PERSONAL', address: 'ev***@example.test' },
  });

  // A link that anybody may have found opens no account for them either.
  tolva.engine.settings.isSignUpOpen = false;
  const visitor = new TestVisitor(tolva);
  const preview = await visitor.call('GET', `cloud-auth/invite?code=${link}`);
  expect(preview.body).toMatchObject({ room: { address: 'ev***@example.test' } });
  // Having seen a personal link does not help a different address while sign-up is closed. Both
  // ways to start an e-mail sign-in refuse it, but the invited address can still sign in.
  for (const path of ['auth/email/start', 'cloud-auth/email/start'])
    expect((await visitor.post(path, { email: 'trudy@example.test' })).status).toBe(403);
  expect((await visitor.signIn('eve@example.test')).status).toBe(200);
  expect((await visitor.post('bots/activate-code', claim)).body.room_id).toBe(id);

  // The first link has been redeemed by Eve, so a fresh one is needed. The call without guest
  // headers acts as the owner of this computer, who is admitted although the link is addressed to
  // Eve.
  const another = { code: await inviteEve(), claim_id: 'another' };
  expect((await tolva.call('POST', '/api/bots/activate-code', another)).body.room_id).toBe(id);
});

test('sends an e-mail invitation only if other devices can open its link', async () => {
  const { owner } = await openRoom(tolva, []);
  const { mailer, remoteAccess } = tolva.engine;
  // The mailer claims that it can send, so only the reachability of the link decides whether a
  // message goes out. Replacing the send method keeps real mail from leaving and records the
  // calls.
  vi.spyOn(mailer, 'sendsMail', 'get').mockReturnValue(true);
  const send = vi.spyOn(mailer, 'send').mockResolvedValue();
  const invite = async () => {
    const invitation = { kind: 'person', id: 'eve', email: 'eve@example.test' };
    return (await owner.call('POST', '/participants', invitation)).body;
  };
  // Without an address that other devices can reach, the link is returned to the inviter, who can
  // pass it on in another way.
  expect((await invite()).inviteUrl).toContain('/g/');
  expect(send).not.toHaveBeenCalled();
  vi.spyOn(remoteAccess, 'origins', 'get').mockReturnValue({
    home: 'http://192.0.2.7:18899',
    tailnet: null,
    own: null,
  });
  // Now the message is sent, and the reply no longer contains the link. The mailed link starts
  // with the address set above.
  expect((await invite()).inviteUrl).toBeUndefined();
  expect(send.mock.lastCall?.[0].text).toContain('http://192.0.2.7:18899/g/');
});

test('a bot answers only when it is addressed, and in a paused room after the pause', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [owl, fox] = (await addBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  const [ada] = guests as [RoomClient];
  // Addressing a person starts no turn, even though two bots are in the room.
  expect((await ada.send('hello', [owner.id])).body.turnId).toBeUndefined();
  const both = await ada.send('hello', [owl, fox]);
  // The reply describes the first addressed bot only; the second answers after it, as the order of
  // the authors below shows.
  expect(both.body).toMatchObject({ status: 'working', botName: '@owl' });
  const names = (await owner.waitUntilIdle()).messages.map(({ authorName }) => authorName);
  expect(names).toEqual(['Ada Lovelace', 'Ada Lovelace', '@owl', '@fox']);
  // With several people in the room, a plain message is meant for people. A bot's name at the
  // start of the text is enough to address it.
  expect((await ada.send('thanks')).body.turnId).toBeUndefined();
  expect((await ada.send('Fox, thanks')).body.botName).toBe('@fox');
  await owner.waitUntilIdle();
  await owner.call('POST', '/pause', { paused: true });
  // A pause changes only when a turn runs, not whether one is created: talk among people still
  // creates none, and a message to a bot is queued until the room resumes.
  expect((await ada.send('Among people')).body.turnId).toBeUndefined();
  expect((await ada.send('hello', [owl])).body).toMatchObject({
    status: 'queued',
    botName: '@owl',
  });
  expect((await owner.read()).messages.at(-1)?.turnState).toBe('queued');
  await owner.call('POST', '/pause', { paused: false });
  expect(await readLastMessage(owner)).toMatchObject({ authorName: '@owl', turnState: 'done' });
});

test('the message of a person alone with bots goes to the bot that answered last', async () => {
  const { owner } = await openRoom(tolva, []);
  const [, fox] = (await addBots(tolva, owner, ['Owl', 'Fox'])) as [string, string];
  // The second bot is chosen on purpose. If plain messages simply went to the first bot of the
  // room, the test would notice.
  await owner.send('hello', [fox]);
  await owner.waitUntilIdle();
  expect((await owner.send('thanks')).body.botName).toBe('@fox');
  await owner.waitUntilIdle();
  await owner.call('POST', '/pause', { paused: true });
  const waiting = (await owner.send('hello')).body;
  expect(waiting).toMatchObject({ status: 'queued', botName: '@fox' });
  await owner.call('POST', '/pause', { paused: false });
  // The turn id is the one returned during the pause, so the waiting turn itself was carried out
  // and not replaced by a new one.
  expect(await readLastMessage(owner)).toMatchObject({ turnId: waiting.turnId, turnState: 'done' });
});

test('a file sent to a room opens only for its members', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  const path = `/api/rooms/${owner.roomId}`;
  const given = await tolva.fetch(`${path}/files?name=menu.txt`, {
    method: 'POST',
    headers: { ...ada.headers, 'content-type': 'text/plain' },
    body: 'Beans and rice',
  });
  const file = (await given.json()) as { path: string };
  const message = { text: '', files: [file.path], clientMessageId: 'one' };
  // The given files replace those of the valid message. With no text and no file there is nothing
  // to send, which gives 400; an unknown path gives 404.
  const refused = async (files: string[]) =>
    (await ada.call('POST', '/messages', { ...message, files })).status;
  expect([await refused([]), await refused(['files/none.txt'])]).toEqual([400, 404]);
  expect((await ada.call('POST', '/messages', message)).status).toBe(200);
  const [sent] = (await owner.read()).messages;
  expect(sent).toMatchObject({ text: '', files: [{ name: 'menu.txt', kind: 'file' }] });
  const open = (headers: Record<string, string>) =>
    tolva.fetch(`${path}/messages/${sent?.id}/files/0`, { headers });
  // Without guest headers the request comes from the owner of the room.
  expect(await (await open({})).text()).toBe('Beans and rice');
  const stranger = new Guest(tolva, 'eve@example.test');
  expect((await open(stranger.headers)).status).toBe(404);
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  // Removal also closes the files that the person has sent themselves.
  expect((await open(ada.headers)).status).toBe(404);
});

test('pausing a room stops the running answer and keeps its text', async () => {
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const { turnId } = (await owner.send('slow', [owl])).body;
  const written = () => tolva.engine.turns.list()[0]?.draft.text ?? '';
  // Pausing too early would leave no text to keep. Polling every 5 ms catches the answer after its
  // first 20 characters, while the bot is still writing.
  await expect.poll(() => written().length, { interval: 5 }).toBeGreaterThan(20);
  const before = written();
  await owner.call('POST', '/pause', { paused: true });
  const stopped = (await owner.read()).messages.find((one) => one.turnId === turnId);
  expect(stopped).toMatchObject({ turnState: 'stopped', stoppedBy: 'Owner' });
  // The answer may have grown between the snapshot and the pause, so the stored text has to
  // contain the snapshot but need not equal it.
  expect(stopped?.text).toContain(before.trim());
});

test('a question to a bot in a room without bots gets one hint how to add a bot', async () => {
  const findNotices = async (member: RoomClient) =>
    (await member.read()).messages.filter(({ text }) => text.includes('no bot in this room'));
  const alone = (await openRoom(tolva, [])).owner;
  // A greeting is not a question and brings no hint. The two questions that follow bring one hint
  // together, not one each.
  await alone.send('Good morning');
  expect(await findNotices(alone)).toEqual([]);
  for (const text of ['Where do we meet?', 'And when?']) await alone.send(text);
  expect(await findNotices(alone)).toHaveLength(1);

  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  // The owner has just addressed Ada, so her question belongs to a talk between people and gets no
  // hint. Naming a bot does bring one, even without a question mark.
  await owner.send('@Ada are you there?', [ada.id]);
  await ada.send('Yes. Where do we meet?');
  expect(await findNotices(owner)).toEqual([]);
  await ada.send('@tolva where could we meet');
  expect(await findNotices(owner)).toHaveLength(1);
});

test('an admin can stop any answer, a member only their own; a failed answer can be retried', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA, 'bob@example.test']);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const [ada, bob] = guests as [RoomClient, RoomClient];
  // The slow answer keeps the bot busy, so Bob's message has to wait behind it.
  const { turnId } = (await ada.send('slow', [owl])).body;
  const waiting = (await bob.send('hello', [owl])).body;
  expect(waiting).toMatchObject({ status: 'queued', queuePos: 1, nextName: '@owl' });
  // Bob did not ask for this answer and is no admin. The refused call must leave it running, so
  // that the owner can stop it next.
  expect((await bob.call('POST', `/turns/${turnId}/stop`)).status).toBe(403);
  expect((await owner.call('POST', `/turns/${turnId}/stop`)).status).toBe(200);
  const stopped = (await owner.waitUntilIdle()).messages.find((one) => one.turnId === turnId);
  expect(stopped).toMatchObject({ turnState: 'stopped', stoppedBy: 'Owner' });

  await ada.send('fail', [owl]);
  const failed = await readLastMessage(owner);
  expect(failed?.turnState).toBe('failed');
  await owner.call('POST', '/pause', { paused: true });
  // Retrying needs neither the role nor the authorship that stopping needs, so Bob may repeat
  // Ada's failed answer.
  expect((await bob.call('POST', `/turns/${failed?.turnId}/retry`)).status).toBe(200);
  // No turn starts in a paused room.
  expect((await owner.read()).messages.at(-1)?.turnState).toBe('queued');
  await owner.call('POST', '/pause', { paused: false });
  const { messages } = await owner.waitUntilIdle();
  // The repeated question fails again, which leaves exactly one failed answer. Its turn id is new,
  // and the old answer has gone from the room.
  expect(messages.filter(({ turnState }) => turnState === 'failed')).toHaveLength(1);
  expect(messages.some(({ turnId: id }) => id === failed?.turnId)).toBe(false);
});

test('an approval request in a room can be decided only once, and only by an admin', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const [ada] = guests as [RoomClient];
  await ada.send('ask', [owl]);
  const question = await readLastMessage(ada);
  const { approvalId, operationHash }: Record<string, unknown> = question?.decision ?? {};
  expect(question).toMatchObject({ turnState: 'awaiting_owner', decision: { ownerName: 'Owner' } });
  expect((await ada.read()).activeTurn).toMatchObject({ state: 'awaiting_owner', byMe: true });
  // Sends the same approval by default, and lets a test replace single fields of the body, such as
  // the hash.
  const decide = (member: RoomClient, change = {}) => {
    const body = { approvalId, operationHash, decision: 'approved', ...change };
    return member.call('POST', `/turns/${question?.turnId}/c9`, body);
  };
  // The order matters. The first two attempts, by a member and with the wrong hash, must leave the
  // request open, or the valid decision could not succeed. The fourth attempt then finds it
  // closed.
  expect((await decide(ada)).status).toBe(403);
  expect((await decide(owner, { operationHash: 'another' })).status).toBe(409);
  expect((await decide(owner)).status).toBe(200);
  expect((await decide(owner)).status).toBe(409);
  const { messages } = await owner.waitUntilIdle();
  // The person's own message has no turn state. It is followed by the answer that asked and by the
  // one that came after the approval.
  expect(messages.map(({ turnState }) => turnState)).toEqual([undefined, 'done', 'done']);
});

test('the owner of a room pays for answers with their own model, up to the room budget', async () => {
  const model = await TestModel.start();
  // The prices are high compared with the cap of 0.25, so that a single answer exhausts the room
  // budget.
  model.models = [{ id: 'priced', pricing: { prompt: '0.001', completion: '0.01' } }];
  model.key = 'sesame-opens-it';
  await tolva.connectModel(model, 'priced');

  const { owner, guests } = await openRoom(tolva, [ADA], { roomBudgetCapUsd: 0.25 });
  const [ada] = guests as [RoomClient];
  // Ada's own bot has no model and answers in the room with the host's model.
  const [bot] = await (ada.person as Guest).bots();
  const wanted = { kind: 'bot', id: bot?.id, payer: 'room' };
  expect((await ada.call('POST', '/participants', wanted)).status).toBe(200);
  // A member who is not an admin can only propose a bot that the room pays for. The owner has to
  // approve it before it can answer.
  await answerRequest(owner, 'approved');
  model.replies.push({ text: 'From the model' });
  await ada.send('What do you think?', [String(bot?.id)]);
  const answer = await readLastMessage(owner);
  expect(answer?.text).toBe('From the model');
  // The model receives the author's name in front of the text, so it can tell the people in the
  // room apart.
  expect(JSON.stringify(model.requests.at(-1))).toContain('Ada Lovelace: What do you think?');
  const { budget, bots } = await owner.read();
  expect(budget).toMatchObject({ capUsd: 0.25, exhausted: true });
  // The room has one bot, so its spending has to equal that of the whole room.
  expect(bots[0]?.spentUsd).toBe(budget.usedUsd);

  expect((await ada.send('And now?')).body.turnId).toBeUndefined();
  await ada.send('And now?', [String(bot?.id)]);
  expect(await readLastMessage(owner)).toMatchObject({
    turnState: 'failed',
    text: expect.stringContaining('budget of this room'),
  });
  // Reads the same last message with another language header. The notice is worded for each reader
  // and not fixed in the language of the one who caused it.
  const readIn = async (language: string) => {
    const header = { 'accept-language': language };
    const path = `/api/rooms/${owner.roomId}`;
    const { body } = await tolva.call<{ room: SeenRoom }>('GET', path, undefined, header);
    return body.room.messages.at(-1)?.text;
  };
  expect(await readIn('ru')).toContain('Бюджет этой комнаты');
  expect(await readIn('en')).toContain('budget of this room');
  // The count is still one, so the answer refused for lack of budget never reached the model.
  expect(model.requests).toHaveLength(1);
  await ada.call('POST', '/topup-request');
  const waiting = async () => JSON.stringify((await tolva.call('GET', '/api/inbox')).body);
  expect(await waiting()).toContain('asks you to raise the spending limit');
  await owner.call('POST', '/budget', { roomBudgetCapUsd: 50 });
  // Raising the limit settles the request, and it disappears from the owner's inbox without a
  // separate answer.
  expect(await waiting()).not.toContain('asks you to raise');
  model.replies.push({ text: 'Now again' });
  await ada.send('And now?', [String(bot?.id)]);
  expect((await readLastMessage(owner))?.text).toBe('Now again');
  await model.stop();
});

test('usage without a known price is marked as unpriced, but counts towards a room budget', async () => {
  const model = await TestModel.start();
  model.key = 'sesame-opens-it';
  await tolva.connectModel(model, 'large');
  const { id } = await tolva.mainBot();
  const { owner } = await openRoom(tolva, []);
  await owner.call('POST', '/participants', { kind: 'bot', id, payer: 'room' });
  await owner.send('Hello', [id]);
  // Each reading also checks that both the room and the bot are marked as unpriced, so the mark
  // has to survive the change of the budget.
  const spent = async () => {
    const { budget, bots } = await owner.waitUntilIdle();
    expect([budget.hasUnpriced, bots[0]?.hasUnpriced]).toEqual([true, true]);
    return [budget.usedUsd, bots[0]?.spentUsd];
  };
  // Before the cap is set, the room total stays at 0 and the bot has no amount at all. After it is
  // set, the same answer counts with an amount above 0, although no further message was sent.
  expect(await spent()).toEqual([0, null]);

  // The usage counts for the owner's original bot.
  const report = await tolva.call('GET', '/api/usage?from=2000-01-01&to=2100-01-01&groupBy=bot');
  expect(report.body.groups).toMatchObject([{ key: id, label: 'Tolva', costUsd: null }]);

  await owner.call('POST', '/budget', { roomBudgetCapUsd: 5 });
  const [used, byBot] = await spent();
  expect(used).toBeGreaterThan(0);
  expect(byBot).toBe(used);
  await model.stop();
});

test('a bot added by another member uses its owner’s budget only after the owner agrees', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  const adas = ada.person as Guest;
  const [bot] = await adas.bots();
  const id = String(bot?.id);
  // The owner cannot add Ada's bot on their own. After Ada has brought it into a shared room
  // herself, the same owner can propose it for another room.
  expect((await owner.call('POST', '/participants', { kind: 'bot', id })).status).toBe(404);
  await ada.call('POST', '/participants', { kind: 'bot', id, payer: 'room' });

  const second = await openRoom(tolva, []);
  const addRequest = { kind: 'bot', id, payer: 'bot_owner' };
  expect((await second.owner.call('POST', '/participants', addRequest)).status).toBe(200);
  const payer = async () => (await second.owner.read()).bots[0]?.payer;
  // The bot is usable at once, but the room pays until Ada agrees. Asking for her budget does not
  // yet grant it.
  expect(await payer()).toBe('room');
  const { body } = await adas.call<{ rows: AskedRow[] }>('GET', '/api/inbox');
  const [question] = body.rows as [AskedRow];
  const { origin, card } = question;
  const yes = { requestId: card.requestId, behavior: 'allow' };
  const path = `/api/threads/${origin.threadId}/respond`;
  expect((await adas.call('POST', path, yes)).status).toBe(200);
  expect(await payer()).toBe('bot_owner');
});

test('the question to an owner whether their bot may work in a room ends with its removal', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const adas = (guests[0] as RoomClient).person as Guest;
  const id = String((await adas.bots())[0]?.id);
  await guests[0]?.call('POST', '/participants', { kind: 'bot', id, payer: 'room' });
  const second = await openRoom(tolva, []);
  await second.owner.call('POST', '/participants', { kind: 'bot', id, payer: 'bot_owner' });
  const readQuestion = async () =>
    (await adas.call<{ rows: AskedRow[] }>('GET', '/api/inbox')).body.rows[0] as AskedRow;
  const { origin, card } = await readQuestion();
  const allow = () =>
    adas.call('POST', `/api/threads/${origin.threadId}/respond`, {
      requestId: card.requestId,
      behavior: 'allow',
    });
  await second.owner.call('POST', `/participants/${id}/revoke`);
  // Answering right after the removal is already refused, before the inbox has caught up. The
  // question itself is marked as stopped a little later, hence the polling.
  expect((await allow()).status).toBe(409);
  await expect.poll(readQuestion, { timeout: 5000 }).toMatchObject({
    tab: 'done',
    card: { stopped: true },
  });
  expect((await allow()).status).toBe(409);
  // Removing the bot from the second room leaves it in the first.
  expect((await owner.read()).bots).toHaveLength(1);
});

test('a chat shared with personal data hidden contains no addresses, numbers or secrets', async () => {
  const secrets = ['ada@example.test', '+372 5555 1234', 'hunter2-hunter2', 'sk-abcdefghijklmnop'];
  // The same four secrets appear in several forms: in running text, as a JSON field and as a bare
  // key. The address is also used as the title of the share, so titles are covered too.
  const text = `Write to ${secrets[0]} or call ${secrets[1]}. {"password": "${secrets[2]}"} ${secrets[3]}`;
  await tolva.ask(text);
  const { threadId } = await tolva.mainBot();
  const share = { sourceThreadId: threadId, redactMode: 'auto_pii_secrets', title: secrets[0] };
  const body = { ...share, handoffSummary: text, trustTier: 'client_scoped' };
  const { body: shared } = await tolva.call('POST', '/api/collab/chats/share', body);
  const code = new URL(String(shared.inviteUrl)).pathname;
  const guest = new Guest(tolva, 'eve@example.test');
  const opened = await guest.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  // The room comes from sharing a chat and not from openRoom, so the client is put together by
  // hand from the room id that redeeming the link returned.
  const member = new RoomClient(String(opened.body.room_id), guest, guest.headers, guest.accountId);
  const page = new RoomPage(tolva, member);
  await page.waitUntil(() => page.list().length > 2);
  // Every way listed here can carry text of the chat to a guest, including the live events. A new
  // route that returns room content belongs in this list.
  const answers = [
    await member.call('GET', ''),
    await guest.call('GET', '/api/rooms'),
    await member.call('GET', '/messages'),
    await member.call('POST', '/catchup'),
    await guest.call('GET', '/api/rooms/directory?q='),
    page.events,
  ];
  const all = JSON.stringify(answers);
  // This has to come before the negative checks. Empty answers would contain no secrets either,
  // and the test would pass without having seen the text.
  expect(all).toContain('[email hidden] or call [phone hidden]');
  for (const secret of secrets) expect(all).not.toContain(secret);
  await page.close();
});

test('a shared chat includes its bot and pages, but only the names of its files', async () => {
  await tolva.ask('page');
  await tolva.ask('file');
  const { id, threadId } = await tolva.mainBot();
  const share = { sourceThreadId: threadId, redactMode: 'none' };
  const { body } = await tolva.call('POST', '/api/collab/chats/share', share);
  // Empty headers stand for the owner of this computer, who shared the chat and therefore owns the
  // new room.
  const owner = new RoomClient(String(body.roomId), tolva, {}, LOOPBACK_ACCOUNT);
  expect((await readLastMessage(owner))?.text).toContain('📎 garden-weekend.md');
  // The pattern demands a complete page in a code block at the very end of the message, so a page
  // that is cut short does not match.
  const pages = (await owner.read()).messages.filter(({ text }) =>
    /right here:\n\n```html\n<!doctype html>[\s\S]+<\/html>\n```$/.test(text),
  );
  expect(pages).toHaveLength(1);
  expect(await owner.read()).toMatchObject({
    budget: { capUsd: 50 },
    bots: [{ id, handle: '@tolva', payer: 'room' }],
    unreadCount: 0,
  });
  // In the room the same request that produced a file in the private chat gets only a textual
  // reply.
  await owner.send('file');
  expect((await readLastMessage(owner))?.text).toMatch(
    /^I can only show text here\. Write file to me/,
  );
});

test('members can save messages to the room memory, suggestions of a bot need an approval', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const [ada] = guests as [RoomClient];
  const { message } = (await ada.send('We launch in May', [owner.id])).body as {
    message: { id: string };
  };
  const { body } = await ada.call('POST', '/memory', { messageId: message.id });
  expect((await owner.read()).messages[0]).toMatchObject({
    savedToMemory: true,
    memoryId: body.id,
  });
  await ada.call('POST', `/memory/${body.id}/revoke`);
  expect((await owner.read()).messages[0]?.savedToMemory).toBeUndefined();

  const { turnId } = (await ada.send('slow', [owl])).body;
  const reply = async () => (await owner.read()).messages.find((one) => one.turnId === turnId);
  // The answer must have some text before it is stopped, or there would be nothing to save.
  await vi.waitUntil(async () => (await reply())?.text);
  await owner.call('POST', `/turns/${turnId}/stop`);
  // An answer is addressed by its turn id with the prefix 'turn-', unlike a person's message,
  // which has an id of its own.
  const kept = await ada.call('POST', '/memory', { messageId: `turn-${turnId}` });
  expect(await reply()).toMatchObject({ turnState: 'stopped', memoryId: kept.body.id });
  await ada.call('POST', `/memory/${kept.body.id}/revoke`);
  expect((await reply())?.savedToMemory).toBeUndefined();

  await ada.send('@owl remember for all: Anna is our accountant', [owl]);
  // What a bot suggests waits in the list of learnings and leaves it only after the approval
  // below. Members' own choices above were saved at once.
  const [learning] = (await owner.waitUntilIdle()).learnings;
  expect(learning?.text).toContain('accountant');
  await owner.call('POST', `/memory/${learning?.id}/review`, { decision: 'approve' });
  expect((await owner.read()).learnings).toEqual([]);
});

test('summarizes the missed messages once for a returning member', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  for (let next = 1; next <= 12; next += 1) await owner.send(`**Line** ${next}`);
  expect(await ada.read()).toMatchObject({ unreadCount: 12, missedCount: 12 });
  const { body } = await ada.call<{ summary: string; lines: string[] }>('POST', '/catchup');
  expect(body.summary).toBe('New messages: 12, from Owner.');
  expect(body.lines.at(-1)).toBe('Owner: Line 12');
  // Asking for the summary also marks the messages as read, so a second request has nothing left
  // to sum up. The owner's count is 0 throughout because their own messages are not unread for
  // them.
  expect(await ada.read()).toMatchObject({ unreadCount: 0, missedCount: 0 });
  expect(await owner.read()).toMatchObject({ unreadCount: 0 });
});

test('messages that arrive on an open page stay unread until the page marks them as read', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  const page = new TestStream();
  await page.open(`${tolva.url}/api/rooms/${ada.roomId}/events`, ada.headers);
  // The owner has no page open in this test, so anybody online must be Ada. Sending earlier could
  // miss the open page that the test is about.
  await vi.waitUntil(async () => (await owner.read()).people.some(({ online }) => online));
  await owner.send('Shall we meet?');
  page.close();
  await vi.waitUntil(async () => !(await owner.read()).people.some(({ online }) => online));
  // Delivery to the open page did not count as reading. Only the explicit call with the message's
  // number clears the count.
  expect(await ada.read()).toMatchObject({ unreadCount: 1 });
  await ada.call('POST', '/read', { lastReadSeq: 1 });
  expect(await ada.read()).toMatchObject({ unreadCount: 0 });
});

test('a person whose only page is hidden is not online', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  const [hidden, shown] = [new TestStream(), new TestStream()];
  await hidden.open(`${tolva.url}/api/events?hidden=1`, ada.headers);
  // The first event proves that the hidden page is connected. Without this wait the person would
  // be offline simply because the connection was not there yet.
  await hidden.next(({ kind }) => kind === 'hello');
  const isOnline = async () => (await owner.read()).people.some(({ online }) => online);
  expect(await isOnline()).toBe(false);
  await shown.open(`${tolva.url}/api/events`, ada.headers);
  await vi.waitUntil(isOnline);
});

test('an answer interrupted by an engine restart can be retried', async () => {
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  await owner.send('slow', [owl]);
  await owner.send('hello', [owl]);
  // At this moment the slow answer is running and the other one is queued. The shared variable
  // must take the new engine so that the cleanup removes it.
  tolva = await tolva.restart();
  const again = new RoomClient(owner.roomId, tolva, {}, owner.id);
  const states = async () =>
    (await again.waitUntilIdle()).messages.map(({ text, turnState }) => turnState ?? text);
  // People's messages have no turn state and appear with their text. The interrupted answer counts
  // as failed, while the queued one survives the restart and is completed.
  expect(await states()).toEqual(['slow', 'hello', 'failed', 'done']);
  const failed = (await again.read()).messages.find(({ turnState }) => turnState === 'failed');
  await again.call('POST', `/turns/${failed?.turnId}/retry`);
  // The retried answer is placed at the end and the failed one is gone, so there are still four
  // entries.
  expect(await states()).toEqual(['slow', 'hello', 'done', 'done']);
});

test('shows an owner without a name in the language of each reader', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA]);
  const [ada] = guests as [RoomClient];
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const russian = { ...ada.headers, 'accept-language': 'ru' };
  // The derived object overrides only the headers and takes everything else from Ada's client,
  // which keeps its own language.
  const page = new RoomPage(tolva, Object.assign(Object.create(ada), { headers: russian }));
  await page.waitUntil(() => page.events.length > 0);
  await owner.send('hello', [owl]);
  const read = async (headers: Record<string, string>) => {
    const path = `/api/rooms/${ada.roomId}`;
    const { room } = (await tolva.call<{ room: SeenRoom }>('GET', path, undefined, headers)).body;
    // The owner's name appears as a member, as the owner of a bot and as the author of a message.
    // Reducing the three to a set must leave one, so all of them agree on the language.
    const names = [room.people[0]?.name, room.bots[0]?.ownerName, room.messages[0]?.authorName];
    return [...new Set(names)];
  };
  await owner.waitUntilIdle();
  expect(await read({})).toEqual(['Owner']);
  expect(await read(russian)).toEqual(['Владелец']);
  await page.waitUntil(() => page.list().some(({ turnState }) => turnState === 'done'));
  // Events without a message contribute nothing to the list.
  const receivedMessages = page.events.flatMap(
    ({ data }) => (data.message as SeenMessage | undefined) ?? [],
  );
  // An answer names the person who asked for it, and other messages name their author. Both must
  // be in the language of the open page.
  const names = receivedMessages.map(({ authorName, turnBy }) => turnBy ?? authorName);
  expect([...new Set(names)]).toEqual(['Владелец']);
  await page.close();
});

test('only an admin can find a removed member by name and add them again', async () => {
  const { owner, guests } = await openRoom(tolva, [ADA, 'bob@example.test']);
  const [ada, bob] = guests as [RoomClient, RoomClient];
  const find = async (member: RoomClient) => {
    const path = '/api/rooms/directory?q=ada';
    return (await member.person.call<{ items: { id: string }[] }>('GET', path)).body.items;
  };
  await owner.call('POST', `/participants/${ada.id}/revoke`);
  expect(await find(owner)).toMatchObject([{ kind: 'person', id: ada.id, name: 'Ada Lovelace' }]);
  // Bob is an ordinary member, so the search does not reveal to him who was removed.
  expect(await find(bob)).toEqual([]);
  expect((await owner.call('POST', '/participants', { kind: 'person', id: ada.id })).status).toBe(
    200,
  );
  // The owner, Bob and Ada again.
  expect((await ada.read()).people).toHaveLength(3);
  // People who left by themselves cannot be found any more.
  await ada.call('POST', `/participants/${ada.id}/revoke`);
  expect(await find(owner)).toEqual([]);
});

test('people with the same name differ in the first word, also after one of them has left', async () => {
  const emails = ['anna@example.test', 'anna.berg@example.test', 'Anna@example.org'];
  const { owner, guests } = await openRoom(tolva, [...emails, 'owner@example.test']);
  const [anna, berg, second] = guests as [RoomClient, RoomClient, RoomClient];
  const rename = (member: RoomClient, name: string) =>
    member.person.call('PUT', '/api/auth/name', { name });
  const readNames = async (member = owner) => (await member.read()).people.map(({ name }) => name);
  // The number goes after the first word, and the first holder of a word gets none: 'Anna', then
  // 'Anna2 Berg', then 'Anna3'. The guest called Owner collides with the room's unnamed owner.
  expect(await readNames()).toEqual(['Owner', 'Anna', 'Anna2 Berg', 'Anna3', 'Owner2']);
  // An invisible character makes no other name.
  await rename(second, 'An\u200bna Berg');
  // The zero-width space is kept in the shown name but ignored in the comparison, so the person
  // still gets a number.
  expect((await readNames())[3]).toBe('An\u200bna3 Berg');
  await rename(second, 'Владелец');
  // The unnamed owner is shown by this word to Russian readers, so taking it as a name counts as a
  // collision too.
  expect((await readNames())[3]).toBe('Владелец2');
  await rename(second, 'Anna');

  await anna.send('From the first one');
  await berg.send('From the other one');
  await owner.call('POST', `/participants/${anna.id}/revoke`);
  // The remaining people keep their numbers although the first Anna has left. Moving up would make
  // older messages seem to come from somebody else.
  expect(await readNames(berg)).toEqual(['Owner', 'Anna2 Berg', 'Anna3', 'Owner2']);
  const authors = (await owner.read()).messages.map(({ authorName }) => authorName);
  expect(authors).toEqual(['Anna', 'Anna2 Berg']);
  const path = '/api/rooms/directory?q=anna';
  const { items } = (await tolva.call<{ items: { name: string }[] }>('GET', path)).body;
  // The removed person is found as well, after the current members.
  expect(items.map(({ name }) => name)).toEqual(['Anna2 Berg', 'Anna3', 'Anna']);
});

test('a failed answer of a bot that has left the room cannot be repeated', async () => {
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  await owner.send('fail', [owl]);
  const failed = await readLastMessage(owner);
  expect(failed?.turnState).toBe('failed');
  await owner.call('POST', `/participants/${owl}/revoke`);
  expect((await readLastMessage(owner))?.turnState).toBe('stopped');
  // A stopped answer could normally be retried. Here retryTurn refuses because the bot is no
  // longer among those in the room.
  expect((await owner.call('POST', `/turns/${failed?.turnId}/retry`)).status).toBe(409);
});

test('a bot that its owner deletes disappears from open pages of the room', async () => {
  const { owner } = await openRoom(tolva, []);
  const [owl] = (await addBots(tolva, owner, ['Owl'])) as [string];
  const page = new RoomPage(tolva, owner);
  await page.waitUntil(() => page.events.length > 0);
  // The bot is hidden first and then deleted for good, which the test confirms with a flag, the
  // bot's name and a header.
  await tolva.call('PATCH', `/api/bots/${owl}`, { hidden: true });
  const certain = { acknowledgedIrreversible: true, confirmName: 'Owl' };
  const confirmation = { 'x-tolva-delete-confirm': '2-step' };
  await tolva.call('POST', `/api/tolva-bots/${owl}/delete-permanently`, certain, confirmation);
  // The open page learns of the deletion through an event, without asking for the room again.
  await page.waitUntil(() => page.events.some(({ name }) => name === 'room.participant'));
  expect((await owner.read()).bots).toEqual([]);
  await page.close();
});
