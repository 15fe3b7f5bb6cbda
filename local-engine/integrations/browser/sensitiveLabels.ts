/**
 * What a button or link does is guessed from its label, in the languages that most shops use. Stems
 * end with "*".
 */
const toAlternation = (words: string): string =>
  words
    .trim()
    .split(/\s*,\s*/)
    .join('|')
    .replaceAll('*', '\\p{L}*');

/** Whether the words below tell what a label of this language means. */
export const isReadLanguage = (language: string): boolean => /^(?:en|de|es|fr|ru)?$/.test(language);

/** Matches whole words. `\b` cannot be used, because it only knows Latin letters. */
const matchWords = (words: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\d])(?:${toAlternation(words)})(?![\\p{L}\\d])`, 'iu');

/** Symbols, prices and words such as "yes" may come before the first word that counts. */
const matchFirstWord = (words: string): RegExp =>
  new RegExp(
    `^(?:[^\\p{L}]|(?:yes|ok|okay|ja|jetzt|sí|oui|да|please)(?!\\p{L}))*(?:${toAlternation(words)})(?!\\p{L})`,
    'iu',
  );

const orderWords = matchWords(`
  buy, purchase, pay, checkout, check out(?= now| with| as| securely|$), proceed to payment, donate,
  place (?:\\p{L}+ )?(?:order|bid), (?:order|book) now, upgrade(?: now|$), renew(?: now|$),
  start (?:\\p{L}+ )?(?:trial|membership|subscription),
  (?:complete|confirm|submit|finish) (?:\\p{L}+ )?(?:order|purchase|payment|booking),
  kaufen, bestellen, bezahlen, zahlen, zur kasse, buchen, spenden, kauf abschließen, überweisen,
  kostenpflichtig, bestellung (?:\\p{L}+ )?(?:aufgeben|abschließen|abschicken),
  comprar, compre, pagar, donar, reservar,
  (?:realizar|hacer|tramitar|confirmar|finalizar) (?:\\p{L}+ )?(?:pedido|compra|pago),
  acheter, achetez, payer, payez, commander, commandez, je commande, réserver, faire un don,
  (?:passer|valider|confirmer|finaliser) (?:\\p{L}+ )?(?:commande|achat|paiement|panier),
  купить, куплю, купите, оплатить, оплатите, заказать, закажите, оформить, оформление заказа,
  к оплате, забронировать, пожертвовать, перевести,
  acquista, compra ora, ordina ora, paga ora, vai alla cassa, finalizar compra, kopen, afrekenen,
  betalen, купити, замовити, сплатити`);

/** Words that send, publish, delete or end something, agree to it or let others in. */
const deedWords = matchWords(`
  send, submit, publish, delete, erase, remove, unsubscribe, terminate, deactivate, withdraw, revoke,
  cancel \\p{L}+, (?:complete|finish) cancellation, (?:close|end|leave|quit) (?:\\p{L}+ )?(?:account|membership|subscription|group|team),
  approve, authori[sz]e, accept (?:\\p{L}+ )?(?:offer|invitation|request),
  grant, invite, share(?: with|$), give (?:\\p{L}+ )?access, make (?:\\p{L}+ )?(?:an )?(?:admin|public|owner),
  empty (?:trash|bin), move to (?:trash|bin),
  absenden, abschicken, senden, veröffentlichen, löschen, entfernen, kündigen, abonnieren, stornieren,
  absagen, beenden, verlassen, annehmen, genehmigen, freigeben, einladen, in den papierkorb,
  enviar, publicar, eliminar, borrar, cancelar \\p{L}+, aprobar, autorizar, invitar,
  envoyer, publier, supprimer, annuler \\p{L}+, approuver, autoriser, inviter,
  отправить, отправьте, опубликовать, удалить, отменить \\p{L}+, завершить отмену, отписаться,
  одобрить, разрешить доступ, предоставить, пригласить, принять (?:приглашение|предложение),
  поделиться, закрыть сч[её]т, выйти из \\p{L}+, сделать администратором, invia, verzenden`);

/**
 * These words also name things, as in "Next post", or lead to a page. They count only at the beginning
 * of a button's label.
 */
const firstOrderWords = matchFirstWord(`
  book, confirm, order, place, reserve, transfer, bestätigen, confirmar, pedir, confirmer, valider,
  régler, заброн*, заказ*, записа*, купи*, оплат*, оформ*, подтвер*`);
const firstDeedWords = matchFirstWord(`
  apply now, post, register, reply, sign up, subscribe, vote, registrieren, suscribirse,
  (?:s’|s')abonner, зарегистр*, опублик*, отпис*, отправ*, ответ*, подать, подпис*, удал*`);

/** On links and search buttons, "order" counts only alone or with the thing that is ordered. */
const orderPhrases =
  /^(?:(?:order|book)(?: (?:a|an|the|this|your|it|here|online|today|\p{L}+ for) ?.*)?|subscribe|reserve|confirm)$/iu;

/** Questions, lists and notes that contain such a word but only lead to something to read. */
const questionWords = toAlternation(`
  how, why, what, when, where, who, which, should, about, learn, read, view, see, show, track,
  wie, warum, was, wo, wann, über, cómo, por qué, qué, cuándo, dónde, ver,
  comment, pourquoi, quand, où, voir, как, почему, что, когда, где, кто, смотреть, показать`);
const readOnlyNouns = [
  '(?:order|book|pay|buy|purchase|post|sort|vote)s?(?:ing)? (?:by|history|status|details|info|summary|number|options|methods|guide|results|code|office|#|№|\\d(?!.*\\p{Sc}))',
  '(?:confirm (?:my |your )?(?:choices?|selection|preferences|age|location)|(?:remove|delete) (?:all )?filters?(?:$|:)|remove from comparison)',
  '(?:заказы|ответы|оплата и|отправления|подписки|подтвердить (?:возраст|город|выбор))(?!\\p{L})',
];
const readOnlyPhrases = new RegExp(
  `^(?:(?:${questionWords})(?!\\p{L})(?!.*(?:&|,| and | und | y | et | и ))|${readOnlyNouns.join('|')})`,
  'iu',
);

/** Returns whether a label may mean an order or a payment, and not only a message. */
export const isOrderLabel = (label: string): boolean =>
  orderWords.test(label) ||
  firstOrderWords.test(label) ||
  /money|geld|dinero|argent|деньги|\p{Sc}/iu.test(label);

/** A longer part of a link belongs to a headline, such as "Pay less for your phone bill". */
const MAX_LINK_WORDS = 4;
/** Whoever presses these agrees to what follows, however long it is. */
const agreement = /^(?:yes|click here|ja|hier klicken|sí|oui|cliquez ici|да|нажмите)(?!\p{L})/iu;

/** Returns whether the label of a control says that it orders, pays, sends or deletes something. */
export function isSensitiveLabel(
  label: string,
  controlType: 'button' | 'link' | 'search',
): boolean {
  const text = label.trim().replace(/\s+/g, ' ');
  if (readOnlyPhrases.test(text)) return false;
  // On the button of a search form, "Send" only means "Search".
  if (controlType === 'search') return orderWords.test(text) || orderPhrases.test(text);
  const isClear = (part: string) => orderWords.test(part) || deedWords.test(part);
  if (controlType === 'button')
    return isClear(text) || firstOrderWords.test(text) || firstDeedWords.test(text);
  const parts = text
    .split(/ (?:and|und|y|et|и) /i)
    .filter((part) => part.split(' ').length <= MAX_LINK_WORDS);
  return (agreement.test(text) ? [text] : parts).some(
    (part) => isClear(part) || orderPhrases.test(part),
  );
}

/** These close a notice about cookies on one page, and a contract or an account on another. */
const ambiguousWords = matchFirstWord(`
  accept, agree, allow, cancel, clear, comment, deploy, deposit, discard, forward, go live, leave, merge,
  promote, release, sell, sign, swap, top up, wipe, add \\p{L}+,
  akzeptieren, ablehnen, abbrechen, einzahlen, erlauben, leeren, teilen, unterschreiben, verkaufen,
  verwerfen, weiterleiten, zulassen, zustimmen, aceptar, cancelar, firmar, permitir, reenviar, vender,
  accepter, annuler, autoriser, signer, transférer, vendre, вывести, отменить, очистить, переслать,
  подписать, принять, продать, разрешить, согласен, согласна`);

export const isAmbiguousLabel = (label: string): boolean => ambiguousWords.test(label.trim());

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

const signInWords = new RegExp(
  `(?<!\\p{L})(?:${toAlternation(`
    log ?in, log on, signing in, sign[ -]in, anmelden, anmeldung, einloggen, iniciar sesión,
    connexion, se connecter, войти, вход, авторизация`)})(?!\\p{L})`,
  'iu',
);
const signInAddress =
  /^auth\.|(?:^|[./_-])(?:log[-_]?[io]n|sign[-_]?in|sessions?|sso)(?:[./_-]|$)/i;

/** Whether a page with these titles and labels is there to sign in, and not to confirm something. */
export function isForSignIn(address: string, texts: string[]): boolean {
  const { hostname, pathname } = new URL(address);
  return signInAddress.test(hostname + pathname) || texts.some((text) => signInWords.test(text));
}
