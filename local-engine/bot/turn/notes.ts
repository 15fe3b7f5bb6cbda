import type { ModelMessage } from 'ai';
import { collapseText } from '../../../src/engine/migration/text';
import { fillTemplate } from '../../base/texts/language';

/**
 * Wraps a text that may come from others in a tag, so that the model can tell it from the words of
 * the user. The text cannot close the tag.
 */
export function wrapInTag(
  tag: string,
  text: string,
  attributes: Record<string, string> = {},
): string {
  const closingTag = new RegExp(`<(?=\\s*/\\s*${tag}\\b)`, 'gi');
  const fields = Object.entries(attributes).map(
    ([name, value]) => ` ${name}="${collapseText(value).replace(/["<>]/g, "'")}"`,
  );
  return `<${tag}${fields.join('')}>\n${text.replace(closingTag, '<\\')}\n</${tag}>`;
}

/** Puts a name in quotation marks, which it cannot end. */
export const quoteName = (name: string): string =>
  fillTemplate('“{name}”', { name: collapseText(name) });

/**
 * Writes a note of the engine, in brackets that no name or quotation in it can close. A longer text
 * follows in a tag.
 */
export const formatNote = (text: string, section = ''): string =>
  `[${collapseText(text).replaceAll('[', '(').replaceAll(']', ')')}]${section && `\n${section}`}`;

/** Returns a note as a message. It has the role of the user. */
export const makeNote = (text: string, section?: string): ModelMessage => ({
  role: 'user',
  content: formatNote(text, section),
});
