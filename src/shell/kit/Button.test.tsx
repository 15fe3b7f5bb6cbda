/*
 * Renders four buttons at once and compares their `title` attributes in page order.
 */
import { render, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { Button } from './Button';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);

it('explains a disabled button in its tooltip, unless it has its own explanation', () => {
  show(
    <>
      <Button disabled>plain</Button>
      <Button disabled title="mine">
        titled
      </Button>
      <Button disabled aria-describedby="note">
        described
      </Button>
      <Button>enabled</Button>
    </>,
  );
  const titles = screen.getAllByRole('button').map((button) => button.getAttribute('title'));
  // The described button gets no title because its description already explains it, and the
  // enabled one needs none. The hint is expected in English, although the key in the code is
  // Russian.
  expect(titles).toEqual([expect.stringContaining('Not available yet'), 'mine', null, null]);
});
