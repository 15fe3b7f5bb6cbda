import { marksAfterAddress } from '../links/addressEnd';
import { hostMonogram, linkHost } from '../links/hosts';
import { safeLinkUrl } from '../links/safeLinkUrl';
import { addressInBrackets, relayParenLinksSeq59, withoutCode } from '../text/outsideCode';

/** A web page that an answer refers to. */
export interface LinkSource {
  url: string;
  host: string;
  label: string;
  letter: string;
  hue: number;
}

interface Candidate {
  at: number;
  address: string;
  label: string;
}

const markdownLink = new RegExp(
  `\\[([^\\]\\n]{1,300})\\]\\(\\s{0,9}<?(${addressInBrackets})>?(?:\\s{1,9}"[^"\\n]*")?\\s{0,9}\\)`,
  'gi',
);
const bareAddress = new RegExp(
  `(?<![a-z\\d/@.+:=(\\]-])https?://[^\\s<>"\`${marksAfterAddress}]+`,
  'gi',
);

/** Takes off what belongs to the sentence and not to the address. */
function trimUrlTail(address: string): string {
  let end = address.length;
  const count = (mark: string) => address.slice(0, end).split(mark).length;
  while (end > 0) {
    const last = address[end - 1] ?? '';
    const opening = { ')': '(', ']': '[' }[last];
    const isTail = opening ? count(last) > count(opening) : '.,:;!?*_\'"»…'.includes(last);
    if (!isTail) break;
    end--;
  }
  return address.slice(0, end);
}

/** Equal for addresses of the same page. */
function linkIdentity(address: string): string {
  if (!URL.canParse(address)) return address;
  const { pathname, search } = new URL(address);
  return linkHost(address) + pathname.replace(/\/+$/, '') + search;
}

function findCandidates(markdown: string): Candidate[] {
  const text = withoutCode(relayParenLinksSeq59(markdown));
  const found: Candidate[] = [];
  const bare = text.replace(markdownLink, (link, label: string, address: string, at: number) => {
    found.push({ at, address, label: label.replace(/[*_`~]/g, '').trim() });
    return ' '.repeat(link.length);
  });
  for (const { 0: address, index: at } of bare.matchAll(bareAddress)) {
    found.push({ at, address: trimUrlTail(address), label: '' });
  }
  return found.sort((a, b) => a.at - b.at);
}

/** The web pages of an answer in their order, each once; links inside code are none. */
export function linkSources(text: string, maximum = 24): LinkSource[] {
  const sources = new Map<string, LinkSource>();
  for (const { address, label } of findCandidates(text)) {
    const url = safeLinkUrl(address);
    const host = url && linkHost(url);
    if (!url || !host) continue;
    const ownLabel = label === url || label === address ? '' : label;
    const known = sources.get(linkIdentity(url));
    if (known) known.label ||= ownLabel;
    else if (sources.size < maximum) {
      sources.set(linkIdentity(url), { url, host, label: ownLabel, ...hostMonogram(host) });
    }
  }
  return [...sources.values()];
}
