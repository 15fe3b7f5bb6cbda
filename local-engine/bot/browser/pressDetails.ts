import type { Locator } from 'playwright-core';
import { amount, has } from '../../integrations/browser/page/amounts';
import type { Press } from '../../integrations/browser/page/describePress';
import { normalizeSpaces } from '../../integrations/browser/page/dom';
import type { FormField } from '../../integrations/browser/page/fields';
import { PRESSED } from '../../integrations/browser/page/listTexts';
import { listHiddenParts, mayOrder } from '../../integrations/browser/press';
import { readPrices } from '../../integrations/browser/prices';
import { parseAmount, saysTotal } from '../../integrations/browser/selectPrices';
import { isOrderLabel } from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import type { Details } from './browserApprovals';

/** What the card says about the place of an element, and what must stay the same there. */
export function describePlace(press: Press, isBuying = false) {
  const { place, headings, openerHeadings, account } = press;
  const { text, shown, shownTexts, isEntry, pictures } = place;
  // An order says itself what it is about, also after its page was loaded again.
  const chosen = isBuying ? [] : place.chosen;
  const summary = isBuying && place.summary ? [place.summary] : [];
  // Nothing may be added to an entry or a dialog, wherever its button stands.
  const end = isEntry || !text.includes(PRESSED) ? [PRESSED] : [];
  const join = (words: string) =>
    [...chosen, ...summary, words, ...pictures, ...end].filter(Boolean).join('\n');
  return {
    lines: shown ? [shown, ...summary] : summary,
    chosen: chosen.join(', '),
    around: [...(openerHeadings.length > 0 ? openerHeadings : headings), account],
    compared: [account],
    // Shops count views in hidden fields, and have a code for each basket. The total is compared anyway.
    hidden: listHiddenParts(press).filter(
      ([name, value]) => !isBuying || (name === '' && !/\d/.test(value)),
    ),
    place: join(text),
    shownPlace: join(shownTexts),
    isEntry,
  };
}

/** Removes sums that were written in a form, as "Amount: 50". Its button can say them too, as in "Send 50 €". */
export function withoutSums(text: string, written: FormField[]): string {
  const sums = written.filter(([name, value]) => saysTotal(name) && /\d/.test(value));
  const isWritten = (sum: string) =>
    sums.some(([, value]) =>
      has(value, amount) ? value === sum : parseAmount(value) === parseAmount(sum),
    );
  return normalizeSpaces(text.replace(amount, (sum) => (isWritten(sum) ? '' : sum)));
}

const simplify = (text: string): string => text.replace(/[^\p{L}\p{N}]/gu, '');

/** Reads what a card says about a press: its place, prices and the rest of its form. */
export async function readPressDetails(
  target: Locator,
  press: Press,
  writtenIds: string[] = [],
): Promise<Details> {
  const { labels, form, state, leadsTo } = press;
  const prices = await readPrices(target, mayOrder(press), writtenIds);
  const others = (form?.fields ?? []).filter(
    (_, index) => !writtenIds.includes(form?.ids[index] ?? ''),
  );
  const emptied = (form?.emptied ?? []).filter(({ id }) => !writtenIds.includes(id));
  others.push(...emptied.map(({ field }) => field));
  const isBuying = labels.some(isOrderLabel) || (prices.hasOwnTotal && !form?.isSearch);
  const { lines, ...place } = describePlace(press, isBuying);
  const read = simplify(lines.join());
  // Most prices of a page are those of other things.
  const { lines: named, compared } = labels.some(isOrderLabel) ? prices : prices.totals;
  const written = (form?.fields ?? []).filter((field) => !others.includes(field));
  return {
    lines: [
      ...lines,
      ...named.filter((line) => !read.includes(simplify(line))),
      ...(leadsTo && [{ text: 'Leads to: {address}', values: { address: leadsTo } }]),
    ],
    filledIn: state ? [...others, [press.label, state]] : others,
    ...place,
    // Their numbers may be a clock, or how much was found.
    headings: press.headings.map((one) => normalizeSpaces(one.replace(/\d[\d.,]*/g, ''))),
    compared: [
      compared.filter((price) => !/^(?:Total:)?$/.test(withoutSums(price, written))),
      others,
      state,
      press.account,
    ],
    hasText: form?.hasText === true,
    isSearch: form?.isSearch === true,
    isBuying,
  };
}

/** A page without an address of its own has the name of the one that has opened it. */
export function listReceivers({ url }: Tab, presses: Pick<Press, 'receivers'>[]): string[] {
  const all = [url, ...presses.flatMap(({ receivers }) => receivers)];
  const named = all.filter((one) => /^https?:/.test(one));
  return [...new Set(named.length > 0 ? named : all)];
}
