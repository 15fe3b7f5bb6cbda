import { afterAll } from 'vitest';
import { loadAllTexts } from './loadTexts';
import { applyLanguage, currentLanguage } from './translate';

await loadAllTexts();

// The next test file may share these modules and expects English.
afterAll(() => {
  if (currentLanguage() !== 'en') applyLanguage('en');
});
