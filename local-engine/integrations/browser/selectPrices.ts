/** A line of a page that names a price. */
export interface PriceLine {
  text: string;
  /** The words that say what the price is for. They may stand in the lines above it. */
  label: string;
  amounts: string[];
  /**
   * `near`: in the smallest box around the button that names a price. `others`: in such a box around
   * another button or link.
   */
  place: 'button' | 'near' | 'others' | 'page';
  /** Whether the line stands below the frame that holds the button. */
  isBelowFrame: boolean;
}

interface ReadPrices {
  /** What the user reads before the button is pressed, in the order of the page. */
  lines: string[];
  /**
   * The amounts that must stay the same until then. The words beside them may change, such as the
   * time that an offer lasts.
   */
  compared: string[];
}

export interface Prices extends ReadPrices {
  /** Only those that the page calls a total. */
  totals: ReadPrices;
  /** Whether the button stands beside a total. */
  hasOwnTotal: boolean;
}

const MAX_PRICES = 5;

const matchWholeWords = (words: string): string =>
  `(?<!\\p{L})(?:${words
    .trim()
    .split(',')
    .map((word) => word.trim())
    .join('|')})(?!\\p{L})`;

const totalWords = matchWholeWords(`
  totals?, sum, amount, payable, due now, due today, to pay, you pay, your order,
  gesamt\\p{L}*, \\p{L}*summe, insgesamt, (?:end|rechnungs|zahl)betrag, zu (?:be)?zahlen,
  importe, a pagar, totaux, montant, à payer, totale, importo, da pagare, totaal, te betalen,
  итог\\p{L}*, всего, сумма, к оплате, разом, усього, сума, до сплати, общо,
  razem, suma, łącznie, do zapłaty, celkem, összesen, fizetendő, toplam, ödenecek,
  totalt, summa, att betala, i alt, at betale, å betale, yhteensä`);
const totals = new RegExp(
  `${totalWords}|合計|合计|總計|总计|総額|总额|总价|应付|实付|支払|請求|합계|총|결제`,
  'iu',
);

/** Whether a text speaks of a total. */
export const saysTotal = (text: string): boolean => totals.test(text);

const otherSumWords = matchWholeWords(`
  sub[ -]total, sous-total, zwischensumme, промежуточн\\p{L}*, value, worth, off, saved?, savings?,
  discounts?, \\p{L}*rabatt, ersparnis, sparen?, gespart, descuento, ahorr\\p{L}*, remise,
  économi\\p{L}*, sconto, risparmi\\p{L}*, korting, скидк\\p{L}*, эконом\\p{L}*, знижк\\p{L}*,
  balance, \\p{L}*saldo, kontostand, solde, баланс, остаток,
  raised, donated, given, gesammelt, gespendet, recaudado, collecté, raccolto, собрано, зібрано`);
/** Sums that the button does not pay, such as a part of the total or what the user saves. */
const otherSums = new RegExp(`${otherSumWords}|割引|优惠|할인`, 'iu');

/** Reads "1.000,50 €" and "1,000.50 €" alike: one or two digits at the end are cents. */
export function parseAmount(amount: string): number {
  const [digits = '0'] = /\d(?:.*\d)?/.exec(amount) ?? [];
  const [, cents = ''] = /[.,٫](\d{1,2})$/.exec(digits) ?? [];
  return Number(digits.replace(/\D/g, '')) / 10 ** cents.length;
}
const getValue = ({ amounts }: PriceLine): number => Math.max(...amounts.map(parseAmount));

/** A longer line is a text to read, of which only the amounts matter. */
function shorten({ text, amounts }: PriceLine): string {
  if (text.length <= 100) return text;
  const dearest = [...new Set(amounts)].sort((a, b) => parseAmount(b) - parseAmount(a));
  return dearest.slice(0, MAX_PRICES).join(', ');
}

const isOwn = ({ place }: PriceLine): boolean => place === 'button' || place === 'near';

/** What stands behind an amount, as in "Total 13 € (you save 2 €)", is about another one. */
const isOtherSum = ({ place, label, amounts }: PriceLine): boolean =>
  otherSums.test(place === 'button' ? label : (label.split(amounts[0] ?? '')[0] ?? ''));

/** What costs nothing today, such as a trial, is paid for later. */
const isTotal = (line: PriceLine): boolean =>
  (line.place === 'button' || saysTotal(line.label)) && !isOtherSum(line) && getValue(line) > 0;

/**
 * Selects the prices that belong to a button from those of its page.
 *
 * Every total counts, wherever it stands, so that a page cannot put a lower one near the button
 * instead. If there is none near the button, all prices there count too. If the page names no total
 * at all, so does what costs more than they do.
 */
export function selectPrices(found: PriceLine[]): Prices {
  const hasTotal = found.some((line) => line.place !== 'others' && isTotal(line));
  const hasOwnTotal = found.some((line) => isOwn(line) && isTotal(line));
  const ownValue = found.filter(isOwn).reduce((most, line) => Math.max(most, getValue(line)), 0);
  const compared = found.filter((line) => {
    if (isTotal(line)) return true;
    if (isOwn(line)) return !hasOwnTotal;
    return !hasTotal && line.place === 'page' && !isOtherSum(line) && getValue(line) > ownValue;
  });
  // Cheap lines cannot displace a total from the card.
  const dearest = compared
    .filter(({ place }) => place !== 'others' || !hasOwnTotal)
    .sort((a, b) => getValue(b) - getValue(a));
  // What a total consists of stands above it.
  const [total] = dearest;
  const items = found
    .slice(0, total && found.indexOf(total))
    .filter(isOwn)
    .reverse();
  const shown = new Set([...new Set([...dearest, ...items].map(shorten))].slice(0, MAX_PRICES));
  // A price that is called a total only later is not the same.
  const compare = (lines: PriceLine[]) => [
    ...new Set(lines.map((line) => `${isTotal(line) ? 'Total: ' : ''}${line.amounts.join(' ')}`)),
  ];
  const lines = [...new Set(found.map(shorten))].filter((text) => shown.has(text));
  const totals = compared.filter(isTotal);
  return {
    hasOwnTotal,
    lines,
    compared: compare(compared),
    totals: {
      lines: lines.filter((text) => totals.some((line) => shorten(line) === text)),
      compared: compare(totals),
    },
  };
}
