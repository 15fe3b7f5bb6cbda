import type { CloudAccountSession, Session } from '../../engine/records/types';

interface SignIn {
  session: Session | null;
  cloudSession: Pick<CloudAccountSession, 'emailMasked' | 'tier'> | null;
}

const capitalize = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

/** Returns the name or address of the signed-in user, or an empty string. */
export const ownerName = ({ session, cloudSession }: SignIn): string =>
  cloudSession?.emailMasked || (session?.kind === 'session' ? session.label : '');

export const ownerLetter = (signIn: SignIn): string =>
  ([...ownerName(signIn).trim()][0] ?? 'T').toUpperCase();

/** Returns the name of the cloud plan, or null if there is none. */
export const cloudPlan = ({ cloudSession }: SignIn): string | null =>
  cloudSession?.tier ? capitalize(cloudSession.tier) : null;
