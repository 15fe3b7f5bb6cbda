/*
 * Checks through the rendered page which engine version is shown, with and without a separate
 * engine version in the response.
 */
import { cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { normalizeUpdateStatus } from './updateStatus';
import { VersionStatus } from './VersionStatus';

afterEach(cleanup);

it.each([
  [{ currentVersion: '0.9.7', engineVersion: '0.3.1' }, '0.3.1'],
  [{ currentVersion: '0.9.7' }, '0.9.7'],
])('shows the version of an engine that reports %j', (response, version) => {
  const status = normalizeUpdateStatus(response);
  render(
    <I18nProvider>
      <VersionStatus status={status} error={null} isChecking={false} onCheck={() => {}} />
    </I18nProvider>,
  );
  // The label and its value are adjacent dt and dd elements, so the next sibling holds the
  // version.
  expect(screen.getByText('Engine:').nextSibling?.textContent).toBe(version);
});
