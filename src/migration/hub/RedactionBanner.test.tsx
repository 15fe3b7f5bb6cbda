/*
 * Checks the wording of the banner when no report is given, first in full and then in its compact
 * form.
 */
import { render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { RedactionBanner } from './RedactionBanner';

it('shows the redaction result before anything is imported', () => {
  const summary = 'No secret keys found · 100% brought over';
  const { rerender } = render(inWorkspace(<RedactionBanner />, {}));
  const banner = screen.getByRole('status');
  expect(banner.textContent).toMatch(/^Nothing has been brought over yet\./);
  expect(banner.textContent).toContain(summary);
  rerender(inWorkspace(<RedactionBanner compact />, {}));
  // The element found before the rerender is read again, and toBe proves that the introductory
  // line is gone.
  expect(banner.textContent).toBe(summary);
});
