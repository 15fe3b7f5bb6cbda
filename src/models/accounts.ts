/*
 * Turns provider accounts and model names into short labels for the interface. An account is first
 * assigned to a family by its display name and driver kind; its label is then the user's own name
 * for it or, failing that, the common name of the family. Accounts of one family whose labels
 * coincide get a number from their position in the list. The functions keep no state, so a label
 * depends only on the arguments and, for numbered ones, on the translation.
 */
import { isInstanceReady } from '../engine/records/isInstanceReady';
import type { ProviderInstance } from '../engine/records/providerTypes';
import type { ModelSelection } from '../engine/records/types';
import { translate } from '../i18n/translate';

export type AgentFamily = 'gemini' | 'codex' | 'claude' | 'other';

const isGemini = ({ displayName, driverKind }: ProviderInstance) =>
  /gemini|antigravity|google/i.test(displayName) ||
  driverKind === 'antigravityAgent' ||
  driverKind === 'geminiAgent';

const isCodex = ({ displayName, driverKind }: ProviderInstance) =>
  /chatgpt|codex|openai/i.test(displayName) || driverKind === 'codexAgent';

/**
 * The order of the checks decides mixed cases: a name containing `google` gives `gemini` even if
 * it also contains `codex`, and an account named `Codex` is `codex` even with a Claude driver.
 */
export function instanceFamily(instance: ProviderInstance): AgentFamily {
  if (isGemini(instance)) return 'gemini';
  if (isCodex(instance)) return 'codex';
  // The name must begin with the whole word, so `Claudette` does not match, but the driver kind
  // may contain it anywhere, as in `claudeAgent`.
  const isClaude = /^claude\b/i.test(instance.displayName) || /claude/i.test(instance.driverKind);
  return isClaude ? 'claude' : 'other';
}

/**
 * Cuts a trailing account type in brackets, so `Claude Anna (api key)` becomes `Claude Anna`.
 */
const removeAccountType = (name: string) =>
  name.replace(/\s*\((?:subscription|api key|подписка)\)$/i, '').trim();

/** The common name of all accounts of a provider. */
function familyAccountLabel(instance: ProviderInstance): string {
  const name = instance.displayName;
  if (isGemini(instance)) {
    // A name that starts with the product gives the fixed label. Other names stay as they are, and
    // a blank one falls back to `Gemini`.
    return /^(?:google )?(?:antigravity|gemini)\b/i.test(name) ? 'Gemini' : name.trim() || 'Gemini';
  }
  if (isCodex(instance)) {
    if (/^chatgpt/i.test(name)) return 'Codex';
    // For `OpenAI / Codex` the first replacement leaves `/ Codex` and the second leaves nothing,
    // so the fallback supplies `Codex`.
    const short = name.replace(/^openai /i, '').replace(/\s*\/\s*codex$/i, '');
    return short.trim() || 'Codex';
  }
  if (/^claude\b/i.test(name)) {
    return (
      removeAccountType(name)
        .replace(/\s+subscription$/i, '')
        .trim() || 'Claude'
    );
  }
  return name;
}

/**
 * The trailing `+` also accepts provider words written together, such as `ClaudeCode`.
 */
const providerWords =
  /^(?:google|gemini|antigravity|chatgpt|openai|codex|claude|code|anthropic|agent|cli|subscription|api|key|подписка|plus|pro|max)+$/i;

/** The name that the user has given the account, or null if it only repeats the provider. */
function customAccountName({ displayName, instanceId }: ProviderInstance): string | null {
  const name = displayName.replace(/\s+/g, ' ').trim();
  // A name equal to the id counts as custom only if a digit or `#` remains after the provider
  // prefix. `claude-work` therefore yields null, while `codex-2` goes on to the word check and is
  // kept.
  if (name === instanceId && /^[\w-]+$/.test(name)) {
    const suffix = name.replace(/^(?:claude|codex|gemini|antigravity|chatgpt|openai)[-_]?/, '');
    if (!/[#\d]/.test(suffix)) return null;
  }
  const words = name.split(/[\s/·:()+&,|-]+/).filter(Boolean);
  // `every` is true for an empty list, so a blank name also yields null and the family label is
  // used.
  if (words.every((word) => providerWords.test(word))) return null;
  return (
    removeAccountType(name)
      .replace(/^google (?=gemini|antigravity)/i, '')
      .trim() || null
  );
}

/** Returns a label that differs from those of the other accounts in `shown`. */
export function providerAccountLabel(
  instance: ProviderInstance,
  shown: ProviderInstance[],
): string {
  const family = instanceFamily(instance);
  // Both the account and its rivals must be labelled by this same function, or equal labels would
  // go unnoticed.
  const getLabel = (one: ProviderInstance) => customAccountName(one) ?? familyAccountLabel(one);
  const label = getLabel(instance);
  if (family === 'other') return label;
  // The account itself is matched by id, so it keeps its place in the list even if the listed
  // record has another name. The others must share both family and label, ignoring case.
  const sameLabel = shown.filter(
    (one) =>
      one.instanceId === instance.instanceId ||
      (instanceFamily(one) === family &&
        getLabel(one).toLocaleLowerCase() === label.toLocaleLowerCase()),
  );
  const place = sameLabel.findIndex((one) => one.instanceId === instance.instanceId);
  // `instance` itself may not be in the list yet. It then gets the next number.
  const number = place === -1 ? sameLabel.length + 1 : place + 1;
  // One match that is the account itself gives number 1 and the plain label. One match that is a
  // different account gives number 2, so the label is numbered.
  if (Math.max(sameLabel.length, number) < 2) return label;
  return translate('account88p1.number', { value0: label, value1: number });
}

/** The label of the selected account, or null if it is the only one of its provider family. */
export function accountLabelFor(
  instances: ProviderInstance[],
  { instanceId }: Pick<ModelSelection, 'instanceId'>,
): string | null {
  const ready = instances.filter(isInstanceReady);
  // Searches all instances, not just the ready ones, so that a selected account which has been
  // switched off still gets a label.
  const instance = instances.find((one) => one.instanceId === instanceId);
  const family = instance && instanceFamily(instance);
  if (!instance || family === 'other') return null;
  // Comparing by reference works because `ready` holds the same objects as `instances`.
  const others = ready.filter((one) => one !== instance);
  if (!others.some((one) => instanceFamily(one) === family)) return null;
  return providerAccountLabel(instance, ready);
}

const vendors = /google|antigravity|anthropic|openai|claude|chatgpt|codex|gemini/i;

/** The name of a model without its vendor. */
export function shortModelLabel(label: string): string {
  // Only the part before the first `·` can be dropped, and only if it names a vendor. `My host ·
  // llama` stays whole, and any later `·` is put back by the join.
  const [first = '', ...rest] = label.trim().split('·');
  const withoutVendor =
    rest.length > 0 && vendors.test(first) ? rest.join('·').trim() : label.trim();
  // The company is removed before `antigravity`, because the second pattern is anchored to the
  // start: `Google Antigravity: Fast` becomes `Antigravity: Fast` and then `Fast`. A bare
  // `Antigravity` has no separator after it and remains.
  const short = withoutVendor
    .replace(/^(?:google|anthropic|openai)\s+/i, '')
    .replace(/^antigravity(?:\s*[·/:-]\s*|\s+)/i, '')
    .trim();
  return short || label;
}
