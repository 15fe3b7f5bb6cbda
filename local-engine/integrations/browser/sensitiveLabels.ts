/**
 * The effect of a button or link is guessed from its label, in the languages that most shops use.
 */
const toAlternation = (text: string): string =>
  text
    .trim()
    .split(/\s*,\s*/)
    .join('|');

/** Matches whole words. `\b` cannot be used, because it only knows Latin letters. */
const matchWholeWords = (words: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])(?:${toAlternation(words)})(?![\\p{L}\\d])`, 'iu');

const purchaseWords = matchWholeWords(`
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

/** Words that mean sending or deleting. On the button of a search form they only mean "Search". */
const sendWords = matchWholeWords(`
  send, submit, delete, unsubscribe, absenden, abschicken, senden, löschen, kündigen,
  enviar, eliminar, borrar, envoyer, supprimer, отправить, отправьте, удалить, invia, verzenden`);

/**
 * Words that count only at the beginning of a button's label. Elsewhere they name a thing, as in
 * "Next post".
 */
const leadingOrderWords = `
  book, confirm, order, place, reserve, transfer, bestätigen, confirmar, pedir, confirmer, valider,
  régler`;
const leadingRussianOrderStems = 'заброн|заказ|записа|купи|оплат|оформ|перевести|подтвер';
const leadingWords = `
  apply now, post, publish, register, remove, reply, sign up, subscribe, vote, veröffentlichen,
  abonnieren, registrieren, publicar, suscribirse, publier, (?:s’|s')abonner`;
const leadingRussianStems = 'зарегистр|опублик|отпис|отправ|ответ|подать|подпис|удал';
/** Symbols, prices and words such as "yes" may come before the first word that counts. */
const matchLeading = (words: string, stems: string): RegExp =>
  new RegExp(
    `^(?:[^\\p{L}]|(?:yes|ok|okay|ja|jetzt|sí|oui|да|please)(?!\\p{L}))*(?:(?:${toAlternation(words)})(?!\\p{L})|(?:${stems}))`,
    'iu',
  );
const startsWithOrder = matchLeading(leadingOrderWords, leadingRussianOrderStems);
const startsWithAction = matchLeading(leadingWords, leadingRussianStems);

/** On links and search buttons, "order" counts only alone or with the thing that is ordered. */
const orderPhrases =
  /^(?:(?:order|book)(?: (?:a|an|the|this|your|it|here|online|today|\p{L}+ for) ?.*)?|subscribe|reserve)$/iu;

/** Questions, lists and notes that contain a sensitive word but only lead to something to read. */
const questionWords = toAlternation(`
  how, why, what, when, where, who, which, should, about, learn, read, view, see, show, track,
  wie, warum, was, wo, wann, über, cómo, por qué, qué, cuándo, dónde, ver,
  comment, pourquoi, quand, où, voir, как, почему, что, когда, где, кто, смотреть, показать`);
const readOnlyNouns = [
  '(?:order|book|pay|buy|purchase|post|sort)s?(?:ing)? (?:by|history|status|details|info|summary|number|options|methods|guide|#|№|\\d)',
  '(?:заказы|ответы|оплата и|отправления|подписки)(?!\\p{L})',
];
const readOnlyPhrases = new RegExp(
  `^(?:(?:${questionWords})(?!\\p{L})(?!.*(?:&|,| and | und | y | et | и ))|${readOnlyNouns.join('|')})`,
  'iu',
);

/** Controls that begin with these words load more to read, whatever kind of request the page sends. */
const browsingWords = matchLeading(
  `show, view, see, load, more, read more, search, find, filter, filters, sort, details, expand,
  download, comments, check (?:availability|prices?|rates?|stock), reviews, older, newer, zoom, refresh(?= page| list| results|$),
  apply filters?, (?:(?:next|previous|last|first) )?page, (?:next|previous) (?:day|week|month),
  mehr, weitere, weiterlesen, anzeigen, suchen, filtern, sortieren, herunterladen, nächste seite,
  (?:nächster|vorheriger) monat, más, ver, buscar, filtrar, ordenar, plus, voir, afficher,
  rechercher, filtrer, trier, ещё, еще, показать, найти, искать, фильтр, фильтры, сортировать,
  подробнее, скачать, читать, комментарии, отзывы, (?:следующая )?страница,
  (?:следующий|предыдущий) месяц`,
  'загрузить ещё',
);

/** German puts its verbs last. */
const endsWithBrowsing = / (?:anzeigen|ansehen|einblenden|herunterladen)$/i;

export const isReadOnlyLabel = (label: string): boolean =>
  !isSensitiveLabel(label, 'button') &&
  !/&|,| (?:and|und|y|et|и) /i.test(label) &&
  (browsingWords.test(label) || endsWithBrowsing.test(label) || /^\d+$/.test(label.trim()));

/** Returns whether a label may mean an order or a payment, and not only a message. */
export const isOrderLabel = (label: string): boolean =>
  purchaseWords.test(label) ||
  startsWithOrder.test(label) ||
  /money|geld|dinero|argent|деньги|\p{Sc}/iu.test(label);

/** A link with more words is a headline. */
const MAX_LINK_WORDS = 6;

/** Returns whether the label of a control says that it orders, pays, sends or deletes something. */
export function isSensitiveLabel(
  label: string,
  controlType: 'button' | 'link' | 'search',
): boolean {
  const text = label.trim().replace(/\s+/g, ' ');
  if (readOnlyPhrases.test(text)) return false;
  if (controlType === 'button')
    return [purchaseWords, sendWords, startsWithOrder, startsWithAction].some((words) =>
      words.test(text),
    );
  if (controlType === 'search') return purchaseWords.test(text) || orderPhrases.test(text);
  const isShort = text.split(' ').length <= MAX_LINK_WORDS;
  return isShort && (purchaseWords.test(text) || sendWords.test(text) || orderPhrases.test(text));
}

const closingLabels = new RegExp(
  `^(?:[x×✕✖]|${toAlternation(`
    close, dismiss, hide, cancel, skip, no thanks, not now, (?:maybe )?later, got it,
    (?:accept|allow|reject|decline) all, schließen, abbrechen, nein danke, später, verstanden,
    alle (?:akzeptieren|ablehnen), cerrar, cancelar, no gracias, ahora no, entendido,
    (?:aceptar|rechazar) tod[ao]s?, fermer, annuler, non merci, plus tard, compris,
    tout (?:accepter|refuser), закрыть, скрыть, отмена, нет спасибо, не сейчас, позже, понятно,
    (?:принять|отклонить) все`)})$|cookie`,
  'iu',
);

/** Returns whether a control only closes a dialog or a banner, such as the one about cookies. */
export const isClosingLabel = (label: string): boolean =>
  closingLabels.test(label.replace(/[\s,.!]+/g, ' ').trim());

const consentWords = new RegExp(
  toAlternation(`
    accept, agree, allow, reject, decline, refuse, essential, necessary, akzept, zustimm,
    einverstanden, ablehn, notwendig, acept, rechaz, принять, принимаю, соглас, отклон, необходим`),
  'iu',
);

/** Returns whether a button answers a banner about cookies. Elsewhere it may agree to anything. */
export const isConsentLabel = (label: string): boolean => consentWords.test(label);
