/*
 * Checks when a question of a page is covered by the press that the user has agreed to. Each row
 * holds the question, the answer that the bot would give, the words of the agreed button, and
 * whether no second yes is needed. A wrong true would let something happen unasked, a wrong false
 * only asks once more.
 */
import { expect, test } from 'vitest';
import { isAlreadyAgreed } from './agreedQuestion';

// "Yes, delete" after "Delete file" passes, since "delete" is left without the yes and the label
// begins with it. "All events" after "Delete" fails there, and so does a bin sign, which has no
// words at all. "Delete folder?" after "Delete file" fails because the label does not name a
// folder. "Delete permanently?" after "Move to trash" fails because only the question speaks of
// deleting.
test.each([
  ['Are you sure?', 'OK', 'Delete', true],
  [
    'Do you really want to delete this photo? This cannot be undone.',
    'Delete',
    'Delete photo',
    true,
  ],
  ['Delete file? “Order 1001” will be deleted for ever.', 'Yes, delete', 'Delete file', true],
  ['Do you really want to cancel it?', 'Yes, cancel booking', 'Cancel booking', true],
  ['Wollen Sie den Eintrag endgültig löschen?', 'Löschen', 'Löschen', true],
  ['Delete event?', 'OK', 'Delete event', true],
  ['Delete messages?', 'OK', 'Delete selected messages', true],
  ['Cancel subscription?', 'OK', 'Cancel my subscription', true],
  ['Delete folder?', 'OK', 'Delete file', false],
  ['Delete Order 1001?', 'OK', 'Delete note', false],
  ['Cancel Order 1001?', 'OK', 'Cancel renewal', false],
  ['Cancel booking 17?', 'OK', 'Cancel seat of booking 17', false],
  ['Delete this order?', 'OK', 'Delete Order 1001', true],
  ['Delete this file?', 'OK', 'Delete comment', false],
  ['Delete the folder of Order 1001?', 'OK', 'Delete file', false],
  ['Delete “Order 1001”? “Order 1001” will be deleted.', 'OK', 'Delete', true],
  ['Are you sure you want to remove this item from your cart?', 'Remove', 'Remove from cart', true],
  ['Möchten Sie Ihren Termin wirklich absagen?', 'Ja', 'Termin absagen', true],
  ['Вы действительно хотите удалить это сообщение?', 'Да', 'Удалить сообщение', true],
  ['Delete Order 1001?', 'OK', 'Delete', true],
  ['Delete Order 1002?', 'OK', 'Delete', false],
  [
    '¿Seguro que quieres eliminar este elemento? Esta acción no se puede deshacer.',
    'Sí',
    'Eliminar',
    true,
  ],
  [
    'Voulez-vous vraiment supprimer cet élément ? Cette action est irréversible.',
    'Oui',
    'Supprimer',
    true,
  ],
  ['Are you sure you want to do this? It can’t be undone.', 'OK', 'Delete photo', true],
  ['Are you sure? You won’t be able to revert this!', 'Yes', 'Delete', true],
  ['Der Eintrag wird endgültig gelöscht. Sind Sie sicher?', 'Ja', 'Löschen', true],
  ['Move to trash?', 'OK', 'Move to trash', true],
  ['Delete permanently?', 'OK', 'Move to trash', false],
  ['Delete this photo?', 'OK', 'Remove from album', false],
  ['Remove this item from your cart?', 'Yes', 'Remove from cart', true],
  ['Это фото будет удалено навсегда. Вы уверены?', 'Да', 'Удалить из альбома', false],
  ['Удалить это из корзины?', 'Да', 'Удалить из корзины', true],
  ['Photo deleted. Delete the post?', 'Yes', 'Delete photo', false],
  ['Delete the entire series?', 'Delete', 'Delete', false],
  ['Die ganze Serie löschen?', 'OK', 'Löschen', false],
  ['Cancel both flights?', 'OK', 'Cancel flight', false],
  ['Delete it for everyone?', 'OK', 'Delete', false],
  ['Your flight is cancelled. Cancel the hotel in Rome?', 'Yes', 'Cancel flight', false],
  ['Your trial ends today. Cancel the membership?', 'OK', 'Delete draft', false],
  ['Delete all events?', 'OK', 'Delete', false],
  ['Reply to all?', 'OK', 'Reply', false],
  ['Charge 49 CHF now?', 'OK', 'Reserve seat', false],
  ['Are you sure? €', 'OK', 'Reserve seat', false],
  ['Delete event?', 'All events', 'Delete', false],
  ['Tea', '🗑', 'Delete', false],
  ['Join the group?', 'OK', 'More', false],
  ['Anyone with the link can view it. Share?', 'Share', 'Share', false],
  ['Sent! Invite your contacts, too?', 'Yes', 'Send', false],
  ['Switch to the cheaper yearly plan instead?', 'Yes', 'Cancel subscription', false],
  ['Also block Anna and report her?', 'OK', 'Delete chat', false],
  ['Thank you! Shall we add a protection plan?', 'Yes', 'Order now', false],
])('“%s” with “%s” needs no second yes after “%s”: %s', (question, answer, label, isAgreed) => {
  // The entry is the same for all rows. Its name is taken out before things are compared, so
  // "Delete Order 1001?" asks for nothing new after "Delete", while the words of "Order 1002"
  // remain and need a yes.
  const press = { label, entry: 'Order 1001' };
  expect(isAlreadyAgreed({ question, answer }, press)).toBe(isAgreed);
});

// Without the name of the entry, no thing would be left in this question to object to. It still
// needs a yes, because the search for words like "all" reads the whole question, and the label has
// none.
test('an entry that is called “All events” stands for no others', () => {
  const press = { label: 'Delete', entry: 'All events' };
  expect(isAlreadyAgreed({ question: 'Delete all events?', answer: 'OK' }, press)).toBe(false);
});
