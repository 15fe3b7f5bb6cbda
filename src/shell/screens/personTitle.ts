import type { CloudAccountSession, Session } from '../../engine/records/types';
import { getUserName } from '../../engine/session';
import { translate } from '../../i18n/translate';

interface SignIn {
  session: Session | null;
  cloudSession: Pick<CloudAccountSession, 'emailMasked'> | null;
}

/**
 * The displayed name of the signed-in person. Only the owner of the engine may have no name.
 * Without a session the person is unknown.
 */
export const personTitle = ({ session, cloudSession }: SignIn): string =>
  getUserName(session) || translate(session || cloudSession ? 'Владелец Tolva' : 'Аккаунт');
