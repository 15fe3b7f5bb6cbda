import { afterAll } from 'vitest';
import { loadAllTexts } from './loadTexts';
import { applyLanguage, currentLanguage } from './translate';

await loadAllTexts();

// The next file may share this one's modules, and begins in English.
afterAll(() => {
  if (currentLanguage() !== 'en') applyLanguage('en');
});
