import { expect, it } from 'vitest';
import { planUsageErrorText } from './resetTexts';

it('words only the wish for a new sign-in', () => {
  expect(planUsageErrorText(' sign in again in Claude ')).toMatch(/^Sign in to Claude again\./);
  expect(planUsageErrorText('Busy')).toBe('Busy');
});
