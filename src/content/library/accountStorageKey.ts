import { accountStateKey } from '../sandbox/stateStore';

/** The part of a storage key that identifies the account. */
export const accountStorageKey = (accountId: string | null | undefined): string =>
  accountStateKey(accountId, '').slice(0, -1);
