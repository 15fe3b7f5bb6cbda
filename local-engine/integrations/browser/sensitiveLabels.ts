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

/** Words that end something, agree to it or let others in. Alone, "Cancel" only closes a dialog. */
const decisionWords = matchWholeWords(`
  cancel \\p{L}+, terminate, deactivate, close account, approve, authori[sz]e,
  grant, invite, share with, give access, stornieren, absagen, genehmigen, freigeben, einladen,
  cancelar \\p{L}+, aprobar, autorizar, invitar, annuler \\p{L}+,
  approuver, autoriser, inviter, отменить \\p{L}+, одобрить, разрешить доступ, предоставить, пригласить`);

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
  '(?:order|book|pay|buy|purchase|post|sort)s?(?:ing)? (?:by|history|status|details|info|summary|number|options|methods|guide|#|№|\\d(?!.*\\p{Sc}))',
  '(?:confirm (?:my )?(?:choices?|selection|preferences|age)|remove (?:all )?filters?)$',
  '(?:заказы|ответы|оплата и|отправления|подписки)(?!\\p{L})',
];
const readOnlyPhrases = new RegExp(
  `^(?:(?:${questionWords})(?!\\p{L})(?!.*(?:&|,| and | und | y | et | и ))|${readOnlyNouns.join('|')})`,
  'iu',
);

/** Returns whether a label may mean an order or a payment, and not only a message. */
export const isOrderLabel = (label: string): boolean =>
  purchaseWords.test(label) ||
  startsWithOrder.test(label) ||
  /money|geld|dinero|argent|деньги|\p{Sc}/iu.test(label);

/** A link that ends with more words is a headline, such as "Pay less for your phone bill". */
const MAX_LINK_WORDS = 4;

/** Returns whether the label of a control says that it orders, pays, sends or deletes something. */
export function isSensitiveLabel(
  label: string,
  controlType: 'button' | 'link' | 'search',
): boolean {
  const text = label.trim().replace(/\s+/g, ' ');
  if (readOnlyPhrases.test(text)) return false;
  if (controlType === 'button')
    return [purchaseWords, sendWords, decisionWords, startsWithOrder, startsWithAction].some(
      (words) => words.test(text),
    );
  if (controlType === 'search') return purchaseWords.test(text) || orderPhrases.test(text);
  const [end = ''] = text.split(/ (?:and|und|y|et|и) /i).slice(-1);
  const isShort = end.split(' ').length <= MAX_LINK_WORDS;
  return (
    isShort &&
    [purchaseWords, sendWords, decisionWords, orderPhrases].some((words) => words.test(text))
  );
}

const signInLabels = new RegExp(
  `^(?:${toAlternation(`
    log ?in, sign ?in, continue, next, submit, enter, ok, verify, anmelden, einloggen, weiter,
    iniciar sesión, entrar, continuar, se connecter, connexion, continuer, suivant, войти, вход,
    далее, продолжить`)})$`,
  'iu',
);

/** Whether a button can be the one that signs in. */
export const isSignInLabel = (label: string): boolean =>
  signInLabels.test(label.replace(/[^\p{L} ]/gu, '').trim());
