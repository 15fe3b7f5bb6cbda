import { readAddressText } from '../../integrations/browser/addressText';
import type { Press } from '../../integrations/browser/page/describePress';
import { getAllowedSite } from '../../integrations/browser/site';
import type { Tab } from '../../integrations/browser/tab';
import { hideVaultValues } from '../../workspaces/vault/secrets';
import { findApprovalSource } from '../approvals/requestApproval';
import type { Turn } from '../turn/turn';
import type { Details, PageStep } from './browserApprovals';
import { getBrowser } from './browserSteps';

/** Returns what stands on the pressed element. */
export const getLabel = ({ w }: Turn, { values }: PageStep): string =>
  hideVaultValues(w, String(values?.label ?? ''));

interface Place {
  tab: Tab | undefined;
  url: string;
}

const isForText = ({ typedField }: Press): boolean =>
  /^(?:text|password)$/.test(typedField?.kind ?? '');

/** Whether a press can send a text that the next card would have to show. */
function sendsText(turn: Turn, step: PageStep, details: Details, { tab, url }: Place): boolean {
  const { deed, fields = [], presses = [], isPress, onlyOpens } = step;
  const { hasText, isSearch, filledIn = [] } = details;
  if (!isPress) return false;
  // However short it is: "1" can be an answer.
  const isAnswer = deed === 'press' && !step.isLookup && presses.some(isForText);
  if (fields.length > 0 && (deed === 'write' || isAnswer)) return true;
  const address = readAddressText(tab?.url ?? url);
  return (
    !isSearch &&
    ((hasText === true && !onlyOpens) ||
      getBrowser(turn).unread.list(url).length > 0 ||
      // An address can also have chosen something.
      filledIn.some(([, value]) => value.length > 3 && address.includes(value)))
  );
}

/**
 * Returns what a button of an entry does with each one: its words without the end that names the entry, as in
 * "Mark as done: Buy milk", and the heading of the list.
 */
function describeForAll(label: string, step: PageStep, details: Details): string[] {
  const { place = '', chosen, isEntry, headings = [] } = details;
  if (step.deed !== 'press') return [label];
  if (step.selectsEntry) return ['', headings.at(-1) ?? ''];
  if (!isEntry) return [label];
  const lines = place.split('\n').filter((line) => line !== chosen);
  const isIn = (text: string) => {
    const known = new Set(text.split(/\s/));
    return (word: string) => known.has(word);
  };
  const isName = isIn(lines[0] ?? '');
  const words = label.split(' ');
  const verb = words.slice(0, words.findLastIndex((word) => !isName(word)) + 1).join(' ');
  const heading = headings.findLast((one) => !one.split(' ').every(isIn(place))) ?? '';
  return [verb || label, heading];
}

/**
 * Returns the key under which the user can allow a step for longer. It holds all that the title of the card
 * says, so that the permission covers nothing else. Undefined if each step needs a yes of its own: nobody has
 * read yet what the next one buys, gives away or sends.
 */
function getAllowKey(
  turn: Turn,
  step: PageStep,
  details: Details,
  place: Place,
): string | undefined {
  const { deed, text, values, onlyOpens, about = [] } = step;
  const site = encodeURIComponent(getAllowedSite(place.url));
  if (/^(?:file|tell)$/.test(deed) || details.isBuying || sendsText(turn, step, details, place))
    return undefined;
  if (onlyOpens && deed !== 'serious') return `browser:open:${site}`;
  const { label, ...others } = { ...values, label: getLabel(turn, step) };
  // `describeScope()` shows the first line to the user.
  const said = [...describeForAll(label, step, details), text, ...Object.values(others), ...about];
  const kind = step.isPress ? 'press' : 'write';
  return `browser:${kind}:${site}:${hideVaultValues(turn.w, said.join('\n'))}`;
}

/** Returns the allow key of the first site where the bot must ask. */
export function findAllowKey(
  turn: Turn,
  step: PageStep,
  details: Details,
  tab: Tab | undefined,
): string | undefined {
  const keys = step.receivers.map((url) => {
    const { host } = new URL(url);
    // Permissions of earlier versions cover everything on a host, or every address there.
    const earlier = [`browser:${host}`, ...(step.deed === 'tell' ? [`address:${host}`] : [])];
    return (
      earlier.find((key) => findApprovalSource(turn, key)) ??
      getAllowKey(turn, step, details, { tab, url })
    );
  });
  const isMissing = (key: string | undefined) => !key || !findApprovalSource(turn, key);
  return keys.some(isMissing) ? keys.find(isMissing) : keys[0];
}
