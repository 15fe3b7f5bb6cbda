/*
 * Checks the three counts against near misses and against long inputs on which a backtracking
 * pattern would be slow.
 */
import { expect, test } from 'vitest';
import { scanPersonalData } from './scanPersonalData';

// The Luhn sum of the first card is 30, which passes; the second gives 31. An unclosed `<style>`
// is not removed, so its address counts.
test.each([
  ['write to anna.k+trip@mail.example.com or a@b', [1, 0, 0]],
  ['card 4111 1111 1111 1111, not 4111 1111 1111 1112', [0, 0, 1]],
  ['0000000000000000', [0, 0, 0]],
  // Counts as a card number, because phone numbers have fewer digits.
  ['+4111111111111111', [0, 0, 1]],
  ['+7 (495) 123-45-67', [0, 1, 0]],
  ['<STYLE>a{left:+74951234567px}</style > #12345678 <style>a@b.cc', [1, 0, 0]],
  ['x'.repeat(500_000), [0, 0, 0]],
  ['<style>'.repeat(50_000), [0, 0, 0]],
])('counts emails, phone numbers and card numbers in text %#', (html, [emails, phones, cards]) => {
  expect(scanPersonalData(html)).toEqual({ emails, phones, cards });
});
