import { expect, test } from 'vitest';
import { isAlreadyAgreed } from './agreedQuestion';

test.each([
  ['Are you sure?', 'Delete', true],
  ['Do you really want to delete this photo? This cannot be undone.', 'Delete', true],
  ['Sind Sie sicher, dass Sie diese Nachricht löschen möchten?', 'Löschen', true],
  ['Вы действительно хотите удалить это сообщение?', 'Удалить', true],
  ['Delete Tea.jpg?', 'Delete · Tea.jpg', true],
  ['Delete all 52 events?', 'Delete · Tea with Anna', false],
  ['Delete this and all following events?', 'Delete · Tea with Anna', false],
  ['Reply to all?', 'Reply', false],
  ['Charge 49 CHF now?', 'Reserve seat', false],
  ['Are you sure? € 5', 'Reserve seat', false],
  ['Join the group?', 'More', false],
])('“%s” needs no second yes after “%s”: %s', (question, card, isAgreed) => {
  expect(isAlreadyAgreed(question, card)).toBe(isAgreed);
});
