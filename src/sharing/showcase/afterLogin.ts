import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, nonEmptyText } from '../../engine/records/coerce';

const AFTER_LOGIN_INTENT_KEY = 'tolva_r19_after_login';

/** What a visitor without an account wanted to do. */
export interface AfterLoginIntent {
  view: 'bot';
  /** The listing that opens after the sign-in. */
  slug: string;
  action?: 'claim' | 'request';
}

/** Leads to the sign-in, after which the listing opens again. */
export function resumeAfterLogin(intent: AfterLoginIntent): void {
  tabStorage.write(AFTER_LOGIN_INTENT_KEY, JSON.stringify(intent));
  window.location.assign('/');
}

/** The listing that was left for the sign-in. It is given once. */
export function takeListingAfterLogin(): string | null {
  const { view, slug } = asRecord(readJson(tabStorage, AFTER_LOGIN_INTENT_KEY));
  tabStorage.remove(AFTER_LOGIN_INTENT_KEY);
  return view === 'bot' ? nonEmptyText(slug) : null;
}
