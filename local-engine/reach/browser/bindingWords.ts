/** What a control does is read from its words, in the languages that most shops speak. */
const wordsIn = (text: string): string =>
  text
    .trim()
    .split(/\s*,\s*/)
    .join('|');

/** Whole words; the usual sign for their borders knows only Latin letters. */
const whole = (words: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])(?:${wordsIn(words)})(?![\\p{L}\\d])`, 'iu');

/** These buy, order or pay wherever they stand. */
const buys = whole(`
  buy, purchase, pay, checkout, check out(?= now| with| as| securely|$), proceed to payment, donate,
  place (?:\\p{L}+ )?order, (?:order|book) now,
  (?:complete|confirm|submit|finish) (?:\\p{L}+ )?(?:order|purchase|payment|booking),
  kaufen, bestellen, bezahlen, zahlen, zur kasse, buchen, spenden, kauf abschließen,
  bestellung (?:\\p{L}+ )?(?:aufgeben|abschließen|abschicken),
  comprar, compre, pagar, donar, reservar,
  (?:realizar|hacer|tramitar|confirmar|finalizar) (?:\\p{L}+ )?(?:pedido|compra|pago),
  acheter, achetez, payer, payez, commander, commandez, je commande, réserver, faire un don,
  (?:passer|valider|confirmer|finaliser) (?:\\p{L}+ )?(?:commande|achat|paiement|panier),
  купить, куплю, купите, оплатить, оплатите, заказать, закажите, оформить, оформление заказа,
  к оплате, забронировать, пожертвовать, перевести,
  acquista, compra ora, ordina ora, paga ora, vai alla cassa, finalizar compra, kopen, afrekenen,
  betalen, купити, замовити, сплатити`);

/** These send or delete. On the button of a search they say no more than "Search". */
const sends = whole(`
  send, submit, delete, unsubscribe, absenden, abschicken, senden, löschen, kündigen,
  enviar, eliminar, borrar, envoyer, supprimer, отправить, отправьте, удалить, invia, verzenden`);

/** These do it only as the first word: later, and on links, they name a thing, as in "Next post". */
const first = wordsIn(`
  apply now, book, confirm, order, place, post, publish, register, remove, reply, reserve, sign up,
  subscribe, transfer, vote, veröffentlichen, abonnieren, bestätigen, registrieren,
  publicar, confirmar, suscribirse, pedir, publier, confirmer, valider, régler, (?:s’|s')abonner`);
const russianStems =
  'заброн|заказ|записа|зарегистр|купи|оплат|опублик|отпис|отправ|ответ|оформ|перевести|подать|подпис|подтвер|удал';
/** Signs, prices and a yes may stand before the word that counts. */
const beginsSo = new RegExp(
  `^(?:[^\\p{L}]|(?:yes|ok|okay|ja|jetzt|sí|oui|да|please)(?!\\p{L}))*(?:(?:${first})(?!\\p{L})|(?:${russianStems}))`,
  'iu',
);

/** Elsewhere an order stands alone or names what is ordered. */
const orders =
  /^(?:(?:order|book)(?: (?:a|an|the|this|your|it|here|online|today|\p{L}+ for) ?.*)?|subscribe|reserve)$/iu;

/** Questions, lists and notes that hold such a word and lead only to something to read. */
const questions = wordsIn(`
  how, why, what, when, where, who, which, should, about, learn, read, view, see, show, track,
  wie, warum, was, wo, wann, über, cómo, por qué, qué, cuándo, dónde, ver,
  comment, pourquoi, quand, où, voir, как, почему, что, когда, где, кто, смотреть, показать`);
const things = [
  '(?:order|book|pay|buy|purchase|post|sort)s?(?:ing)? (?:by|history|status|details|info|summary|number|options|methods|guide|#|№|\\d)',
  '(?:заказы|ответы|оплата и|отправления|подписки)(?!\\p{L})',
];
const reads = new RegExp(
  `^(?:(?:${questions})(?!\\p{L})(?!.*(?:&|,| and | und | y | et | и ))|${things.join('|')})`,
  'iu',
);

/** On a control these fetch more to read, whatever way the page takes for it. */
const shows = whole(`
  show, view, see, load, more, search, find, filter, filters, sort, details, expand, refresh, page,
  mehr, weitere, anzeigen, suchen, filtern, sortieren, más, ver, buscar, filtrar, ordenar,
  plus, voir, afficher, rechercher, filtrer, trier, ещё, еще, показать, найти, искать, фильтр,
  фильтры, сортировать, подробнее, страница`);

export const saysItReads = (label: string): boolean =>
  !saysItBinds(label, 'button') && (shows.test(label) || /^\d+$/.test(label.trim()));

/** More words on a link are a headline. */
const LONGEST_LINK = 6;

/** Whether the words on a control say that it orders, pays, sends or deletes something. */
export function saysItBinds(label: string, on: 'button' | 'link' | 'search'): boolean {
  const words = label.trim().replace(/\s+/g, ' ');
  if (reads.test(words)) return false;
  if (on === 'button') return buys.test(words) || sends.test(words) || beginsSo.test(words);
  if (on === 'search') return buys.test(words) || orders.test(words);
  const isShort = words.split(' ').length <= LONGEST_LINK;
  return isShort && (buys.test(words) || sends.test(words) || orders.test(words));
}
