// @vitest-environment jsdom
import { describe, expect, it } from 'vitest';
import {
  approvalChangeRefusal,
  browserReadiness,
  effectiveApprovalMode,
  effectiveSurface,
  localComputerReadiness,
  surfaceBlocked,
  surfaceChangeRefusal,
  surfaceReady,
} from './computerGuards';
import type { EngineConfig, ProviderInstance } from './records/providerTypes';
import type { Bot, ComputerRow, Thread } from './records/types';

/**
 * The casts let a case give only the fields that it depends on. The guards see all the others as
 * missing.
 */
const botWith = (fields: Partial<Bot> = {}) =>
  ({ id: 'b', tasks: [], ...fields }) as unknown as Bot;
const threadWith = (fields: Partial<Thread> = {}) => ({ threadId: 't', ...fields }) as Thread;
const modelWith = (capabilities: ProviderInstance['capabilities']) =>
  ({ capabilities }) as ProviderInstance;
const rowWith = (fields: Partial<ComputerRow>) => ({ botId: 'b', ...fields }) as ComputerRow;

describe('effective settings', () => {
  // A bot's `off` becomes the surface `chat`. The empty thread in the third row falls back to the
  // bot, while in the last row the thread wins even though its surface has the source `auto`.
  it.each([
    [{}, undefined, 'auto'],
    [{ computer: 'off' }, undefined, 'chat'],
    [{ computer: 'vm' }, {}, 'vm'],
    [{ computer: 'vm' }, { surface: 'local', surfaceSource: 'auto' }, 'local'],
  ] as const)('surface of the bot %j with the thread %j: %s', (bot, thread, surface) => {
    expect(effectiveSurface(botWith(bot), thread && threadWith(thread))).toBe(surface);
  });

  // Each row adds the next stronger source: the default `full`, the bot's `autoApprove`, the bot's
  // mode, the thread's `autoApprove` and the thread's mode. In the fourth, the thread's flag alone
  // turns the bot's `ask` into `auto`.
  it.each([
    [{}, {}, 'full'],
    [{ autoApprove: true }, {}, 'auto'],
    [{ approvalMode: 'ask', autoApprove: true }, {}, 'ask'],
    [{ approvalMode: 'ask' }, { autoApprove: true }, 'auto'],
    [{ approvalMode: 'ask' }, { approvalMode: 'edits', autoApprove: true }, 'edits'],
  ] as const)('approval mode of the bot %j with the thread %j: %s', (bot, thread, mode) => {
    expect(effectiveApprovalMode(botWith(bot), threadWith(thread))).toBe(mode);
  });
});

describe('browser readiness', () => {
  const engine = { kind: 'engine', myChrome: false } as const;

  // The first two rows fix the order of the checks. A browser switched off in the features is
  // blocked even while it installs, and a running install is pending although the engine kind is
  // still `unavailable`. An empty configuration counts as having no engine.
  it.each([
    [{ features: { browser: false }, browserEngine: { installing: true } }, 'blocked'],
    [{ browserEngine: { kind: 'unavailable', installing: true } }, 'pending'],
    [{ browserEngine: { ...engine, noChrome: true } }, 'blocked'],
    [{}, 'blocked'],
    [{ browserEngine: engine }, 'ready'],
  ])('with the configuration %j is %s', (config, state) => {
    const readiness = browserReadiness(botWith(), undefined, config as unknown as EngineConfig);
    // The label is not compared, so these rows hold whatever its wording is.
    expect(readiness).toMatchObject({ state, available: state === 'ready' });
  });

  it('is blocked by a model or a bot without browser tools', () => {
    const config = { browserEngine: engine } as unknown as EngineConfig;
    const states = [
      browserReadiness(botWith(), modelWith({ browserMcp: false }), config),
      browserReadiness(botWith({ toolsOff: ['browser'] }), undefined, config),
    ].map(({ state }) => state);
    expect(states).toEqual(['blocked', 'blocked']);
  });

  // Both calls pass a null configuration, so the error alone decides between the two states.
  it('is unknown after a failed check and pending before the first', () => {
    expect(browserReadiness(botWith(), undefined, null, 'No answer').state).toBe('unknown');
    expect(browserReadiness(botWith(), undefined, null, null).state).toBe('pending');
  });
});

describe('readiness of this computer', () => {
  const readyRow = rowWith({ kind: 'auto', autoKind: 'local', state: 'ready' });

  // The labels are expected in English although the guards pass Russian text to `translate`, so
  // these rows also depend on the language that is active in the test. An `auto` row is judged by
  // its `autoKind`: `browser` gives unknown and none at all gives blocked. A ready `cloud` row
  // says nothing about this computer.
  it.each([
    [{ kind: 'local', state: 'ready' }, 'ready', 'Done'],
    [{ kind: 'local', state: 'starting' }, 'pending', 'Starting…'],
    [{ kind: 'local', state: 'asleep' }, 'pending', 'Computer is asleep'],
    [{ kind: 'local', state: 'unreachable' }, 'blocked', 'Unavailable'],
    [{ kind: 'local', state: 'none' }, 'unknown', 'Computer readiness is not confirmed'],
    [{ kind: 'auto', autoKind: 'browser' }, 'unknown', 'This Mac’s screen isn’t checked yet'],
    [{ kind: 'auto' }, 'blocked', 'This computer’s display driver is not connected'],
    [{ kind: 'cloud', state: 'ready' }, 'unknown', 'Computer readiness is not confirmed'],
  ] as const)('with the computer row %j is %s', (row, state, label) => {
    // The explicit `false` keeps the default from looking at the page's host, and `full` keeps the
    // approval mode from blocking anything.
    const readiness = localComputerReadiness(rowWith(row), undefined, 'full', null, false);
    expect(readiness).toEqual({ state, label, available: state === 'ready' });
  });

  it('has different labels for a failed check and a missing row', () => {
    const labels = ['No answer', null].map(
      (error) => localComputerReadiness(undefined, undefined, 'full', error, false).label,
    );
    expect(labels).toEqual([
      'Could not check computer readiness',
      'Computer readiness is not confirmed',
    ]);
  });

  // The sleeping computer gets the app label although its model has no computer access, because
  // the cloud check comes before the model check. A ready computer passes the cloud check, and
  // only then does the model block it.
  it('requires the desktop app on the cloud page unless the computer is ready', () => {
    const withoutComputerAccess = modelWith({ localComputerMcp: false });
    const asleep = rowWith({ kind: 'local', state: 'asleep' });
    expect(localComputerReadiness(asleep, withoutComputerAccess, 'full', null, true).label).toBe(
      'Only in the Tolva app on Mac',
    );
    expect(localComputerReadiness(readyRow, undefined, 'full', null, true).state).toBe('ready');
    expect(localComputerReadiness(readyRow, withoutComputerAccess, 'full', null, true).state).toBe(
      'blocked',
    );
  });

  // The cloud argument is left to its default. That does not matter here, since a ready local row
  // passes the cloud check on any page.
  it('is blocked for a model that needs full access until it is granted', () => {
    const model = modelWith({ localComputerMcp: 'full-access' });
    expect(localComputerReadiness(readyRow, model, 'ask').state).toBe('blocked');
    expect(localComputerReadiness(readyRow, model, 'full').state).toBe('ready');
  });
});

describe('changing the surface', () => {
  const ready = surfaceReady('Done');
  const noBrowser = surfaceBlocked('No browser');
  const noComputer = surfaceBlocked('No computer');
  const pinned = { surface: 'browser', surfaceSource: 'user' } as const;

  // Null means that the change is allowed. The second and third rows differ only in the source: a
  // thread surface without one counts as pinned, one with `auto` does not. A thread in `auto` mode
  // does not stop its bot from moving to `local`, and a busy bot does not stop its thread.
  it.each([
    ['bot', 'chat', {}, pinned, /^This thread has its own pinned workspace/],
    ['bot', 'chat', {}, { surface: 'browser' }, /^This thread has its own pinned workspace/],
    ['bot', 'chat', {}, { surface: 'browser', surfaceSource: 'auto' }, null],
    ['thread', 'chat', {}, {}, /^A single thread can use/],
    ['bot', 'local', { approvalMode: 'auto' }, {}, /^First explicitly choose Ask or Full access/],
    ['thread', 'local', {}, { approvalMode: 'auto' }, /^First explicitly choose/],
    ['bot', 'local', {}, { approvalMode: 'auto' }, null],
    ['bot', 'vm', { busy: true, browser: false }, {}, /browser access cannot be changed/],
    ['bot', 'chat', { busy: true, browser: false }, {}, null],
    ['bot', 'vm', { busy: true }, {}, null],
    ['thread', 'browser', {}, { busy: true }, /^Wait for the current action in this thread/],
    ['thread', 'auto', { busy: true }, {}, null],
  ] as const)(
    'sets the %s to %s, bot %j, thread %j: refusal %s',
    (scope, surface, bot, thread, refusal) => {
      // Both places are passed as ready, so a refusal here can come only from the scope, the pin,
      // the approval mode or a busy state.
      const answer = surfaceChangeRefusal(
        botWith(bot),
        threadWith(thread),
        surface,
        ready,
        ready,
        scope,
      );
      if (refusal) expect(answer).toMatch(refusal);
      else expect(answer).toBeNull();
    },
  );

  it('refuses a surface that is not ready, with the reason, and allows the others', () => {
    // Without a thread and with a bot in the default mode `full`, readiness alone decides. The
    // refusal is the label of the place itself, and `cloud`, `vm` and `auto` are not checked for
    // readiness.
    const answers = (['browser', 'local', 'cloud', 'vm', 'auto'] as const).map((surface) =>
      surfaceChangeRefusal(botWith(), undefined, surface, noBrowser, noComputer),
    );
    expect(answers).toEqual(['No browser', 'No computer', null, null, null]);
  });
});

describe('changing the approval mode', () => {
  const needsFull = modelWith({ localComputerMcp: 'full-access' });

  // `custom` locks only its owner: a thread can still change under a bot with that mode. `ask` is
  // refused only if the surface of the given scope is `local`, so the thread's surface in the
  // fifth row does not affect the bot.
  it.each([
    ['bot', 'full', { approvalMode: 'custom' }, {}, true],
    ['thread', 'full', { approvalMode: 'custom' }, {}, false],
    ['thread', 'full', {}, { approvalMode: 'custom' }, true],
    ['bot', 'ask', { computer: 'local' }, {}, true],
    ['bot', 'ask', {}, { surface: 'local' }, false],
    ['thread', 'ask', {}, { surface: 'local' }, true],
    ['bot', 'edits', { computer: 'local' }, {}, false],
  ] as const)(
    'sets the %s to %s, bot %j, thread %j: refused %s',
    (scope, mode, bot, thread, isRefused) => {
      const answer = approvalChangeRefusal(
        botWith(bot),
        threadWith(thread),
        mode,
        needsFull,
        scope,
      );
      expect(answer !== null).toBe(isRefused);
    },
  );
});
