/*
 * Derives the owner's displayed name and picture letter from the session and the cloud account,
 * ending in fixed fallbacks so that neither is empty.
 */
import type { CloudAccountSession, Session } from '../../engine/records/types';
import { givenName } from '../../engine/session';
import { translate } from '../../i18n/translate';

const product = 'Tolva';

/** How the workspace calls its owner, and the letter in the owner's picture. */
export function ownerLabels(
  session: Session | null,
  cloudSession: CloudAccountSession | null,
): { ownerName: string; ownerInitial: string } {
  const label = session?.kind === 'session' ? session.label : '';
  const given = givenName(session);
  const [initial = ''] = cloudSession?.emailMasked || label || given || product;
  return {
    ownerName: label || given || translate('Профиль'),
    ownerInitial: initial.toUpperCase(),
  };
}
