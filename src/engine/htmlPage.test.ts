/*
 * Checks which code counts as a complete page, and that a page is recognized while it is still
 * being written.
 */
import { expect, test } from 'vitest';
import { isHtmlPage, mayBecomeHtmlPage } from './htmlPage';

test.each([
  ['<!DOCTYPE html>\n<p>x</p>', true],
  ['<!-- a chart -->\n<svg viewBox="0 0 1 1"></svg>', true],
  ['<html lang="en">', true],
  ['<button class="a">x</button>', false],
  ['<bodyguard>', false],
  ['', false],
])('isHtmlPage(%j) returns %s', (code, isPage) => {
  expect(isHtmlPage(code)).toBe(isPage);
});

test('recognizes the start of a page from the first character on', () => {
  const page = '<!doctype html><title>x</title>';
  // Starts with the empty text, which is a prefix of the doctype; beyond the doctype, isHtmlPage
  // decides.
  for (let end = 0; end <= page.length; end++)
    expect(mayBecomeHtmlPage(page.slice(0, end))).toBe(true);
  expect(mayBecomeHtmlPage('<p')).toBe(false);
});
