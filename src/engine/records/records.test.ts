/*
 * Feeds damaged copies of sample records to the normalizers and checks that no call throws. Each
 * row of `samples` pairs a normalizer with an input that has its nested parts filled in, and
 * `damage` walks that input and swaps one part at a time for one of `values`. What a normalizer
 * returns is not checked here; only an exception fails a test. Damage reaches just the fields that
 * a sample contains, so a field that a normalizer starts to read has to be added to its sample to
 * be covered.
 */
import { describe, expect, it } from 'vitest';
import { normalizeAccessRequest } from './accessRequest';
import { normalizeBot } from './bot';
import { asRecord } from './coerce';
import { normalizeComputerRows } from './computerRow';
import { normalizeConfig } from './config';
import { normalizeInvitation } from './invitation';
import { normalizeInvite } from './invite';
import { normalizeLease } from './lease';
import { normalizeListing } from './listing';
import { normalizeMessage } from './message';
import { normalizeAuthFlow, normalizeInstances } from './provider';
import { normalizeRedemption } from './redemption';
import { normalizeRoutine, normalizeRoutineRun } from './routine';
import { normalizeSubscriptions, normalizeSubscriptionTest } from './subscription';
import {
  normalizePlanUsage,
  normalizeServerLimits,
  normalizeUsageCaps,
  normalizeUsageReport,
} from './usage';

/** Every type of JSON value, and objects that break a careless conversion to text. */
const values: unknown[] = [
  null,
  0,
  -1.5,
  '',
  'text',
  true,
  [],
  [null, 1, 'a', [], {}, { id: 1 }],
  {},
  JSON.parse('{"toString": 1, "valueOf": 1, "constructor": null, "__proto__": [1]}'),
];

/**
 * Carries several common text fields at once, so that the same object can stand in for many kinds
 * of nested record. It is shared by reference between samples, so nothing may change it.
 */
const text = { id: 'x', name: 'n', label: 'l', title: 't', text: 't' };
/**
 * Has one entry for each optional part of a message, because a part that is absent here would
 * never be damaged. The bot sample contains this object too, so the same damage is also tried
 * inside a bot's `messages`.
 */
const message = {
  ...text,
  role: 'bot',
  card: { ...text, options: ['a'], routineRequest: { a: 1 } },
  widget: { root: { type: 'a', props: { a: 1 }, children: [{ type: 'b' }] } },
  html: { html: '<p>', title: 't' },
  app: { html: '<p>' },
  secret: { target: 'a' },
  signIn: { provider: 'a' },
  digest: { tools: [text], files: { changed: ['a'] }, memory: [{ path: 'a' }] },
  attachments: [{ path: 'a', mime: 'b' }],
  reactions: [{ emoji: '👍', by: 'you' }],
  handoff: { id: 'a', state: 'done', waitingOn: { kind: 'bot', name: 'b' } },
  threadRef: { botId: 'a', threadId: 'b' },
  comm: { withBotId: 'a' },
  roomRequest: { id: 'a', phase: 'request' },
  tool: { name: 'a', output: 'b' },
  from: text,
};
/**
 * Its `modelSelection` is used a second time as the entry of the bot's `fallback` list.
 */
const thread = { threadId: 't', modelSelection: { instanceId: 'a', model: 'b' }, title: 't' };

/**
 * Fields common to the four samples about sharing. The redeemed invitation holds them inside
 * `sponsorship`, so that the copying of nested fields to the top level is exercised as well.
 */
const share = {
  grant_id: 'g',
  sponsor_instance_id: 'a',
  allowed_models: [{ id: 'm', label: 'M' }, 'n'],
  cap_unit: 'usd',
  cap_amount: 1,
  cap_period: 'total',
  limit_label: '$1',
  share_contents_v3: { history_scope: 'fresh_only', action_logs: true },
};
const scopes = {
  files: { enabled: true, folders: ['~'] },
  apps: { enabled: true, allowed: ['a'] },
};

/**
 * Each row holds the name for the test title, the normalizer and the sample. Normalizers that
 * accept only a record are wrapped in `asRecord`, so they too can be given null, numbers or lists;
 * the usage report is wrapped to supply its second argument.
 */
const samples: [string, (value: unknown) => unknown, object][] = [
  ['a message', normalizeMessage, message],
  [
    'a bot',
    normalizeBot,
    {
      ...text,
      threadId: 't',
      tasks: [thread],
      messages: [message],
      fallback: [thread.modelSelection],
      projects: [text],
      toolsOff: ['a'],
      mcpServers: ['a'],
      liveOverride: { provider: 'fish' },
      approvalGrant: { threadId: 'a' },
      threadCounts: { open: 1 },
    },
  ],
  ['a routine', normalizeRoutine, { ...text, schedule: {} }],
  ['a routine run', normalizeRoutineRun, { ...text, routineId: 'r' }],
  ['computer rows', normalizeComputerRows, { rows: [{ botId: 'b', kind: 'vm', state: 'none' }] }],
  [
    'provider accounts',
    normalizeInstances,
    {
      instances: [
        {
          instanceId: 'a',
          snapshot: { state: 'a' },
          models: { options: [{ id: 'a', efforts: ['b'], variants: [{ id: 'c' }] }] },
          customHeaders: { headers: [text] },
          install: { command: { a: 'b' }, managed: text, server: { standalone: text } },
          authentication: { method: 'browser' },
        },
      ],
    },
  ],
  ['a provider sign-in', normalizeAuthFlow, { auth: { phase: 'waiting', output: ['a'] } }],
  [
    'the configuration',
    normalizeConfig,
    {
      live: text,
      tts: { fishSynthesis: { speed: 1 } },
      imageGen: { primary: { provider: 'a' } },
      videoGen: { connections: { a: true } },
      openaiCompat: { customHeaders: { headers: [text] } },
      opencodeGo: { providerKeys: ['A'] },
      browserEngine: { kind: 'engine' },
      host: { local: text },
      features: {},
      savedKeys: {},
      capabilities: { craftWrapperPath: 'a' },
    },
  ],
  [
    'a usage report',
    (value) => normalizeUsageReport(value, 'bot'),
    { groups: [text], total: text },
  ],
  [
    'usage limits',
    normalizeUsageCaps,
    { bots: { a: {} }, env: { server: ['a'], values: {} }, caps: [{}] },
  ],
  [
    'subscription usage',
    normalizePlanUsage,
    { accounts: [{ id: 'a', weekly: { usedPercent: 1 } }] },
  ],
  [
    'an invitation to a shared bot',
    normalizeInvitation,
    { ...share, summary_lines: ['a', {}], allow_owner_bridge: true, computer_scopes: scopes },
  ],
  [
    'a redeemed invitation',
    (value) => normalizeRedemption(asRecord(value)),
    { sponsorship: share },
  ],
  ['the lease of a shared bot', normalizeLease, { ...share, budget_cap_usd: 1, external_url: 'a' }],
  [
    'an invite created by the owner',
    normalizeInvite,
    { ...share, grants: [{ used_amount: 1 }], expires_at: 1 },
  ],
  ['an access request', normalizeAccessRequest, { created_at: 1, message: 'm' }],
  [
    'a showcase listing',
    normalizeListing,
    { badge: 'b', examples: [{ prompt: 'a', answer: 'b' }], use_cases: ['a', { prompt: 'b' }] },
  ],
  [
    'the subscriptions that pay for guests',
    (value) => normalizeSubscriptions(asRecord(value)),
    { items: [{ instance_id: 'a', status: 'ok', quota: { status: 'ok', resets_at: 1 } }] },
  ],
  [
    'the test result of a subscription',
    (value) => normalizeSubscriptionTest(asRecord(value)),
    { status: 'ok', works: false, reason: 'offline', result: 'ok', quota: { remaining_pct: 1 } },
  ],
  ['server limits', normalizeServerLimits, { limits: { maxBots: 1 } }],
];

/** Yields copies of the sample in which one part, at any depth, is replaced by `value`. */
function* damage(sample: unknown, value: unknown): Generator<unknown> {
  // Comes first so that the sample as a whole is replaced too. In the recursive calls the same
  // line replaces a single field or list item.
  yield value;
  // A text, number, boolean or null has no parts to descend into. Null needs its own check because
  // its `typeof` is "object" and `Object.entries` would throw on it.
  if (typeof sample !== 'object' || sample === null) return;
  for (const [key, part] of Object.entries(sample)) {
    for (const damaged of damage(part, value)) {
      // Builds a new container on every level instead of writing into the sample, because samples
      // share objects and damage would otherwise leak into later cases. For { a: { b: 1 } } and
      // null, the results are null, { a: null } and { a: { b: null } }. List keys arrive as text,
      // hence `Number(key)`.
      yield Array.isArray(sample)
        ? sample.with(Number(key), damaged)
        : { ...sample, [key]: damaged };
    }
  }
}

describe('records with damaged fields', () => {
  it.each(samples)('never throw while the client reads %s', (_name, normalize, sample) => {
    for (const value of values) {
      // The number of copies equals the number of parts, counting the sample itself. The access
      // request has two fields, so it gives 3 copies for each value and 30 calls for the ten
      // values.
      for (const damaged of damage(sample, value)) {
        // The damaged input serves as the failure message, since the test title names only the
        // kind of record.
        expect(() => normalize(damaged), JSON.stringify(damaged)).not.toThrow();
      }
    }
  });
});
