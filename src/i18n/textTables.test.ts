/*
 * Checks how catalogue texts and registered texts are merged, and when subscribers are told to
 * redraw. The module is loaded afresh before each test, because its maps, listeners and version
 * live at module level. The redraw tests look keys up first, so that the misses are recorded
 * before the catalogue is completed.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';

let tables: typeof import('./textTables');

beforeEach(async () => {
  vi.resetModules();
  tables = await import('./textTables');
});

describe('the lazily loaded catalogue', () => {
  it('causes no redraw when the shown texts stay the same', () => {
    const redraw = vi.fn();
    tables.subscribeToTexts(redraw);
    tables.addCatalogueTexts('en', [['Язык', 'Language']]);
    tables.findText('Язык', 'en');
    tables.findText('Имя бота', 'en');
    // This miss is recorded for Russian, but the row below has no Russian column. The text then
    // equals the key that was already shown, so nothing is outdated.
    tables.findText('Диск', 'ru');
    tables.completeCatalogue([
      ['Язык', 'Language'],
      ['Диск', 'Drive'],
    ]);
    expect(redraw).not.toHaveBeenCalled();
    expect(tables.findText('Диск', 'ru')).toBe('Диск');
  });

  it('causes a redraw when a key was shown instead of its text', () => {
    const redraw = vi.fn();
    tables.subscribeToTexts(redraw);
    tables.findText('mig.open', 'ru');
    tables.completeCatalogue([['mig.open', 'Bring over an agent', 'Перенести агента']]);
    expect(redraw).toHaveBeenCalledOnce();
    expect(tables.getTextsVersion()).toBe(1);
    expect(tables.findText('mig.open', 'ru')).toBe('Перенести агента');
  });

  it('overrides texts registered earlier, except those that may replace it', () => {
    tables.registerTexts('en', { Язык: 'Tongue', 'Готовый набор': 'Ready kit' });
    tables.completeCatalogue([
      ['Язык', 'Language'],
      ['Готовый набор', 'Preset'],
    ]);
    // The catalogue overwrites an ordinary registered text, but skips a key that was recorded as
    // replaced.
    expect(tables.findText('Язык', 'en')).toBe('Language');
    expect(tables.findText('Готовый набор', 'en')).toBe('Ready kit');
  });
});
