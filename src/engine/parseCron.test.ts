/*
 * Checks which five-field cron expressions are accepted, which values they expand to and how
 * errors are explained. parseCron returns null for an invalid expression, while findCronError
 * returns null for a valid one.
 */
import { expect, it } from 'vitest';
import { findCronError, parseCron } from './parseCron';

it.each([
  '0 9 * * 1-5',
  '*/15 * * * *',
  '*/90 * * * *',
  '0 0 1 1 *',
  '5/10 * * * 0-7',
  '0,30 8-18 * * 1,3,5',
  '\t0  9 * *\t* ',
])('parses %s', (expression) => {
  expect(parseCron(expression)).toHaveLength(5);
});

it('lists the values that each field allows', () => {
  expect(parseCron('5/20 8-10,22 1 */6 0')).toEqual([
    [5, 25, 45],
    [8, 9, 10, 22],
    [1],
    [1, 7],
    [0],
  ]);
});

it.each([
  '0 9 * *',
  '60 * * * *',
  '0 24 * * *',
  '0 0 0 * *',
  '0 0 * 13 *',
  '0 0 * * 8',
  '0 0 * * 5-1',
  '*/0 * * * *',
  '0 9 * * MON',
  '0 9 * * 1,',
  '0 9 * * *-5',
])('rejects %s', (expression) => {
  expect(parseCron(expression)).toBeNull();
});

it.each([
  ['0 9 * *', /five fields, and here are 4/],
  ['0 25 * * *', /^"25" is no hour: .* from 0 to 23/],
  ['0 0 * * MON', /^"MON" is no day of the week/],
  ['0 9 * * 1-5', null],
])('explains the error in %s', (expression, fault) => {
  if (fault) expect(findCronError(expression)).toMatch(fault);
  else expect(findCronError(expression)).toBeNull();
});
