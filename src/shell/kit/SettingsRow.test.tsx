/*
 * Checks which optional parts a settings row renders at its end.
 */
import { render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { SettingsRow } from './SettingsRow';

const show = (page: ReactNode) => render(<I18nProvider>{page}</I18nProvider>);

it('shows the value 0 in a settings row, and a chevron only on a clickable row', () => {
  const { container } = show(
    <>
      <SettingsRow label="a" value={0} />
      <SettingsRow label="b" value="" onClick={() => {}} />
    </>,
  );
  // The one value element belongs to row "a": 0 is falsy but still a value, while the empty string
  // of row "b" counts as none.
  expect(container.querySelectorAll('.r18-row__value')).toHaveLength(1);
  expect(container.querySelector('.r18-row__value')?.textContent).toBe('0');
  expect(container.querySelectorAll('.r18-row__chevron')).toHaveLength(1);
});
