/*
 * Sends a text with attachment tags through the marker form that a user edits, then restores the
 * tags. Expected results are built from the same constants, so a restored tag must equal the sent
 * one character by character, including its escaped name.
 */
import { expect, it } from 'vitest';
import { replaceAttachmentTags } from '../i18n/botText';
import { restoreAttachmentTags } from './attachmentTags';

const image = '<attached-image path="/a/1.png" name="Cat &amp; dog.png" />';
const file = '<attached-file path="/a/2.pdf" name="Plan.pdf">page 1</attached-file>';
const sent = `Look\n\n${image}\n\n${file}`;
const shown = replaceAttachmentTags(sent);

it.each([
  ['unchanged text', shown, sent],
  ['changed text', shown.replace('Look', 'Compare'), sent.replace('Look', 'Compare')],
  ['one file removed', shown.replace('⟦📎 Plan.pdf⟧', '').trim(), `Look\n\n${image}`],
  ['all files removed', 'Only words', 'Only words'],
])('restores the attached files of an edited message: %s', (_, edited, expected) => {
  expect(restoreAttachmentTags(sent, edited)).toBe(expected);
});

it('distinguishes two attached files with the same name', () => {
  // Replacing with a string pattern changes just the first match, so the first tag takes the first
  // marker and the second tag takes the one that remains.
  const sameNames =
    '<attached-file path="/1" name="a.txt" /> <attached-file path="/2" name="a.txt" />';
  expect(restoreAttachmentTags(sameNames, replaceAttachmentTags(sameNames))).toBe(sameNames);
});
