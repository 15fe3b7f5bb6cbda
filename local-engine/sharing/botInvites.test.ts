/*
 * Checks the life of an invitation, from its settings and codes to redemption and revocation, by
 * calling the HTTP API as the owner, as guests and as visitors who have not signed in. The tests
 * share one `lending` variable, which is started anew before each of them: `invite` creates an
 * invitation, `redeem` lets a guest join, and `lend` returns an invitation that is already taken.
 * Within a test the calls build on each other, because seats, clock, sign-up setting and
 * revocations persist until its end. Refusals are mostly recognised by their error code, so a
 * renamed code breaks these tests.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Guest, Lending } from './testSharing';

let lending: Lending;
// A new start per test is needed because tests move the clock, close the sign-up and use up the
// allowed guesses. With a shared instance the results would depend on the order of the tests.
beforeEach(async () => {
  lending = await Lending.start();
});
afterEach(() => lending.remove());

/**
 * A day in milliseconds, 86,400,000, which fits both the engine's clock and the difference between
 * `expires_at` and `Date.now()`.
 */
const DAY = 24 * 3600_000;
type Json = Record<string, unknown>;

/**
 * Returns just the first row, so callers create a single invitation before they use it. Without
 * any invitation the result is undefined, which is why they read it with `?.`.
 */
const dashboard = async () =>
  (await lending.tolva.call<{ rows: Json[] }>('GET', '/api/bot-invites/sponsor/dashboard')).body
    .rows[0];

/**
 * Serves both as the request and as the expected answer, so a setting that is lost or changed on
 * the way fails the comparison. createInvite adds further fields to the computer terms;
 * toMatchObject tolerates extra keys in objects, but not extra elements in arrays.
 */
const scopes = {
  version: 1,
  files: { enabled: true, access: 'read_only', folders: [] },
  browser: { enabled: true, mode: 'browse' },
  apps: { enabled: false, allowed: [], free_terminal: false },
  local_ai_subscriptions: { enabled: false },
  approval_mode: 'ask_before_changes',
  always_closed: ['passwords', 'keys', 'file_delete'],
};

/** What the client sends for each tier if the owner changes no other setting. */
const tiers = [
  {
    trust_tier: 'family_full',
    history_scope: 'full_history',
    usd: [null, 'monthly'],
    seats: 5,
    days: null,
    knowledge: true,
    more: { allow_owner_bridge: true, allow_shared_files: true, computer_scopes: scopes },
  },
  {
    trust_tier: 'team_office',
    history_scope: 'profile_only',
    usd: [20, 'monthly'],
    seats: 5,
    days: null,
    knowledge: true,
    more: { allow_owner_bridge: false, allow_shared_files: true },
  },
  {
    trust_tier: 'client_scoped',
    history_scope: 'fresh_only',
    usd: [10, 'total'],
    seats: 1,
    days: 30,
    knowledge: true,
    more: { allow_owner_bridge: false, allow_shared_files: false },
  },
  {
    trust_tier: 'public_sealed',
    history_scope: 'fresh_only',
    usd: [15, 'total'],
    seats: 20,
    days: 30,
    knowledge: false,
    more: { publish_to_marketplace: false },
  },
] as const;

/**
 * For each way to pay for the model, `asked` holds what is sent and `read` what the dashboard has
 * to show in addition. The sponsor route ignores the tier's dollar amount and uses its own token
 * budget.
 */
const routes = {
  sponsor: () => ({
    asked: {
      cap_unit: 'tokens',
      cap_amount: 5_000_000,
      cap_period: 'monthly',
      sponsor_quota_stop_pct: 70,
    },
    read: { routing_mode: 'sponsor_subscription', limit_label: '5M tokens', model_label: 'Priced' },
  }),
  // A null amount yields no expected label: family_full sends null and leaves `limit_label`
  // unchecked, while team_office sends 20 and expects "$20". The two undefined fields are dropped
  // when the body is turned into JSON.
  pool: ([amount, period]: readonly [number | null, string]) => ({
    asked: {
      routing_mode: 'managed_pool',
      sponsor_instance_id: undefined,
      allowed_model_id: undefined,
      cap_unit: 'usd',
      cap_amount: amount,
      cap_period: period,
      sponsor_quota_stop_pct: null,
    },
    read: {
      routing_mode: 'managed_pool',
      ...(amount !== null && { limit_label: `$${amount}` }),
      model_label: 'Tolva Starter',
    },
  }),
};

// Crosses the four tiers with both routes, which gives eight cases. `as const` keeps `route` a
// literal type, so that it can index `routes`.
test.each(
  tiers.flatMap((tier) => [
    { ...tier, route: 'sponsor' as const },
    { ...tier, route: 'pool' as const },
  ]),
)('an invitation keeps all its settings: $trust_tier, model route "$route"', async (wanted) => {
  // Has to come before the invitation: createInvite refuses the pool route with
  // ERR_POOL_UNAVAILABLE as long as readAllowance finds nothing.
  await lending.tolva.call('POST', '/__control', { do: 'starter', allowance: {} });
  const { trust_tier, history_scope, days, knowledge, more, seats, route, usd } = wanted;
  const { asked, read } = routes[route](usd);
  const hasLogs = history_scope === 'full_history';
  const invite = await lending.invite({
    trust_tier,
    history_scope,
    include_action_logs: hasLogs,
    include_knowledge: knowledge,
    max_redemptions: seats,
    ...(days === null ? { expires_at: null } : { duration_days: days, expires_at: undefined }),
    capability_overrides: more,
    ...asked,
  });
  // Three fixed letters, then four and two characters: newInviteCode cuts its random part after
  // seven characters, the hyphen included.
  expect(invite.code).toMatch(/^TLV-[A-Z0-9]{4}-[A-Z0-9]{2}$/);
  // The token consists of 18 random bytes in base64url, which makes 24 characters. The range from
  // 4 to 200 is the one that requireInviteByCode accepts.
  expect(invite.invite_url).toMatch(/^http:\/\/127\.0\.0\.1:\d+\/i\/[\w-]{4,200}$/);
  // Takes the three routing fields out of `asked`, so that only the budget fields are compared
  // with the row. The placeholders give both routes the same keys, since the sponsor route has
  // none of the three in `asked`.
  const {
    routing_mode: _,
    sponsor_instance_id: __,
    allowed_model_id: ___,
    ...cap
  } = {
    routing_mode: '',
    sponsor_instance_id: '',
    allowed_model_id: '',
    ...asked,
  };
  const row = await dashboard();
  // Where a tier does not mention the owner bridge, as public_sealed does not, the expected value
  // is false, not a missing field. The scopes are expected only for the tier that sends them,
  // because spreading false adds nothing.
  expect(row).toMatchObject({
    invite_id: invite.invite_id,
    status: 'active',
    trust_tier,
    history_scope,
    include_action_logs: hasLogs,
    include_knowledge: knowledge,
    max_redemptions: seats,
    invite_used_amount: 0,
    snapshot: { name: 'Tolva' },
    allow_owner_bridge: 'allow_owner_bridge' in more && more.allow_owner_bridge,
    ...('computer_scopes' in more && { computer_scopes: scopes }),
    ...cap,
    ...read,
  });
  // Rounding absorbs the time that passes between the creation and this line: slightly less than
  // 30 days still counts as 30.
  const term = days === null ? null : Math.round((Number(row?.expires_at) - Date.now()) / DAY);
  expect(term).toBe(days);
});

// Each case changes otherwise valid settings just enough to cause one refusal. A missing amount
// has its own code, unlike zero or a text. The pool case relies on no starter allowance having
// been set up here.
test.each([
  ['ERR_CAP_AMOUNT_REQUIRED', { cap_amount: null }],
  ['ERR_INVALID_CAP_AMOUNT', { cap_amount: 0 }],
  ['ERR_INVALID_CAP_AMOUNT', { cap_amount: 'many' }],
  ['ERR_INVALID_INVITE_TOTAL_CAP', { invite_total_cap: -1 }],
  ['ERR_INVALID_QUOTA_STOP_PCT', { sponsor_quota_stop_pct: 99 }],
  ['ERR_POOL_UNAVAILABLE', { routing_mode: 'managed_pool', cap_unit: 'usd', cap_amount: 5 }],
  ['ERR_PRICE_UNKNOWN', { cap_unit: 'usd', allowed_model_id: 'odd', allowed_models: [] }],
  ['ERR_MODEL_NOT_ALLOWED', { sponsor_instance_id: 'sponsor:another' }],
])('rejects invalid invitation settings with %s', async (code, changes) => {
  await expect(lending.invite(changes)).rejects.toThrow(code);
});

test('returns the reason why an invitation cannot be used', async () => {
  const { guest, tolva } = lending;
  const preview = async (code: unknown, who = guest) =>
    (await who.call('GET', `/api/bot-invites/preview?code=${code}&lang=en`)).body;
  const act = (invite: Json, action: string) =>
    tolva.call('POST', `/api/bot-invites/${invite.invite_id}/${action}`, {});
  // `lend` leaves no free seat. The guest who holds the seat can still open the preview, while a
  // second person is told that the invitation is exhausted.
  const { invite } = await lending.lend({ duration_days: 7 });
  const bob = new Guest(tolva, 'bob@example.test');
  expect(await preview(invite.code)).toMatchObject({ preview: { bot_name: 'Tolva' } });
  expect(await preview(invite.code, bob)).toMatchObject({ code: 'ERR_INVITE_EXHAUSTED' });

  // This invitation keeps a free seat, so the following refusals come from its status or its age
  // and not from the number of guests.
  const open = await lending.invite({ duration_days: 7 });
  const token = String(open.invite_url).split('/').at(-1);
  expect(await preview(token, bob)).toMatchObject({ ok: true });
  await act(open, 'pause');
  expect(await preview(token, bob)).toMatchObject({ code: 'ERR_INVITE_PAUSED' });
  await act(open, 'resume');
  // The term is 7 days from the creation, so 8 days lead past its end. The invitation was resumed
  // before, which leaves expiry as the sole reason.
  tolva.engine.clock.advance(8 * DAY);
  expect(await preview(token, bob)).toMatchObject({ code: 'ERR_INVITE_EXPIRED' });
  // The invitation is now both expired and revoked. requireOpenInvite looks at the revocation
  // first, so that reason wins.
  await act(open, 'revoke');
  expect(await preview(token, bob)).toMatchObject({ code: 'ERR_INVITE_REVOKED' });
  // The first text has the form of a code but belongs to no invitation. The second contains a
  // space and is too short, so it fails the pattern before any lookup.
  expect(await preview('TLV-AAAA-AA')).toMatchObject({ code: 'ERR_INVITE_NOT_FOUND' });
  expect(await preview('a b')).toMatchObject({ code: 'ERR_INVALID_CODE' });
});

test('accepts an invite code with or without hyphens, with spaces and in lower case', async () => {
  const { code, invite_url } = await lending.invite();
  // For a code like TLV-AB12-CD this gives "tlvab12cd", and `spoken` becomes "tlv ab12 cd". The
  // link token goes through unchanged, because it is case-sensitive and must not be normalized.
  const plain = String(code).replace(/-/g, '').toLowerCase();
  const spoken = `${plain.slice(0, 3)} ${plain.slice(3, 7)} ${plain.slice(7)}`;
  const token = String(invite_url).split('/i/')[1];
  for (const words of [code, plain, spoken, token]) {
    const path = `/api/bot-invites/preview?code=${encodeURIComponent(String(words))}`;
    expect((await lending.guest.call('GET', path)).body).toMatchObject({ ok: true });
  }
});

test('limits the number of guessed invite codes', async () => {
  // Starts at 10 so that each number has two digits and every guess has the form of a real code.
  const guess = (index: number) =>
    lending.guest.call('GET', `/api/bot-invites/preview?code=TLV-AAAA-${10 + index}`);
  const codes = [];
  // The guesses run one after another because their order matters: the 20th, at index 19, still
  // gets the ordinary answer, and the 21st is refused by the limit.
  for (let index = 0; index < 21; index++) codes.push((await guess(index)).body.code);
  expect(codes.slice(19)).toEqual(['ERR_INVITE_NOT_FOUND', 'ERR_RATE_LIMITED']);
});

test('redeeming twice returns the same bot, and ten guests at once get only the free seats', async () => {
  const invite = await lending.invite({ max_redemptions: 2 });
  // The awaits in the array run from left to right, so the second redemption starts when the first
  // one is complete.
  const [first, again] = [await lending.redeem(invite), await lending.redeem(invite)];
  expect(again).toMatchObject({ grant_id: first.grant_id, redeemer_bot_id: first.redeemer_bot_id });
  // Another claim id does not make the same person a new guest: the bot stays the same and no
  // second seat is used.
  const other = await lending.redeem(invite, lending.guest, 'clm_other');
  expect(other.redeemer_bot_id).toBe(first.redeemer_bot_id);

  const people = Array.from({ length: 10 }, (_, index) => `guest${index}@example.test`);
  // Sends all ten redemptions at once, so that they compete for the seat. Of the two seats one is
  // taken, hence exactly one success; if the repeated redemptions above had used a seat, there
  // would be none.
  const taken = await Promise.all(
    people.map((email) => lending.redeem(invite, new Guest(lending.tolva, email))),
  );
  expect(taken.filter(({ ok }) => ok)).toHaveLength(1);
});

test('a later invitation to the same bot continues the existing conversation', async () => {
  const { taken } = await lending.lend();
  await lending.ask('Hello', { text: 'Good day.' });
  const renewed = await lending.redeem(await lending.invite(), lending.guest, 'clm_renewal');
  expect(renewed.redeemer_bot_id).toBe(taken.redeemer_bot_id);
  // The bot and its messages stay, but the access is a new grant. The lease has to name that
  // grant, so that later use runs under the newer invitation.
  expect(renewed.grant_id).not.toBe(taken.grant_id);
  expect((await lending.readMessages()).map(({ text }) => text)).toEqual(['Hello', 'Good day.']);
  expect(await lending.guest.lease()).toMatchObject({ grant_id: renewed.grant_id });
});

test('a guest cannot lend a lent bot, and an owner cannot redeem their own invitation', async () => {
  const { invite, taken } = await lending.lend();
  const { guest, tolva } = lending;
  // The bot does stand in the guest's own workspace, so requireBot finds it. The refusal comes
  // from the grant that links this bot to the guest.
  const on = await guest.call('POST', '/api/bot-invites', {
    sponsor_bot_id: taken.redeemer_bot_id,
    trust_tier: 'family_full',
    sponsor_instance_id: 'practice',
    allowed_model_id: 'practice-1',
    cap_amount: 1000,
  });
  expect(on.body.code).toBe('ERR_NOT_YOUR_BOT');
  const own = { code: invite.code, claim_id: 'clm_own' };
  const redeemed = await tolva.call('POST', '/api/bot-invites/redeem', own);
  expect(redeemed.body.code).toBe('ERR_OWN_INVITE');
});

test('a new person can sign up through an invite link until it is revoked', async () => {
  const invite = await lending.invite();
  const { tolva } = lending;
  tolva.engine.settings.isSignUpOpen = false;
  const page = await fetch(String(invite.invite_url));
  // Keeps only the name and value of the cookie, without attributes. Node's fetch does not store
  // cookies, so the test has to pass it on itself.
  const cookie = page.headers.get('set-cookie')?.split(';')[0] ?? '';
  const start = async (email: string, headers = {}) =>
    (await tolva.call('POST', '/api/auth/email/start', { email }, headers)).body;
  expect(await start('eve@example.test')).toMatchObject({ code: 'invitation_needed' });
  expect(await start('bob@example.test', { cookie })).toMatchObject({ ok: true });
  const answer = { email: 'bob@example.test', code: tolva.readMailedCode() };
  const signedIn = await tolva.call('POST', '/api/auth/email/verify', answer, { cookie });
  expect(signedIn.status).toBe(200);
  await tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  // Uses an address without an account, since the question is whether a new person gets in. The
  // cookie is the same as before, so the invitation must be checked again at each start and not
  // only when the link is opened.
  expect(await start('carl@example.test', { cookie })).toMatchObject({ code: 'invitation_needed' });
});

test('an invite code entered before the sign-in allows a sign-up or returns why it is invalid', async () => {
  const { tolva } = lending;
  tolva.engine.settings.isSignUpOpen = false;
  const invite = await lending.invite({ max_redemptions: 1 });
  // The address separates the callers for the guess limit. The guesses at the end use another one,
  // so that the earlier previews do not count towards their 20.
  const previewInvite = (code: unknown, address = '192.0.2.7') =>
    tolva.call('GET', `/api/cloud-auth/invite?code=${code}`, undefined, {
      'x-forwarded-for': address,
    });
  const found = await previewInvite(String(invite.code).toLowerCase());
  expect(found.body).toEqual({ ok: true });
  const cookie = found.headers.get('set-cookie')?.split(';')[0] ?? '';
  const asked = await tolva.call(
    'POST',
    '/api/auth/email/start',
    { email: 'bob@example.test' },
    { cookie },
  );
  expect(asked.status).toBe(200);

  // Takes the only seat. After the revocation below both reasons apply, and the revocation is
  // reported.
  await lending.redeem(invite);
  expect((await previewInvite(invite.code)).body.code).toBe('ERR_INVITE_EXHAUSTED');
  await tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  const refused = await previewInvite(invite.code);
  expect(refused.body.code).toBe('ERR_INVITE_REVOKED');
  // A refused invitation must not hand out the cookie that permits a sign-up.
  expect(refused.headers.get('set-cookie')).toBeNull();
  // Passed on as it stands, this text would fail the pattern in requireInviteByCode because of its
  // slashes and give ERR_INVALID_CODE. This route has to answer that there is no such invitation.
  expect((await previewInvite('/g/nowhere')).body.code).toBe('ERR_INVITE_NOT_FOUND');
  const codes = [];
  for (let guess = 10; guess < 31; guess++) {
    codes.push((await previewInvite(`TLV-AAAA-${guess}`, '192.0.2.8')).body.code);
  }
  expect(codes.slice(19)).toEqual(['ERR_INVITE_NOT_FOUND', 'ERR_RATE_LIMITED']);
});

test('a guest whose access was revoked cannot take another seat of the same invitation', async () => {
  const { taken, invite } = await lending.lend({ max_redemptions: 5 });
  const { tolva } = lending;
  const [bob, other] = [
    new Guest(tolva, 'bob@example.test'),
    new Guest(tolva, 'ada+2@example.test'),
  ];
  // Bob has to join before the revocation, because afterwards the invitation admits no new people.
  expect((await lending.redeem(invite, bob)).ok).toBe(true);
  expect((await dashboard())?.shut_to_new).toBe(false);
  await tolva.call('POST', `/api/bot-invites/grants/${taken.grant_id}/revoke`, {});
  expect((await dashboard())?.shut_to_new).toBe(true);
  // Only two of five seats were ever taken, so the refusal comes from isClosedToNewGuests, which
  // finds a grant revoked by the owner. Bob may still redeem again, as he is already a guest.
  expect((await lending.redeem(invite, other)).code).toBe('ERR_INVITE_REVOKED');
  expect((await lending.redeem(invite, bob, 'again')).ok).toBe(true);
});

test('before the sign-in, an invite link shows its bot and host, a short code does not', async () => {
  const { tolva } = lending;
  const previewInvite = async (words: unknown) =>
    (await tolva.call('GET', `/api/cloud-auth/invite?code=${words}`)).body;
  const tokenOf = ({ invite_url }: { invite_url?: unknown }) => String(invite_url).split('/i/')[1];
  const snapshot = { name: 'Mira' };
  // The invitation without a host has to come first. createInvite saves a given name for the
  // account and uses it for later invitations, so after "Anna" the host here would no longer be
  // null.
  const nameless = await lending.invite({ snapshot, sponsor_display_name: undefined });
  expect(await previewInvite(tokenOf(nameless))).toEqual({
    ok: true,
    bot: { title: 'Mira', host: null },
  });
  const invite = await lending.invite({ snapshot, sponsor_display_name: 'Anna' });
  expect(await previewInvite(tokenOf(invite))).toEqual({
    ok: true,
    bot: { title: 'Mira', host: 'Anna' },
  });
  // describeInviteLink returns the names only if the text equals the token. For the short code the
  // answer contains no `bot` at all.
  expect(await previewInvite(invite.code)).toEqual({ ok: true });
  await tolva.call('POST', `/api/bot-invites/${invite.invite_id}/revoke`, {});
  expect(await previewInvite(tokenOf(invite))).not.toHaveProperty('bot');
});

// The terms are used twice, as settings of the invitation and as the part that the preview must
// repeat.
test.each([
  ['a client', { trust_tier: 'client_scoped' }, 'gift'],
  ['the public', { trust_tier: 'public_sealed' }, 'rent'],
])('a bot lent to %s has the matching share kind', async (_, terms, kind) => {
  const { guest } = lending;
  const invite = await lending.invite(terms);
  const path = `/api/bot-invites/preview?code=${invite.code}`;
  expect((await guest.call('GET', path)).body.preview).toMatchObject(terms);
  await lending.redeem(invite);
  expect(await guest.lease()).toMatchObject({ share_kind: kind });
});

test('an invitation says what is lent on the owner’s computer, and nothing about the guest’s', async () => {
  const preview = async (overrides: Json) => {
    const invite = await lending.invite({ capability_overrides: overrides });
    const path = `/api/bot-invites/preview?code=${invite.code}`;
    return (await lending.guest.call<{ preview: Json }>('GET', path)).body.preview;
  };
  // toMatchObject compares arrays in full length, so the single line also proves that no line
  // about the guest's computer is shown.
  expect(await preview({ allow_owner_bridge: true, computer_scopes: scopes })).toMatchObject({
    summary_lines: ['With the bot · Chat'],
    computer_scopes: scopes,
  });
  expect(await preview({})).toMatchObject({
    summary_lines: ['With the bot · Chat', 'This computer · access off'],
  });
});

test('shows the same end date before and after a guest accepts the bot', async () => {
  const { guest, tolva } = lending;
  const invite = await lending.invite({ duration_days: 7 });
  const read = async () => {
    const path = `/api/bot-invites/preview?code=${invite.code}`;
    return (await guest.call<{ preview: { summary_lines: string[] } }>('GET', path)).body.preview
      .summary_lines[0];
  };
  // Remembers the line from before the redemption, to compare it with the one shown three days
  // after it.
  const first = await read();
  expect(first).toMatch(/^With the bot · Chat · until \w+ \d+, \d{4}$/);
  await lending.redeem(invite);
  // Three of the seven days pass, so the invitation is still valid. An end date counted from the
  // current time would have moved by now.
  tolva.engine.clock.advance(3 * DAY);
  expect(await read()).toBe(first);
  const [bot] = (await guest.bots()).filter(({ shared }) => shared);
  expect(bot?.shared).toMatchObject({ expires_at: (await guest.lease()).expires_at });
});

test('uses the owner’s name from an invitation in the showcase as well', async () => {
  const entry = { source_bot_id: lending.botId, title: 'Helper', tagline: 'Helps' };
  const publish = async () =>
    (await lending.tolva.call<{ listing: Json }>('POST', '/api/marketplace/listings', entry)).body
      .listing.creator_display_name;
  // Must run before the first invitation, because it shows the name that applies while the owner
  // has not chosen one.
  expect(await publish()).toBe('Owner');
  await lending.invite({ sponsor_display_name: ' Ben ' });
  // This invitation brings no name of its own. createInvite saves a name only if one is given, so
  // "Ben" has to survive, without the surrounding spaces.
  await lending.invite();
  expect(await publish()).toBe('Ben');
});
