import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, nonEmptyText } from '../../engine/records/coerce';

const AFTER_LOGIN_INTENT_KEY = 'tolva_r19_after_login';

/** What a visitor was doing when a sign-in became necessary. */
export interface AfterLoginIntent {
  view: 'bot';
  /** The listing that opens after the sign-in. */
  slug: string;
  action?: 'claim' | 'request';
}

/** Opens the sign-in. The listing opens again afterwards. */
export function resumeAfterLogin(intent: AfterLoginIntent): void {
  tabStorage.write(AFTER_LOGIN_INTENT_KEY, JSON.stringify(intent));
  window.location.assign('/');
}

/** Returns the slug of the listing to open after the sign-in, and removes it from the storage. */
export function consumeListingAfterLogin(): string | null {
  const { view, slug } = asRecord(readJson(tabStorage, AFTER_LOGIN_INTENT_KEY));
  tabStorage.remove(AFTER_LOGIN_INTENT_KEY);
  return view === 'bot' ? nonEmptyText(slug) : null;
}
