import { EngineError } from '../../../engine/errors';
import { engineErrorText, redactErrorText } from '../../../engine/errorTexts';
import type { ProviderAuthFlow, ProviderInstance } from '../../../engine/records/providerTypes';
import { translate } from '../../../i18n/translate';

type ActiveFlow = ProviderAuthFlow & { flowId: string };

export const isAuthFlowActive = (flow: ProviderAuthFlow | null): flow is ActiveFlow =>
  Boolean(flow?.flowId) && (flow?.phase === 'waiting' || flow?.phase === 'verifying');

const getMethod = ({ authentication }: ProviderInstance) => authentication?.method;

/** Whether the user has to paste a code from the provider's page. */
export function isPasteCodeFlow({ kind }: ProviderAuthFlow, instance: ProviderInstance): boolean {
  if (kind) return kind === 'paste-code' || kind === 'pasted-code';
  return getMethod(instance) === 'paste-code';
}

/** Whether the user has to paste the address of the page on which the sign-in ended. */
export const isCallbackFlow = ({ kind }: ProviderAuthFlow, instance: ProviderInstance): boolean =>
  kind === 'callback-url' || getMethod(instance) === 'callback-url';

/** Whether the dialog shows a field for the code or address from the provider's page. */
export function needsInput(flow: ProviderAuthFlow): boolean {
  if (!isAuthFlowActive(flow)) return false;
  if (!flow.kind) return flow.authorizationUrl !== null;
  return ['paste-code', 'pasted-code', 'callback-url'].includes(flow.kind);
}

/**
 * Whether the user has pasted the short code from the provider's e-mail. That code belongs on the
 * provider's page, which then shows the longer code for Tolva.
 */
export function looksLikeEmailCode(answer: string): boolean {
  const code = answer.trim();
  return code !== '' && (code.length < 8 || /^\d{1,8}$/.test(code));
}

const hasSameLines = (one: string[] = [], other: string[] = []) =>
  one.length === other.length && one.every((line, index) => line === other[index]);

/**
 * Merges the polled status into a sign-in with a pasted code. Only the submitted code can
 * complete it, so a polled success is ignored. Returns the same object if nothing has changed.
 */
export function mergePolledFlow(
  stored: ProviderAuthFlow,
  polled: ProviderAuthFlow,
): ProviderAuthFlow {
  if (!isAuthFlowActive(stored) || (polled.flowId && polled.flowId !== stored.flowId))
    return stored;
  const hasEnded = ['failed', 'cancelled', 'expired'].includes(polled.phase);
  const next: ProviderAuthFlow = {
    ...stored,
    phase: hasEnded ? polled.phase : stored.phase,
    expiresAt: polled.expiresAt ?? stored.expiresAt,
    ...(polled.message && { message: polled.message }),
    ...(polled.output && !hasSameLines(polled.output, stored.output) && { output: polled.output }),
  };
  const names = ['phase', 'expiresAt', 'message', 'output'] as const;
  return names.every((name) => next[name] === stored[name]) ? stored : next;
}

/**
 * Returns the command that signs in the Claude program on the engine's computer, or null if there
 * is none.
 */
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

/** Whether the provider may have received the code although no response arrived. */
export function isUnconfirmedCompletionError(error: unknown): boolean {
  if (error instanceof EngineError) return error.status === 0 || error.unavailable;
  return error instanceof DOMException && error.name === 'AbortError';
}

/**
 * Returns the provider's own message if there is one, because it explains best why the code was
 * rejected.
 */
export function completionErrorText(error: unknown): string {
  if (error instanceof EngineError && !error.unavailable && error.status !== 0) {
    const reason = redactErrorText(error.message);
    if (reason && !/^HTTP \d+$/.test(reason)) return reason;
  }
  return engineErrorText(error);
}
