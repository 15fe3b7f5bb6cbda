import { SharingApi } from '../../engine/endpoints/sharing';
import type { EngineError } from '../../engine/errors';
import { type ActivationFailure, CodeActivationError } from './activateCode';
import { botCatalog, hasLockedBots } from './catalog';

/** Of a code that no invitation bears. */
const unknown = ['ERR_INVITE_NOT_FOUND', 'ERR_INVALID_CODE', 'HTTP_404', 'HTTP_405'];

const failures: Record<string, ActivationFailure> = {
  ERR_UPSTREAM_UNAVAILABLE: 'network',
  ERR_RATE_LIMITED: 'rate',
  ERR_AUTH_REQUIRED: 'signin',
};

/** Whether a code belongs to an invitation, also to one that is over: its own window says so. Rejects with
 * a `CodeActivationError` where nothing else bears the code either. */
export async function isInvitation(code: string): Promise<boolean> {
  try {
    await SharingApi.preview(code);
    return true;
  } catch (failure) {
    const { code: told, retryAt } = failure as EngineError;
    const kind = told && failures[told];
    if (kind) {
      const wait = retryAt ? Math.ceil((retryAt - Date.now()) / 1000) : 30;
      throw new CodeActivationError(kind, kind === 'rate' ? wait : 0);
    }
    if (!told || !unknown.includes(told)) return true;
    if (hasLockedBots(botCatalog.get().items)) return false;
    throw new CodeActivationError('invalid');
  }
}
