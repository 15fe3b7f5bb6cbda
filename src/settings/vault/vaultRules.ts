/*
 * Turns the state of the vault forms into request bodies, filters and labels saved records, and
 * moves a deletion through its steps. A bot selection stays null until something is chosen, and
 * the builders of new records throw on it before any body exists. The patch builders take no bots
 * and leave out empty text fields. The delete reducer starts no request itself: its caller reports
 * the outcome with "done" or "fail".
 */
import type {
  BotBinding,
  VaultListing,
  VaultLogin,
  VaultSecret,
} from '../../engine/records/workspaceTypes';
import { includesText } from '../../i18n/includesText';
import { translate } from '../../i18n/translate';

/** The bots that may use a record, or null if none are selected yet. */
export type VaultBotsValue = BotBinding | null;
export type VaultKind = 'secret' | 'login';
export type VaultFilter = 'all' | 'logins' | 'secrets';

/**
 * An empty list counts as no selection, just like null. As a type guard, it lets callers use the
 * value as a BotBinding afterwards.
 */
export const isVaultBotsValid = (bots: VaultBotsValue): bots is BotBinding =>
  bots === 'all' || (Array.isArray(bots) && bots.length > 0);

/**
 * The value "all" has no ids to edit, so a toggle starts from an empty list: checking "a" gives
 * ["a"], unchecking it gives null.
 */
export function toggleVaultBot(
  bots: VaultBotsValue,
  botId: string,
  isChecked: boolean,
): VaultBotsValue {
  const others = Array.isArray(bots) ? bots.filter((id) => id !== botId) : [];
  // The id is filtered out before it is appended, so checking a bot twice cannot duplicate it.
  // Checking "a" in ["a", "b"] gives ["b", "a"].
  const next = isChecked ? [...others, botId] : others;
  return next.length > 0 ? next : null;
}

/** Returns the selected bots for a request. Throws if none are selected. */
function requireBots(bots: VaultBotsValue, message: string): BotBinding {
  if (!isVaultBotsValid(bots)) throw new Error(message);
  return bots === 'all' ? bots : [...bots];
}

/**
 * Only the name is trimmed, because spaces at the ends of a secret can belong to it.
 */
export const vaultSecretBody = (name: string, value: string, bots: VaultBotsValue) => ({
  name: name.trim(),
  value,
  bots: requireBots(bots, translate('Выберите, какие боты могут пользоваться этим секретом')),
});

export interface LoginFields {
  site: string;
  username: string;
  password: string;
  totp: string;
  exactHost: boolean;
}

/**
 * The password is sent exactly as typed. An empty totp is left out of the body instead of being
 * sent as an empty string.
 */
export const vaultLoginBody = (fields: LoginFields, bots: VaultBotsValue) => ({
  site: fields.site.trim(),
  username: fields.username.trim(),
  password: fields.password,
  ...(fields.totp && { totp: fields.totp }),
  bots: requireBots(bots, translate('Выберите, какие боты могут пользоваться этим входом')),
  exactHost: fields.exactHost,
});

const removeEmptyFields = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).filter(([, text]) => text !== ''));

/**
 * Builds the request that changes a saved key. The form never shows the saved values, so an empty
 * field means no change.
 */
export const secretPatch = (name: string, value: string) =>
  removeEmptyFields({ name: name.trim(), value });

/**
 * The exactHost flag bypasses the filter because false is a real choice, so it is sent with every
 * patch.
 */
export const loginPatch = ({ site, username, password, totp, exactHost }: LoginFields) => ({
  ...removeEmptyFields({ site: site.trim(), username: username.trim(), password, totp }),
  exactHost,
});

const localSources = ['settings', 'card'];
const managedIdPattern = /^(1password|bitwarden|bitwarden-secrets)(:|%3a)/i;

/**
 * Whether the record can be deleted here. Records from a password manager have to be deleted
 * there.
 */
export function isDeletableVaultItem(
  kind: VaultKind,
  { id, source }: Pick<VaultSecret, 'id' | 'source'>,
): boolean {
  if (!/^[A-Za-z0-9_-]{1,128}$/.test(id)) return false;
  // A record without a source passes this check, while a named source must match the list exactly.
  if (source && !localSources.includes(source)) return false;
  return kind === 'secret' || !managedIdPattern.test(id);
}

interface NamedBot {
  id: string;
  name: string;
}

export function vaultBotsSummary(
  bots: BotBinding,
  workspaceBots: NamedBot[],
): { all: boolean; names: string[] } {
  if (bots === 'all') return { all: true, names: workspaceBots.map(({ name }) => name) };
  // A bound bot that is not in the workspace list is shown by its id, so the summary keeps one
  // entry per bound id.
  const getName = (id: string) => workspaceBots.find((bot) => bot.id === id)?.name ?? id;
  return { all: false, names: bots.map(getName) };
}

export function filterVault(
  { secrets, logins }: VaultListing,
  filter: VaultFilter,
  search: string,
): { secrets: VaultSecret[]; logins: VaultLogin[] } {
  const matches = (name: string, source = '') => includesText(`${name} ${source}`, search);
  return {
    secrets: filter === 'logins' ? [] : secrets.filter((one) => matches(one.name, one.source)),
    logins: filter === 'secrets' ? [] : logins.filter((one) => matches(one.site, one.source)),
  };
}

export type VaultDeleteState =
  | { step: 'idle' }
  | { step: 'confirm' | 'busy'; kind: VaultKind; id: string }
  | { step: 'error'; kind: VaultKind; id: string; message: string };

export type VaultDeleteAction =
  | { type: 'tap'; kind: VaultKind; id: string }
  | { type: 'confirm' | 'cancel' | 'done' }
  | { type: 'fail'; message: string };

export const VAULT_DELETE_IDLE: VaultDeleteState = { step: 'idle' };

export const canConfirmVaultDelete = ({ step }: VaultDeleteState): boolean =>
  step === 'confirm' || step === 'error';

export function vaultDeleteReducer(
  state: VaultDeleteState,
  action: VaultDeleteAction,
): VaultDeleteState {
  // While a deletion runs, only its outcome counts. Tap, confirm and cancel return the same state,
  // so the target cannot change under the running request.
  if (state.step === 'busy') {
    const { kind, id } = state;
    if (action.type === 'done') return VAULT_DELETE_IDLE;
    return action.type === 'fail' ? { step: 'error', kind, id, message: action.message } : state;
  }
  switch (action.type) {
    case 'tap':
      return { step: 'confirm', kind: action.kind, id: action.id };
    case 'confirm':
      // Confirming from the error step tries the same record again and drops the old message. In
      // the idle step there is no record to delete.
      return state.step === 'idle' ? state : { step: 'busy', kind: state.kind, id: state.id };
    case 'fail':
      return state;
    default:
      return VAULT_DELETE_IDLE;
  }
}
