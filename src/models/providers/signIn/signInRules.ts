import { EngineError } from '../../../engine/errors';
import { engineErrorText, redactErrorText } from '../../../engine/errorTexts';
import type { ProviderAuthFlow, ProviderInstance } from '../../../engine/records/providerTypes';
import { translate } from '../../../i18n/translate';

type ActiveFlow = ProviderAuthFlow & { flowId: string };

export const isAuthFlowActive = (flow: ProviderAuthFlow | null): flow is ActiveFlow =>
  Boolean(flow?.flowId) && (flow?.phase === 'waiting' || flow?.phase === 'verifying');

const methodOf = ({ authentication }: ProviderInstance) => authentication?.method;

/** Whether the user brings a code back from the provider's page. */
export function isPasteCodeFlow({ kind }: ProviderAuthFlow, instance: ProviderInstance): boolean {
  if (kind) return kind === 'paste-code' || kind === 'pasted-code';
  return methodOf(instance) === 'paste-code';
}

/** Whether what the user brings back is the address at which the sign-in ended. */
export const isCallbackFlow = ({ kind }: ProviderAuthFlow, instance: ProviderInstance): boolean =>
  kind === 'callback-url' || methodOf(instance) === 'callback-url';

/** Whether there is a field for what the provider's page gives. */
export function wantsAnswer(flow: ProviderAuthFlow): boolean {
  if (!isAuthFlowActive(flow)) return false;
  if (!flow.kind) return flow.authorizationUrl !== null;
  return ['paste-code', 'pasted-code', 'callback-url'].includes(flow.kind);
}

/** The provider mails a short code for its own page; the one for Tolva is long. */
export function looksLikeEmailCode(answer: string): boolean {
  const code = answer.trim();
  return code !== '' && (code.length < 8 || /^\d{1,8}$/.test(code));
}

const sameLines = (one: string[] = [], other: string[] = []) =>
  one.length === other.length && one.every((line, index) => line === other[index]);

/**
 * What a look at a pasted-code sign-in changes in it. Only the sent code can end it well. The same
 * flow comes back when there is nothing new.
 */
export function takeOverState(stored: ProviderAuthFlow, seen: ProviderAuthFlow): ProviderAuthFlow {
  if (!isAuthFlowActive(stored) || (seen.flowId && seen.flowId !== stored.flowId)) return stored;
  const hasEnded = ['failed', 'cancelled', 'expired'].includes(seen.phase);
  const next: ProviderAuthFlow = {
    ...stored,
    phase: hasEnded ? seen.phase : stored.phase,
    expiresAt: seen.expiresAt ?? stored.expiresAt,
    ...(seen.message && { message: seen.message }),
    ...(seen.output && !sameLines(seen.output, stored.output) && { output: seen.output }),
  };
  const names = ['phase', 'expiresAt', 'message', 'output'] as const;
  return names.every((name) => next[name] === stored[name]) ? stored : next;
}

/** The command that signs a program in where it runs. */
export function claudeSignInCommand(instance: ProviderInstance): string | null {
  const { claudeAccount, install } = instance;
  const own = claudeAccount?.signInCommand;
  if (claudeAccount?.configDir && claudeAccount.isDefault !== true) return own ?? null;
  const known = own ?? install?.signInCommand;
  return known ?? (install?.appCopy ? null : 'claude auth login');
}

export function signInStartErrorText(error: unknown): string {
  if (!(error instanceof EngineError) || error.status !== 403) return engineErrorText(error);
  return translate(
    'В этой сессии вход не разрешён. Откройте Tolva на компьютере владельца или проверьте полный доступ.',
  );
}

/** Whether a code may have arrived although no answer did. */
export function isUnconfirmedCompletionError(error: unknown): boolean {
  if (error instanceof EngineError) return error.status === 0 || error.unavailable;
  return error instanceof DOMException && error.name === 'AbortError';
}

/** The provider knows best why it refuses a code. */
export function completionErrorText(error: unknown): string {
  if (error instanceof EngineError && !error.unavailable && error.status !== 0) {
    const reason = redactErrorText(error.message);
    if (reason && !/^HTTP \d+$/.test(reason)) return reason;
  }
  return engineErrorText(error);
}
