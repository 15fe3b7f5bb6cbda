import { accountStateKey } from '../sandbox/stateStore';

/** The account as it stands in the names of what this device keeps. */
export const accountPart = (accountId: string | null | undefined): string =>
  accountStateKey(accountId, '').slice(0, -1);
