/*
 * Renders the switcher next to a memoised component under the real provider, and drives both
 * through clicks and the local storage. The storage has to be prepared before the render, because
 * the provider reads the stored language only while it first renders and after that follows
 * changes. The visible texts then show which language was applied.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { memo, useMemo } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider, useI18n } from './I18nProvider';
import { LanguageSwitcher } from './LanguageSwitcher';
import { applyLanguage, translate } from './translate';

/**
 * It has no props, so memo skips it when its parent renders again. Only a new context value
 * renders it, and only a new t makes useMemo translate again.
 */
const Memoised = memo(function Memoised() {
  const { t } = useI18n();
  const text = useMemo(() => t('Почта'), [t]);
  return <p>{text}</p>;
});

const show = () =>
  render(
    <I18nProvider>
      <LanguageSwitcher />
      <Memoised />
    </I18nProvider>,
  );

beforeEach(() => window.localStorage.clear());
// The applied language is kept outside the components and survives the unmount, so it has to be
// set back for the next test.
afterEach(() => {
  cleanup();
  applyLanguage('en');
});

it('switches all texts, the document language and the stored language', () => {
  show();
  expect(screen.getByRole('group', { name: 'Interface language' })).toBeTruthy();
  expect(screen.getByRole('button', { name: 'English', pressed: true })).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Русский' }));
  expect(screen.getByText('Язык')).toBeTruthy();
  expect(screen.getByText('Почта')).toBeTruthy();
  expect(translate('mig.open')).toBe('Перенести агента');
  expect(document.documentElement.lang).toBe('ru');
  expect(window.localStorage.getItem('tolva.ui.lang')).toBe('ru');
});

it('stores nothing when the current language is chosen again', () => {
  show();
  fireEvent.click(screen.getByRole('button', { name: 'English' }));
  expect(window.localStorage.getItem('tolva.ui.lang')).toBeNull();
});

// The match is exact: neither the uppercase RU nor the unsupported de is accepted, and both show
// English.
it.each([
  ['ru', 'Почта'],
  ['RU', 'Email'],
  ['de', 'Email'],
])('uses the stored language %s only if it is valid', (stored, text) => {
  window.localStorage.setItem('tolva.ui.lang', stored);
  show();
  expect(screen.getByText(text)).toBeTruthy();
});

// Reading and writing both throw here, so the first render has to fall back to English, and the
// failed write must not stop the new language from being shown.
it('switches the language until the next reload when the storage is blocked', () => {
  const refuse = () => {
    throw new Error('blocked');
  };
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(refuse);
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(refuse);
  show();
  expect(screen.getByText('Email')).toBeTruthy();
  act(() => screen.getByRole('button', { name: 'Русский' }).click());
  expect(screen.getByText('Почта')).toBeTruthy();
});

it('throws an error when the provider is missing', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(() => render(<LanguageSwitcher />)).toThrow('I18nProvider is missing');
});
