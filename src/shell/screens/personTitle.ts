import type { CloudAccountSession, Session } from '../../engine/records/types';
import { givenName } from '../../engine/session';
import { translate } from '../../i18n/translate';

interface SignIn {
  session: Session | null;
  cloudSession: Pick<CloudAccountSession, 'emailMasked'> | null;
}

/** What whoever is signed in is called. Only the owner of the engine may have no name; while nobody
 * answers, it may be anybody. */
export const personTitle = ({ session, cloudSession }: SignIn): string =>
  givenName(session) || translate(session || cloudSession ? 'Владелец Tolva' : 'Аккаунт');
