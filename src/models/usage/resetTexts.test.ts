/*
 * Checks that the sign-in error is recognised despite outer spaces and lower case, while other
 * errors stay unchanged.
 */
import { expect, it } from 'vitest';
import { planUsageErrorText } from './resetTexts';

it('rewords only the error that asks for a new sign-in', () => {
  expect(planUsageErrorText(' sign in again in Claude ')).toMatch(/^Sign in to Claude again\./);
  expect(planUsageErrorText('Busy')).toBe('Busy');
});
