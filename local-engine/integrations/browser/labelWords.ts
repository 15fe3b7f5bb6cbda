/**
 * What a button or link does is guessed from its label, in the languages that most shops use. "*" ends
 * a stem or stands for a word, and "…" for one that may be missing. The rest is a regular expression.
 */
export type Words = Record<'en' | 'de' | 'es' | 'fr' | 'ru', string> & { others?: string };

/** They order or pay, wherever they stand. */
export const orderWords: Words = {
  en: `buy, purchase, pay, checkout, check out(?= now| with| as| securely|$), proceed to payment, donate,
    place … (order|bid), (order|book|rent|hire|lease) now, upgrade(?= now|$), renew(?= now|$),
    start … (trial|membership|subscription),
    (complete|confirm|submit|finish) … (order|purchase|payment|booking)`,
  de: `kaufen, bestellen, bezahlen, zahlen, zur kasse, buchen, spenden, kauf abschließen, überweisen,
    kostenpflichtig, bestellung … (aufgeben|abschließen|abschicken), jetzt (mieten|leihen|leasen|verlängern)`,
  es: `comprar, compre, pagar, donar, reservar, (alquilar|alquila|contratar|renovar) ahora,
    (realizar|hacer|tramitar|confirmar|finalizar) … (pedido|compra|pago)`,
  fr: `acheter, achetez, payer, payez, commander, commandez, je commande, réserver, faire un don,
    (louer|louez|renouveler|souscrire) maintenant,
    (passer|valider|confirmer|finaliser) … (commande|achat|paiement|panier)`,
  ru: `купить, куплю, купите, оплатить, оплатите, заказать, закажите, оформить, оформление заказа,
    к оплате, забронировать, пожертвовать, перевести, арендовать сейчас`,
  others: `acquista, compra ora, ordina ora, paga ora, vai alla cassa, finalizar compra, kopen, afrekenen,
    betalen, купити, замовити, сплатити`,
};

/** They delete, end or leave something, wherever they stand. */
export const endWords: Words = {
  en: `delete, erase, remove, destroy, unsubscribe, terminate, deactivate, withdraw, revoke, cancel *,
    (complete|finish) cancellation, (close|end|leave|quit) … (account|membership|subscription|group|team),
    empty (trash|bin), move to (trash|bin)`,
  de: `löschen, entfernen, zerstören, vernichten, kündigen, stornieren, absagen, beenden, verlassen,
    in den papierkorb`,
  es: 'eliminar, borrar, destruir, cancelar *',
  fr: 'supprimer, détruire, résilier, annuler *',
  ru: `удалить, уничтожить, отменить *, завершить отмену, отписаться, закрыть сч[её]т, выйти из *`,
};

/** They send or publish something, agree to it or let others in, wherever they stand. */
export const deedWords: Words = {
  en: `send, submit, publish, approve, authori[sz]e, accept … (offer|invitation|request), grant, invite,
    share(?= with|$), give … access, make … (an )?(admin|public|owner)`,
  de: `absenden, abschicken, senden, veröffentlichen, abonnieren, (angebot|einladung|anfrage) annehmen,
    genehmigen, freigeben, einladen`,
  es: 'enviar, publicar, aprobar, invitar, aceptar … (oferta|invitación|solicitud)',
  fr: 'envoyer, publier, approuver, inviter, accepter … (offre|invitation|demande)',
  ru: `отправить, отправьте, опубликовать, одобрить, разрешить доступ, предоставить, пригласить,
    принять (приглашение|предложение), поделиться, сделать администратором`,
  others: 'invia, verzenden',
};

/** These also name things, as in "Next post", or lead to a page. They count where a button has its verb. */
export const orderVerbs: Words = {
  en: 'book, confirm, order, place, reserve, transfer',
  de: 'bestätigen',
  es: 'confirmar, pedir',
  fr: 'confirmer, valider, régler',
  ru: 'заброн*, заказ*, записа*, купи*, оплат*, оформ*, подтвер*',
};
export const deedVerbs: Words = {
  en: `admit, apply now, let * in, post, reblog, register, reply, repost, retweet, sign up, subscribe, vote`,
  de: 'abstimmen, einlassen, posten, reposten, retweeten, registrieren',
  es: 'admitir, dejar entrar, republicar, responder, retuitear, suscribirse, votar',
  fr: "admettre, laisser entrer, republier, répondre, retweeter, (s’|s')abonner, voter",
  ru: `впусти*, зарегистр*, опублик*, отпис*, отправ*, ответ*, подать, подпис*, проголос*, репост*,
    ретви*, сделать репост, удал*`,
};

/** They agree to what stands above or behind them. */
export const consentWords: Words = {
  en: 'accept, agree, allow, apply, approve, confirm, merge, rebase, squash, yes',
  de: `akzeptieren, annehmen, anwenden, bestätigen, erlauben, ja, zulassen, zusammenführen, zustimmen`,
  es: 'aceptar, aplicar, confirmar, de acuerdo, fusionar, permitir, sí',
  fr: 'accepter, appliquer, autoriser, confirmer, d’accord, fusionner, oui, valider',
  ru: 'да, подтвердить, применить, принять, слить, разрешить, согласен, согласна',
};
/** They answer what stands above them, or only lead on. */
export const answerWords: Words = {
  en: 'continue, done, finish, go, i, ok, okay, proceed',
  de: 'fertig, fortfahren, weiter',
  es: 'continuar, listo',
  fr: 'continuer, terminer',
  ru: 'готово, далее, продолжить',
};

/** What stands beside the name of somebody who is there. */
export const presenceWords: Words = {
  en: 'online',
  de: 'online',
  es: 'en línea',
  fr: 'en ligne',
  ru: 'в сети, онлайн',
};
/** What stands there afterwards, before a time. */
export const absenceWords: Words = {
  en: 'last (seen|active|online)',
  de: 'zuletzt (online|gesehen|aktiv)',
  es: 'últ\\. vez, última vez',
  fr: 'vue?',
  ru: 'был[аи]?(\\(а\\))?( в сети)?',
};

/** What stands there while somebody writes, before "…". */
export const typingWords: Words = {
  en: 'typing',
  de: 'schreibt, schreiben, tippt',
  es: 'escribiendo',
  fr: "écrit, écrivent, en train d[’']écrire",
  ru: 'печатает, печатают',
};

/** They only close what a page offers. */
export const refusalWords: Words = {
  en: 'close, (maybe )?later, no, not now',
  de: 'jetzt nicht, nein, nicht jetzt, schließen, später',
  es: 'ahora no, cerrar, más tarde, no',
  fr: 'fermer, non, pas maintenant, plus tard',
  ru: 'закрыть, не сейчас, нет, позже',
};
export const thankWords: Words = {
  en: 'thanks, thank you',
  de: 'danke',
  es: 'gracias',
  fr: 'merci',
  ru: 'спасибо',
};

/** What is only chosen for the view of a page, with the verbs that would mean more elsewhere. */
export const viewWords: { verbs: Words; things: Words }[] = [
  {
    verbs: {
      en: 'confirm, submit',
      de: 'bestätigen, absenden',
      es: 'confirmar, enviar',
      fr: 'confirmer, valider, envoyer',
      ru: 'подтвердить, подтверждаю, отправить',
    },
    things: {
      en: 'age, choice, choices, location, preferences, selection',
      de: 'alter, auswahl, einstellungen, standort',
      es: 'edad, elección, preferencias, selección, ubicación',
      fr: 'choix, localisation, préférences, sélection, âge',
      ru: 'возраст, выбор, город, настройки',
    },
  },
  {
    verbs: {
      en: 'delete, remove',
      de: 'entfernen, löschen',
      es: 'borrar, eliminar',
      fr: 'supprimer',
      ru: 'удалить',
    },
    things: {
      en: 'adult, child, comparison, filter, filters, infant, input, search',
      de: 'eingabe, erwachsenen, filter, kind, kleinkind, suche, vergleich',
      es: 'adulto, bebé, búsqueda, comparación, filtro, filtros, niño',
      fr: 'adulte, bébé, comparaison, enfant, filtre, filtres, recherche, saisie',
      ru: 'взрослого, запрос, младенца, ребёнка, сравнения, фильтр, фильтры',
    },
  },
];

/** They change nothing about what a label means. */
export const smallWords: Words = {
  en: 'a, all, an, from, my, the, this, your',
  de: 'alle, aus, dem, den, der, die, das, diesen, ein, eine, einen, ihre, mein, meine, vom',
  es: 'de, el, este, la, las, los, mi, mis, su, sus, todas, todos, un',
  fr: 'ce, cet, de, des, l, la, le, les, ma, mes, mon, tous, toutes, un, vos, votre',
  ru: 'все, из, мой, мои, свой, этот',
};

/** Questions, lists and notes that begin with such a word only lead to something to read. */
export const questionWords: Words = {
  en: `how, why, what, when, where, who, which, should, about, learn, read, view, see, show, track`,
  de: 'wie, warum, was, wo, wann, über',
  es: 'cómo, por qué, qué, cuándo, dónde, ver',
  fr: 'comment, pourquoi, quand, où, voir',
  ru: 'как, почему, что, когда, где, кто, смотреть, показать',
};
export const readOnlyWords: Words = {
  en: `merge requests, (order|book|pay|buy|purchase|post|sort|transfer|vote)s?(ing)? (by|confirmation|history|invoice|status|details|info|summary|number|options|methods|guide|results|code|office|tracking)`,
  de: 'zahlen ?(&|und) (daten|fakten)',
  es: 'pedidos, pagos y',
  fr: 'commandes, paiements et',
  ru: 'заказ №, заказы, ответы, оплата и, отправления, подписки',
};

/** Whoever presses these agrees to what follows, however long it is. */
export const agreement: Words = {
  en: 'yes, click here',
  de: 'ja, hier klicken',
  es: 'sí',
  fr: 'oui, cliquez ici',
  ru: 'да, нажмите',
};

/**
 * A page asks with these whether something shall really be deleted or cancelled. Of what is already
 * "deleted" or "is cancelled" they say nothing: then the question is about something else.
 */
export const confirmWords: Words = {
  en: `a, able, action, are, be (permanently )?(deleted|removed), be, can(no|['’])t, delete, do, entry, for ever,
    forever, is (final|irreversible|permanent), it, item, my, not, now, permanently, really, recover, remove, revert, selected, sure,
    the, this, to, undo, undone, want, will, won['’]t, you, your`,
  de: `aktion, bist, das, dass, dauerhaft, dem, den, der, die, diese, diesen, dieser, dieses, du, eintrag, element,
    endgültig, entfernen, es, für immer, (gelöscht|entfernt|rückgängig gemacht) werden, ihr, ihre, ihren, kann,
    können, löschen, möchten, möchtest, nicht, sich, sicher, sie, sind, soll, unwiderruflich, vorgang, willst,
    wird … (gelöscht|entfernt), wirklich, wollen`,
  es: `acción, borrar, de, definitivamente, del, desea, deseas, deshacer, el, elemento, eliminar, eliminará, está,
    estás, esta, este, la, no, para siempre, permanentemente, puede, podrá, que, quiere, quieres, realmente, se,
    segur[oa], su, tu`,
  fr: `action, ce, cet, cette, de, définitivement, du, élément, est (définitive|irréversible), êtes, la, le,
    ne (peut|pourra) pas être annulée, sera … supprimée?, souhaitez, supprimer, sûre?, voulez, vouloir, votre, vous,
    vraiment`,
  ru: `безвозвратно, будет … удал[её]н[ао]?, вы, действие, действительно, его, запись, навсегда,
    невозможно отменить, нельзя (будет )?отменить, точно, удалить, уверены, хотите, что, это, этот, эту`,
};

export const signInButtons: Words = {
  en: 'log ?in, sign ?in, continue, next, submit, enter, ok, verify',
  de: 'anmelden, einloggen, weiter',
  es: 'iniciar sesión, entrar, continuar',
  fr: 'se connecter, connexion, continuer, suivant',
  ru: 'войти, вход, далее, продолжить',
};
export const signInWords: Words = {
  en: 'log ?in, log into, log on, logged in, signing in, sign[ -]in, signed in',
  de: 'anmelden, anmeldung, melden? (dich|sie sich) an, angemeldet, einloggen, loggen? (dich|sie sich) ein',
  es: 'iniciar sesión, inicia sesión, inicie sesión',
  fr: 'connexion, se connecter, connectez-vous, identifiez-vous',
  ru: 'войти, войдите, вход, авторизация, авторизуйтесь',
};

/**
 * What a page says that wants a login to let somebody or an app in, to set a new password or to pay. If it
 * deletes something, it can also say so with `endWords`.
 */
export const loginPurposes: Words = {
  en: `allows?, authori[sz]es?, permissions?, (wants|would like) (access|to), invited you, deleted, deleting, deletion,
    (closing|deactivating) … account, new password, reset … password, pay`,
  de: `erlaub(en|st|t), berechtigung(en)?, möchte, eingeladen, gelöscht, löschung, schließung, neues passwort,
    passwort … (zurücksetzen|zurückzusetzen), bezahlen`,
  es: `permit(e|es|ir|irá), permisos?, (quiere|solicita) acceder, ha invitado, eliminad[ao]s?, eliminación,
    eliminará, nueva contraseña, restablecer, pagar`,
  fr: `autoris(er|ez|e), autorisations?, (souhaite|veut|demande à) accéder, a invitée?, supprimée?s?, suppression,
    nouveau mot de passe, réinitialiser, payer`,
  ru: `разреш(ить|ите|аете|ения), хочет, запрашивает, пригла(сил|сила|шает), удал[её]н[аоы]?, удаление, новый пароль,
    сбро(сить|са) … парол[ья], оплатить`,
};

/** The headings of pages that only sign in consist of these, and of the name of the site. */
export const signInHeadings: Words = {
  en: `account, again, back, continue, email, enter, hello, hi, in, into, log, login, on, password, please, sign, to,
    username, welcome, with`,
  de: `anmelden, anmeldung, bei, bitte, eingeben, einloggen, hallo, konto, login, melden, mit, passwort, sich, sie,
    willkommen, zu, zurück`,
  es: `acceder, bienvenido, bienvenida, contraseña, cuenta, en, hola, iniciar, inicia, inicie, nuevo, sesión, tu`,
  fr: `bienvenue, bonjour, compte, connecter, connectez, connexion, identifier, identifiez, mot, passe, se, à, vous`,
  ru: `аккаунт, введите, в, вход, войдите, войти, добро, здравствуйте, пароль, пожаловать, с, снова`,
};
/** Also of those that ask for a code after the password. Before it, they are about the settings for this. */
export const signInCodeHeadings: Words = {
  en: 'authentication, code, factor, step, two, verification',
  de: 'code, faktor, zwei',
  es: 'código',
  fr: 'code',
  ru: 'код',
};

/** What a field is called that asks for a place, such as the one of the weather. */
export const placeWords: Words = {
  en: `airport, city, destination, from, location, place, postal, postcode, starting, station, to, town, where, zip`,
  de: `bahnhof, flughafen, nach, ort, plz, postleitzahl, stadt, standort, von, wo, woher, wohin, ziel`,
  es: `adónde, aeropuerto, ciudad, desde, destino, dónde, estación, hasta, localidad, lugar, origen, postal,
    ubicación`,
  fr: 'aéroport, arrivée, départ, destination, gare, lieu, localité, où, postal, ville',
  ru: 'аэропорт, вокзал, город, индекс, куда, место, откуда, станция',
};
export const placeQuestionWords: Words = {
  en: `are, choose, code, do, enter, flying, go, going, leaving, or, point, travelling, traveling, want,
    you, your`,
  de: 'du, eingeben, fahren, fliegen, geht, es, möchten, möchtest, oder, reisen, sie, soll, wählen',
  es: 'a, código, de, ir, o, punto, quiere, quieres, su, tu, va, vas, viajar, viajas',
  fr: 'aller, allez, code, d, de, ou, partez, point, souhaitez, voulez, votre, vous',
  ru: 'введите, ваш, вы, едем, едете, или, летите, отправления, поехать, прибытия, хотите',
};
