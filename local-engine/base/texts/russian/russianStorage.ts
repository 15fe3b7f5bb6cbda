/** Russian texts about items that a clean-up skips, and for the index of the archive. */
export const russianStorage: Record<string, string> = {
  Archive: 'Архив',
  'Deleted permanently': 'Удалено навсегда',
  'Already in the archive': 'Уже в архиве',
  "One of the bot's tables": 'Таблица бота',
  'Less than 7 days old': 'Моложе 7 дней',
  'Belongs to an open task': 'Связано с открытой задачей',
  'Its browser is open': 'Браузер бота открыт',
};
