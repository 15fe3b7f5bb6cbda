import { expect, test } from 'vitest';
import { isClosingLabel, isReadOnlyLabel, isSensitiveLabel } from './sensitiveLabels';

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
])('“%s” needs no approval on a button or on a link', (label) => {
  expect([isSensitiveLabel(label, 'button'), isSensitiveLabel(label, 'link')]).toEqual([
    false,
    false,
  ]);
});

test('a label such as “Post” needs approval on a button, but not on a link', () => {
  const labels = ['Post', 'Reply to Anna', 'Подписаться', 'Ja, veröffentlichen'];
  expect(labels.map((label) => isSensitiveLabel(label, 'button'))).toEqual([
    true,
    true,
    true,
    true,
  ]);
  expect(labels.map((label) => isSensitiveLabel(label, 'link'))).toEqual([
    false,
    false,
    false,
    false,
  ]);
});

test.each([
  ['Show more', true],
  ['2', true],
  ['Apply filters', true],
  ['Показать ещё', true],
  ['Umsätze anzeigen', true],
  ['Next month', true],
  ['Next', false],
  ['Continue', false],
  ['See the terms and pay', false],
])('“%s” only loads more to read: %s', (label, isReading) => {
  expect(isReadOnlyLabel(label)).toBe(isReading);
});

test.each([
  ['Accept all cookies', true],
  ['No, thanks', true],
  ['✕', true],
  ['Закрыть', true],
  ['Close account', false],
  ['+', false],
  ['Accept', false],
])('“%s” only closes a dialog or a banner: %s', (label, isClosing) => {
  expect(isClosingLabel(label)).toBe(isClosing);
});
