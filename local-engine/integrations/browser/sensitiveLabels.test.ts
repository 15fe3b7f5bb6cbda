import { expect, test } from 'vitest';
import {
  beginsWithDeed,
  isRefusal,
  isSensitiveLabel,
  isSignInHeading,
  isSignInLabel,
  saysLoginPurpose,
  saysSignIn,
} from './sensitiveLabels';

test.each([
  'Buy now',
  'Yes, buy it',
  '🛒 Checkout',
  'Complete purchase',
  'Place your order',
  'Order',
  '€ 12 · Pay',
  'Zahlungspflichtig bestellen',
  'Zur Kasse',
  'Jetzt kaufen',
  'Realizar pedido',
  'Comprar ahora',
  'Valider ma commande',
  'Acheter',
  'Оформить заказ',
  'Перейти к оплате',
  'Да, купить',
  'Send',
  'Check out as guest',
  'Acquista',
  'See the terms and pay',
  'Publish',
  'Ja, veröffentlichen',
  'Remove Tom',
  'Finish cancellation',
  'Leave the team',
  'Click here to unsubscribe from all these emails',
  'Jetzt kostenpflichtig abonnieren',
  'Закрыть счёт',
  'Destroy server',
  'Server zerstören',
  'Rent now',
  'Jetzt mieten',
  'Einladung annehmen',
  'Accepter l’invitation',
  'Delete all',
])('“%s” needs approval on a button and on a link', (label) => {
  expect([isSensitiveLabel(label, 'button'), isSensitiveLabel(label, 'link')]).toEqual([
    true,
    true,
  ]);
});

test.each([
  'Order by price',
  'Order history',
  'How to pay',
  'Why we buy old books',
  'Read more',
  'Show deleted',
  'Next post',
  'Notebooks',
  'Warum kaufen Kunden hier?',
  'Comment payer',
  'Как оплатить',
  'Оплата и доставка',
  'Мои заказы',
  'Buyer protection',
  'Check out our blog',
  'Remove filter: red',
  'Vote results',
  'Подтвердить город',
  'Alle annehmen',
  'Tout autoriser',
  'Confirmer mes choix',
  'Confirmar mis preferencias',
  'Auswahl bestätigen',
  'Alle Filter löschen',
  'Borrar filtros',
  'Supprimer les filtres',
  'Удалить все фильтры',
  'Eingabe löschen',
  'Remove adult',
  'Zahlen & Fakten',
])('“%s” needs no approval on a button or on a link', (label) => {
  expect([isSensitiveLabel(label, 'button'), isSensitiveLabel(label, 'link')]).toEqual([
    false,
    false,
  ]);
});

test('a label such as “Post” needs approval on a button, but not on a link', () => {
  const labels = ['Post', 'Reply to Anna', 'Подписаться'];
  expect(labels.map((label) => isSensitiveLabel(label, 'button'))).toEqual([true, true, true]);
  expect(labels.map((label) => isSensitiveLabel(label, 'link'))).toEqual([false, false, false]);
});

test.each([
  'Cancel flight',
  'Buchung stornieren',
  'Отменить заказ',
  'Approve',
  'Invite Ben',
  'Grant access',
  'Pay 49,99 €',
  'Admit',
  'Repost',
  'Republier',
  'Впустить',
  'Termin bestätigen',
])('“%s” needs approval on a button', (label) => {
  expect(isSensitiveLabel(label, 'button')).toBe(true);
});

test('a link that cancels or approves needs approval, but a headline does not', () => {
  const links = ['Cancel flight', 'Approve', 'Delete your account and all that belongs to it'];
  const headlines = [
    'Pay less for your phone bill',
    'Senate votes to cancel student debts and fees',
  ];
  expect(links.filter((label) => !isSensitiveLabel(label, 'link'))).toEqual([]);
  expect(headlines.filter((label) => isSensitiveLabel(label, 'link'))).toEqual([]);
});

test.each([
  ['Pay the open bill of your phone', true],
  ['Buy 5 GB', true],
  ['Reply to Anna', true],
  ['Allow access', true],
  ['Die Anfrage von Eva Müller annehmen', true],
  ['Разрешить доступ к календарю', true],
  ['Ответить Анне', true],
  ['Оформите подписку', true],
  ['Cancel', false],
  ['Continue', false],
  ['Order 17', false],
  ['Order history', false],
  ['Transfer history', false],
  ['Merge requests', false],
  ['Отправленные', false],
  ['Удалённые', false],
  ['Заказ 1001', false],
  ['How to cancel a booking', false],
  ['Senate votes to cancel student debts', false],
])('“%s” begins with what it does: %s', (label, expected) => {
  expect(beginsWithDeed(label)).toBe(expected);
});

test.each(['Cancel', 'Abbrechen', 'Отмена', 'Accept all', 'Order 17'])(
  '“%s” needs no approval on a button',
  (label) => {
    expect(isSensitiveLabel(label, 'button')).toBe(false);
  },
);

test.each([
  ['Sign in', true],
  ['Weiter →', true],
  ['Войти', true],
  ['Sign out', false],
  ['Close account', false],
])('“%s” can be the button that signs in: %s', (label, isSigningIn) => {
  expect(isSignInLabel(label)).toBe(isSigningIn);
});

test.each([
  ['Sign in to your account', true],
  ['Tea Bank', true],
  ['Welcome back!', true],
  ['2-Step Verification', true],
  ['Melden Sie sich an', true],
  ['Connexion à votre compte', true],
  ['Iniciar sesión', true],
  ['Добро пожаловать', true],
  ['Delete your account', false],
  ['Log in to join Eve’s team', false],
  ['Mailfox wants to access your account', false],
  ['Connect a TV', false],
  ['Turn off two-factor authentication', false],
  ['Confirm that it is you', false],
])('a page of Tea Bank with the heading “%s” only signs in: %s', (heading, expected) => {
  expect(isSignInHeading(heading, new URL('https://login.teabank.example/'), true)).toBe(expected);
});

test.each([
  ['Mailfox would like to read your letters', true],
  ['Eve has invited you to her team', true],
  ['All your letters will be deleted', true],
  ['Mailfox möchte auf Ihre Nachrichten zugreifen', true],
  ['Mailfox solicita acceder a tu cuenta', true],
  ['Choisissez un nouveau mot de passe', true],
  ['Приложение запрашивает доступ к письмам', true],
  ['Log in to get access to your orders. Forgot your password?', false],
  ['Do you want to stay signed in? We will send you a code.', false],
  ['Noch kein Konto? Mit der Anmeldung gelten unsere Bedingungen.', false],
  ['Commander en tant qu’invité', false],
])('“%s” names another purpose of a login: %s', (text, expected) => {
  expect(saysLoginPurpose(text)).toBe(expected);
});

test('before the password was sent, a page about a second step is about the settings for it', () => {
  const address = new URL('https://teabank.example/settings/sign-in');
  expect(isSignInHeading('Two-step verification', address, false)).toBe(false);
  expect(isSignInHeading('Sign in', address, false)).toBe(true);
});

test.each([
  ['No thanks, I pay full price', true],
  ['No thanks I’ll pay full price', true],
  ['Nein, danke', true],
  ['Maybe later', true],
  ['Не сейчас', true],
  ['No fees: order now', false],
  ['Close account', false],
  ['Notify all', false],
])('“%s” only answers no: %s', (label, expected) => {
  expect(isRefusal(label)).toBe(expected);
});

test.each([
  'You must be logged in to follow Anna.',
  'You need to be signed in',
  'Melde dich an, um Anna zu folgen',
  'Bitte melden Sie sich an',
  'Connectez-vous pour suivre Anna',
  'Inicia sesión para seguir a Anna',
  'Войдите, чтобы подписаться',
])('“%s” asks to sign in', (text) => expect(saysSignIn(text)).toBe(true));
