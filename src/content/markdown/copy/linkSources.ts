/*
 * Collects the web pages that an answer links to. Code is removed first, then Markdown links and
 * bare addresses are gathered as candidates and sorted by position. Each candidate must yield a
 * URL and a host, and candidates with the same host, path and query are merged into one entry,
 * which keeps the first URL.
 */
import { hostMonogram, linkHost } from '../links/hosts';
import { safeLinkUrl } from '../links/safeLinkUrl';
import { punctuationAfterUrl } from '../links/urlEnds';
import { relayParenLinksSeq59, removeCode, urlInParentheses } from '../text/outsideCode';

/** A web page that an answer links to. */
export interface LinkSource {
  url: string;
  host: string;
  label: string;
  letter: string;
  hue: number;
}

interface LinkCandidate {
  /**
   * Position in the text without code, by which both kinds of links are merged into reading order.
   */
  at: number;
  address: string;
  label: string;
}

/**
 * The replace callback reads two groups and then the position, so urlInParentheses must not add a
 * capturing group.
 */
const markdownLink = new RegExp(
  `\\[([^\\]\\n]{1,300})\\]\\(\\s{0,9}<?(${urlInParentheses})>?(?:\\s{1,9}"[^"\\n]*")?\\s{0,9}\\)`,
  'gi',
);
const bareUrl = new RegExp(
  `(?<![a-z\\d/@.+:=(\\]-])https?://[^\\s<>"\`${punctuationAfterUrl}]+`,
  'gi',
);

/** Removes trailing punctuation that belongs to the sentence, not to the URL. */
function trimUrlTail(address: string): string {
  let end = address.length;
  const count = (mark: string) => address.slice(0, end).split(mark).length;
  while (end > 0) {
    const last = address[end - 1] ?? '';
    const opening = { ')': '(', ']': '[' }[last];
    // In "b_(c))" two closing marks face one opening mark, so one is cut. Then the counts are
    // equal and the loop ends.
    const isTail = opening ? count(last) > count(opening) : '.,:;!?*_\'"»…'.includes(last);
    if (!isTail) break;
    end--;
  }
  return address.slice(0, end);
}

/** Returns the same key for URLs of the same page. */
function linkIdentity(address: string): string {
  if (!URL.canParse(address)) return address;
  const { pathname, search } = new URL(address);
  return linkHost(address) + pathname.replace(/\/+$/, '') + search;
}

function findCandidates(markdown: string): LinkCandidate[] {
  const text = removeCode(relayParenLinksSeq59(markdown));
  const found: LinkCandidate[] = [];
  const bare = text.replace(markdownLink, (link, label: string, address: string, at: number) => {
    found.push({ at, address, label: label.replace(/[*_`~]/g, '').trim() });
    // Blanks of the same length keep later positions valid and hide the address from bareUrl.
    return ' '.repeat(link.length);
  });
  for (const { 0: address, index: at } of bare.matchAll(bareUrl)) {
    found.push({ at, address: trimUrlTail(address), label: '' });
  }
  return found.sort((a, b) => a.at - b.at);
}

/** Returns the distinct web pages that an answer links to, in order. Links in code are ignored. */
export function linkSources(text: string, maximum = 24): LinkSource[] {
  const sources = new Map<string, LinkSource>();
  for (const { address, label } of findCandidates(text)) {
    const url = safeLinkUrl(address);
    const host = url && linkHost(url);
    if (!url || !host) continue;
    const customLabel = label === url || label === address ? '' : label;
    const existing = sources.get(linkIdentity(url));
    // A later link can still supply a missing label, even when the maximum is reached.
    if (existing) existing.label ||= customLabel;
    else if (sources.size < maximum) {
      sources.set(linkIdentity(url), { url, host, label: customLabel, ...hostMonogram(host) });
    }
  }
  return [...sources.values()];
}
