import type { CloudAccountSession, Session } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

const product = 'Tolva';

/** How the workspace calls its owner, and the letter in the owner's picture. */
export function ownerLabels(
  session: Session | null,
  cloudSession: CloudAccountSession | null,
): { ownerName: string; ownerInitial: string } {
  const given = session && 'name' in session ? session.name : '';
  const label = session?.kind === 'session' ? session.label : '';
  const [initial = ''] = given || cloudSession?.emailMasked || label || product;
  return {
    ownerName: given || label || translate('Профиль'),
    ownerInitial: initial.toUpperCase(),
  };
}
