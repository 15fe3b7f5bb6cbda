/*
 * Checks the pure rules of signInRules without a hook or a network. Flows come from the helper
 * below and accounts from makeInstance, so each case names only the values that matter to it.
 */
import { expect, it } from 'vitest';
import { EngineError } from '../../../engine/errors';
import type { ProviderAuthFlow, ProviderInstance } from '../../../engine/records/providerTypes';
import { makeInstance } from '../../testing/makeInstance';
import {
  claudeSignInCommand,
  completionErrorText,
  isPasteCodeFlow,
  isUnconfirmedCompletionError,
  looksLikeEmailCode,
  mergePolledFlow,
  needsInput,
} from './signInRules';

/**
 * The defaults describe an active flow without a kind: it waits, has an id and has a page to open.
 * A case overrides just what it tests.
 */
const flow = (values: Partial<ProviderAuthFlow> = {}): ProviderAuthFlow => ({
  phase: 'waiting',
  flowId: 'f',
  authorizationUrl: 'https://a.test/',
  expiresAt: null,
  ...values,
});

// The rows mark the limits of the rule. Fewer than 8 characters after trimming count as an email
// code, so " abc-12 " with its 6 does. At exactly 8 only digits count, which separates "12345678"
// from "abcdefgh".
it.each([
  ['', false],
  ['1234567', true],
  [' abc-12 ', true],
  ['12345678', true],
  ['123456789', false],
  ['abcdefgh', false],
  ['long-code#state', false],
])('recognizes "%s" as an email code: %s', (answer, isShort) => {
  expect(looksLikeEmailCode(answer)).toBe(isShort);
});

// Without a kind, the presence of an authorizationUrl decides. The last two rows have a kind that
// wants input but are not active, one by its phase and one by its missing flowId.
it.each([
  [{ kind: 'paste-code' }, true],
  [{ kind: 'device-code' }, false],
  [{}, true],
  [{ authorizationUrl: null }, false],
  [{ kind: 'callback-url', phase: 'expired' }, false],
  [{ kind: 'callback-url', flowId: null }, false],
] as const)('asks for input in the sign-in %j: %s', (values, isWanted) => {
  expect(needsInput(flow(values))).toBe(isWanted);
});

it('detects a pasted-code sign-in from the flow, or else from the provider', () => {
  const pastes = makeInstance('a', 'A', {
    authentication: { method: 'paste-code', signOut: true },
  });
  expect(isPasteCodeFlow(flow(), pastes)).toBe(true);
  // The kind in the flow wins over the account's method, which is consulted only when the kind is
  // missing.
  expect(isPasteCodeFlow(flow({ kind: 'browser' }), pastes)).toBe(false);
  expect(isPasteCodeFlow(flow({ kind: 'pasted-code' }), makeInstance('b'))).toBe(true);
});

it('takes only failures, messages and output from a polled pasted-code sign-in', () => {
  const stored = flow({ output: ['one'] });
  const mergeFlow = (values: Partial<ProviderAuthFlow>) => mergePolledFlow(stored, flow(values));
  // toBe checks identity: an unchanged flow must come back as the same object, so that React sees
  // no new state.
  expect(mergeFlow({ phase: 'succeeded', output: ['one'] })).toBe(stored);
  expect(mergeFlow({ flowId: 'other', phase: 'failed' })).toBe(stored);
  expect(mergeFlow({ phase: 'expired' })).toEqual({ ...stored, phase: 'expired' });
  // The phase stays waiting here, because verifying is not an ending, while the message and the
  // longer output are taken over.
  expect(mergeFlow({ phase: 'verifying', message: 'Wait', output: ['one', 'two'] })).toEqual({
    ...stored,
    message: 'Wait',
    output: ['one', 'two'],
  });
  // A flow that has already ended is no longer merged, even with another ending.
  const ended = flow({ phase: 'cancelled' });
  expect(mergePolledFlow(ended, flow({ phase: 'failed' }))).toBe(ended);
});

// An account's own command comes first, then the installed one, then the general one. appCopy
// removes only the general one, and a configDir that is not the default rules out both fallbacks.
it.each<[Partial<ProviderInstance>, string | null]>([
  [{}, 'claude auth login'],
  [{ install: { signInCommand: 'run in' } }, 'run in'],
  [{ install: { signInCommand: 'run in', appCopy: true } }, 'run in'],
  [{ install: { appCopy: true } }, null],
  [{ claudeAccount: { signInCommand: 'own' }, install: { signInCommand: 'run in' } }, 'own'],
  [{ claudeAccount: { configDir: '/two' }, install: { signInCommand: 'run in' } }, null],
  [{ claudeAccount: { configDir: '/two', isDefault: true } }, 'claude auth login'],
])('returns the sign-in command for %j: %s', (values, command) => {
  expect(claudeSignInCommand(makeInstance('claude', 'Claude', values))).toBe(command);
});

it('distinguishes a rejected code from a lost response', () => {
  const refused = new EngineError('This code is too old.', 400);
  // Status 0 and an aborted request both leave open whether the code arrived.
  const lost = [new EngineError('', 0), new DOMException('', 'AbortError')];
  expect([refused, ...lost].map(isUnconfirmedCompletionError)).toEqual([false, true, true]);
  expect(completionErrorText(refused)).toBe('This code is too old.');
  // A bare "HTTP 400" explains nothing to the user, so the general error text replaces it.
  expect(completionErrorText(new EngineError('HTTP 400', 400))).toMatch(/Check/);
});
