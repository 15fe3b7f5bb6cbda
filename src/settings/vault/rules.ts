/*
 * Holds the vault's logic without any React: checking and toggling the choice of bots, building
 * request bodies and patches, filtering the listing, and deciding what may be deleted. The
 * functions take plain values and return new ones, so components can use them directly as state.
 * The deletion is a small state machine that goes from idle to confirm to busy, then back to idle
 * or on to error, from where it can be confirmed again.
 */
import type {
  BotBinding,
  VaultListing,
  VaultLogin,
  VaultSecret,
} from '../../engine/records/workspaceTypes';
import { holdsText } from '../../i18n/holdsText';
import { translate } from '../../i18n/translate';

/** Who may use a record; null while nobody has chosen. */
export type VaultBotsValue = BotBinding | null;
export type VaultKind = 'secret' | 'login';
export type VaultFilter = 'all' | 'logins' | 'secrets';

/**
 * An empty list is invalid just like null, although BotBinding allows it: saved records may have
 * no bots, but a new one may not.
 */
export const isVaultBotsValid = (bots: VaultBotsValue): bots is BotBinding =>
  bots === 'all' || (Array.isArray(bots) && bots.length > 0);

/**
 * Removes the id before adding it, so it cannot appear twice: checking 'a' in ['a', 'b'] gives
 * ['b', 'a']. Starting from 'all' drops that choice and begins a new list. Removing the last id
 * gives null, meaning nothing is chosen.
 */
export function toggleVaultBot(
  bots: VaultBotsValue,
  botId: string,
  isChecked: boolean,
): VaultBotsValue {
  const others = Array.isArray(bots) ? bots.filter((id) => id !== botId) : [];
  const next = isChecked ? [...others, botId] : others;
  return next.length > 0 ? next : null;
}

/** Refuses a record that nobody could use. */
function chosenBots(bots: VaultBotsValue, refusal: string): BotBinding {
  if (!isVaultBotsValid(bots)) throw new Error(refusal);
  // Copies the list, so the request body does not share an array with the form state.
  return bots === 'all' ? bots : [...bots];
}

/**
 * The name is trimmed but the value is not, since spaces can be part of a secret.
 */
export const vaultSecretBody = (name: string, value: string, bots: VaultBotsValue) => ({
  name: name.trim(),
  value,
  bots: chosenBots(bots, translate('Выберите, какие боты могут пользоваться этим секретом')),
});

export interface LoginFields {
  site: string;
  username: string;
  password: string;
  totp: string;
  exactHost: boolean;
}

/**
 * An empty totp spreads nothing, so the key is absent from the body instead of being sent blank.
 */
export const vaultLoginBody = (fields: LoginFields, bots: VaultBotsValue) => ({
  site: fields.site.trim(),
  username: fields.username.trim(),
  password: fields.password,
  ...(fields.totp && { totp: fields.totp }),
  bots: chosenBots(bots, translate('Выберите, какие боты могут пользоваться этим входом')),
  exactHost: fields.exactHost,
});

/**
 * Drops blank fields so that a patch leaves them unchanged. It follows that a patch cannot empty a
 * stored field.
 */
const filled = (fields: Record<string, string>) =>
  Object.fromEntries(Object.entries(fields).filter(([, text]) => text !== ''));

/** Only what was typed changes; the old values are never read back. */
export const secretPatch = (name: string, value: string) => filled({ name: name.trim(), value });

/**
 * Unlike the text fields, exactHost is part of every patch, because false is a real value and not
 * a blank. The caller must therefore pass the current rule if the user did not change it.
 */
export const loginPatch = ({ site, username, password, totp, exactHost }: LoginFields) => ({
  ...filled({ site: site.trim(), username: username.trim(), password, totp }),
  exactHost,
});

const ownSources = ['settings', 'card'];
const managed = /^(1password|bitwarden|bitwarden-secrets)(:|%3a)/i;

/** What came from elsewhere is deleted there. */
export function isDeletableVaultItem(
  kind: VaultKind,
  { id, source }: Pick<VaultSecret, 'id' | 'source'>,
): boolean {
  // Accepts 1 to 128 letters, digits, underscores or hyphens, so '../a' is refused because of its
  // dots and slash.
  if (!/^[A-Za-z0-9_-]{1,128}$/.test(id)) return false;
  // A record without a source counts as created here; a named source must be in the list above.
  if (source && !ownSources.includes(source)) return false;
  return kind === 'secret' || !managed.test(id);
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
  // An id that matches no bot in the workspace is shown as it is, so a binding to a removed bot
  // stays visible.
  const nameOf = (id: string) => workspaceBots.find((bot) => bot.id === id)?.name ?? id;
  return { all: false, names: bots.map(nameOf) };
}

export function filterVault(
  { secrets, logins }: VaultListing,
  filter: VaultFilter,
  search: string,
): { secrets: VaultSecret[]; logins: VaultLogin[] } {
  // Name and source are searched as one text, so typing a source finds its records too. The
  // default keeps the word "undefined" out of that text.
  const holds = (name: string, source = '') => holdsText(`${name} ${source}`, search);
  return {
    secrets: filter === 'logins' ? [] : secrets.filter((one) => holds(one.name, one.source)),
    logins: filter === 'secrets' ? [] : logins.filter((one) => holds(one.site, one.source)),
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

/**
 * The error step counts as confirmable, which is what makes a retry possible without a new tap.
 */
export const canConfirmVaultDelete = ({ step }: VaultDeleteState): boolean =>
  step === 'confirm' || step === 'error';

export function vaultDeleteReducer(
  state: VaultDeleteState,
  action: VaultDeleteAction,
): VaultDeleteState {
  // While a request runs, only its outcome may change the state. A tap on another row or a cancel
  // would otherwise detach the card from the record being deleted.
  if (state.step === 'busy') {
    const { kind, id } = state;
    if (action.type === 'done') return VAULT_DELETE_IDLE;
    return action.type === 'fail' ? { step: 'error', kind, id, message: action.message } : state;
  }
  switch (action.type) {
    case 'tap':
      return { step: 'confirm', kind: action.kind, id: action.id };
    case 'confirm':
      // Without a preceding tap there is no record to delete, so confirming from idle changes
      // nothing.
      return state.step === 'idle' ? state : { step: 'busy', kind: state.kind, id: state.id };
    case 'fail':
      return state;
    // Covers 'cancel' and 'done', which both drop the record and any error message.
    default:
      return VAULT_DELETE_IDLE;
  }
}
