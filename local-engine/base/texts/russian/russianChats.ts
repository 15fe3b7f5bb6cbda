/** Russian texts of bots that organise chats and automations. */
export const russianChats: Record<string, string> = {
  'Brought the chat “{title}” back from the archive': 'Возвращение чата «{title}» из архива',
  '**{title}** is back in the list.': '**{title}** снова в списке.',
  'Moved the chat “{title}” to the archive': 'Перенос чата «{title}» в архив',
  'Renamed the chat “{before}” to “{title}”': 'Переименование чата «{before}» в «{title}»',
  'The chat is in the list again.': 'Чат снова в списке.',
  'The chat is in the archive.': 'Чат в архиве.',
  'The chat is called “{title}”.': 'Чат называется «{title}».',
  'It is there again.': 'Всё снова на месте.',
  'It is as it was before.': 'Всё снова как было.',
  'It has been removed.': 'Этого больше нет.',
  'The bot is in the archive.': 'Бот в архиве.',
  'This chat is now called **{title}**. **Undo** stands in my main chat.':
    'Теперь этот чат называется **{title}**. Кнопка **Отменить** — в моём основном чате.',
  '**{before}** is now called **{title}**. **Undo** stands in my main chat.':
    'Чат **{before}** теперь называется **{title}**. Кнопка **Отменить** — в моём основном чате.',
  '**{title}** is in the archive. **Undo** stands in my main chat.':
    '**{title}** теперь в архиве. Кнопка **Отменить** — в моём основном чате.',
  'This is my main chat: it keeps its name and its place. I can do that with every other one.':
    'Это мой основной чат: у него остаются имя и место. С любым другим я так могу.',
  'I cannot tell which one you mean. There are: {names}.':
    'Не могу понять, что вы имеете в виду. Есть такие: {names}.',
  'Several chats are called **{name}**. Open the one you mean and tell me there.':
    'Чатов с названием **{name}** несколько. Откройте нужный и скажите мне там.',
  'Several chats are called **{name}**. The search finds the one you mean by what was said there, and brings it back.':
    'Чатов с названием **{name}** несколько. Поиск найдёт нужный по словам из него и вернёт его.',
  'I have nothing like that yet.': 'Ничего такого у меня пока нет.',
  '**{name}** belongs to **{owner}**. Please ask {owner}: I can change only what is mine.':
    '**{name}** ведёт **{owner}**. Попросите там: я меняю только своё.',
  'one chat less; **call this chat Taxes** gives it a name':
    'одним чатом меньше; **назови этот чат Налоги** даст ему имя',
  'Remove “{name}”': 'Удалить «{name}»',
  'remove any automation': 'удалять любые автоматизации',
  'Shall it go?': 'Убрать её?',
  'It is gone. **Undo** brings it back.': 'Больше её нет. **Отменить** вернёт её.',
};
