import type { CloudAccountSession, Session } from '../../engine/records/types';
import { getUserName } from '../../engine/session';
import { translate } from '../../i18n/translate';

const product = 'Tolva';

/** Returns the displayed name of the workspace's owner, and the letter for the owner's avatar. */
export function ownerLabels(
  session: Session | null,
  cloudSession: CloudAccountSession | null,
): { ownerName: string; ownerInitial: string } {
  const label = session?.kind === 'session' ? session.label : '';
  const given = getUserName(session);
  const [initial = ''] = cloudSession?.emailMasked || label || given || product;
  return {
    ownerName: label || given || translate('Профиль'),
    ownerInitial: initial.toUpperCase(),
  };
}
