import type { CloudAccountSession, Session } from '../../engine/records/types';

interface SignIn {
  session: Session | null;
  cloudSession: Pick<CloudAccountSession, 'emailMasked' | 'tier'> | null;
}

const capitalised = (text: string) => text.slice(0, 1).toUpperCase() + text.slice(1);

/** The name under which somebody has signed in, if there is one. */
export const ownerName = ({ session, cloudSession }: SignIn): string =>
  cloudSession?.emailMasked || (session?.kind === 'session' ? session.label : '');

export const ownerLetter = (signIn: SignIn): string =>
  ([...ownerName(signIn).trim()][0] ?? 'T').toUpperCase();

/** The plan as the cloud calls it; null for a workspace that has none. */
export const cloudPlan = ({ cloudSession }: SignIn): string | null =>
  cloudSession?.tier ? capitalised(cloudSession.tier) : null;
