/*
 * Checks that the error for a used-up invite closes the current view and asks the page, through a
 * page event, to open the showcase.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { onPageEvent } from '../engine/pageEvents';
import { I18nProvider } from '../i18n/I18nProvider';
import { SharingErrorNotice } from './SharingNotice';
import { sharingErrorInfo } from './sharingErrors';

const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);

it('leads from an invite link without free places to Explore', () => {
  const listener = vi.fn();
  // The listener stands in for the part of the page that reacts to the event. It is registered
  // before the click, and stop removes it at the end.
  const stop = onPageEvent('tolva:r19', (detail) => listener(detail));
  const onClose = vi.fn();
  const other = { onTryOther: vi.fn(), onRetry: vi.fn(), cooling: false };
  const info = sharingErrorInfo('ERR_INVITE_EXHAUSTED');
  show(<SharingErrorNotice info={info} onClose={onClose} {...other} />);
  fireEvent.click(screen.getByRole('button', { name: 'Request access' }));
  expect(onClose).toHaveBeenCalledOnce();
  expect(listener).toHaveBeenCalledWith({ view: 'explore' });
  stop();
});
