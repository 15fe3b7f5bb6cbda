/** Russian texts about imports, such as the descriptions of imported main agents. */
export const russianImports: Record<string, string> = {
  'Your ChatGPT, brought over with its full chat history.':
    'Твой ChatGPT, перенесённый вместе со всей историей чатов.',
  'Your Claude chats and memory, brought over to Tolva.':
    'Твои чаты и память из Claude, перенесённые в Tolva.',
  'Your Grok, brought over with its full chat history.':
    'Твой Grok, перенесённый вместе со всей историей чатов.',
  'Chats from Muse that had no agent named in the export.':
    'Чаты из Muse, для которых в экспорте не указан агент.',
  'The import from {maker} was interrupted, so some of your chats are missing. Please choose the same file again in the settings, under “Import and export”. Only what is missing is added.':
    'Перенос из {maker} прервался, поэтому части чатов не хватает. Выберите тот же файл ещё раз: «Настройки → Импорт и экспорт». Добавится только то, чего нет.',
  'The move from Kova was interrupted, so some chats are missing. To complete it, open “Import bots” in the settings, then “Switch centre”, and press “Bring new messages for all”.':
    'Переезд из Ковы прервался, поэтому части чатов не хватает. Чтобы его закончить, откройте «Настройки → Импорт ботов → Центр переключения» и нажмите «Долить новое всем».',
  'The import from {maker} was interrupted, but is complete now.':
    'Перенос из {maker} прерывался, но теперь завершён.',
};
