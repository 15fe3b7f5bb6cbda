import { afterAll } from 'vitest';
import { loadAllTexts } from './loadTexts';
import { applyLanguage, currentLanguage } from './translate';

await loadAllTexts();

// Resets the language, because the next test file may use the same modules and expects English.
afterAll(() => {
  if (currentLanguage() !== 'en') applyLanguage('en');
});
