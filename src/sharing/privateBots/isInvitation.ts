import { SharingApi } from '../../engine/endpoints/sharing';
import type { EngineError } from '../../engine/errors';
import { type ActivationFailure, CodeActivationError } from './activateCode';
import { botCatalog, hasLockedBots } from './botCatalog';

/** The error codes for a code that does not belong to an invitation. */
const notFoundCodes = ['ERR_INVITE_NOT_FOUND', 'ERR_INVALID_CODE', 'HTTP_404', 'HTTP_405'];

const failures: Record<string, ActivationFailure> = {
  ERR_UPSTREAM_UNAVAILABLE: 'network',
  ERR_RATE_LIMITED: 'rate',
  ERR_AUTH_REQUIRED: 'signin',
};

/**
 * Whether the code belongs to an invitation. This includes expired ones, because the invitation
 * dialog explains them. Rejects with a `CodeActivationError` if the code cannot belong to a
 * private bot either.
 */
export async function isInvitation(code: string): Promise<boolean> {
  try {
    await SharingApi.preview(code);
    return true;
  } catch (failure) {
    const { code: errorCode, retryAt } = failure as EngineError;
    const kind = errorCode && failures[errorCode];
    if (kind) {
      const wait = retryAt ? Math.ceil((retryAt - Date.now()) / 1000) : 30;
      throw new CodeActivationError(kind, kind === 'rate' ? wait : 0);
    }
    if (!errorCode || !notFoundCodes.includes(errorCode)) return true;
    if (hasLockedBots(botCatalog.get().items)) return false;
    throw new CodeActivationError('invalid');
  }
}
