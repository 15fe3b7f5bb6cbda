/*
 * Checks that attachment tags survive an edit of the displayed text, where each tag appears only
 * as a placeholder. The cases edit the displayed form of one sent message and expect the tagged
 * form back.
 */
import { expect, it } from 'vitest';
import { replaceAttachmentTags } from '../../../i18n/botText';
import { restoreAttachmentTags } from './attachmentTags';

const image = '<attached-image path="/a/1.png" name="Cat &amp; dog.png" />';
const file = '<attached-file path="/a/2.pdf" name="Plan.pdf">page 1</attached-file>';
const sent = `Look\n\n${image}\n\n${file}`;
const shown = replaceAttachmentTags(sent);

it.each([
  ['nothing changed', shown, sent],
  ['the words changed', shown.replace('Look', 'Compare'), sent.replace('Look', 'Compare')],
  ['a file taken out', shown.replace('⟦📎 Plan.pdf⟧', '').trim(), `Look\n\n${image}`],
  ['every file taken out', 'Only words', 'Only words'],
])('restores the attached files of an edited message: %s', (_, edited, expected) => {
  expect(restoreAttachmentTags(sent, edited)).toBe(expected);
});

it('distinguishes two attached files with the same name', () => {
  // The names are equal, so only the order can tell path /1 from path /2.
  const twins = '<attached-file path="/1" name="a.txt" /> <attached-file path="/2" name="a.txt" />';
  expect(restoreAttachmentTags(twins, replaceAttachmentTags(twins))).toBe(twins);
});
