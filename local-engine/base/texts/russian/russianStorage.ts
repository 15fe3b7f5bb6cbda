/** Russian texts about items that a clean-up skips, and for the index of the archive. */
export const russianStorage: Record<string, string> = {
  Archive: 'Архив',
  'Deleted for ever': 'Удалено навсегда',
  'Is in the archive already': 'Уже в архиве',
  'A table of the bot': 'Таблица бота',
  'Younger than 7 days': 'Моложе 7 дней',
  'Belongs to an open task': 'Связано с открытой задачей',
  'Its browser is open': 'Браузер бота открыт',
};
