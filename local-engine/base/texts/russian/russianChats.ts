/** Russian texts of bots that organise chats and automations. */
export const russianChats: Record<string, string> = {
  'Brought the chat “{title}” back from the archive': 'Возвращение чата «{title}» из архива',
  '**{title}** is back in the list.': '**{title}** снова в списке.',
  'Moved the chat “{title}” to the archive': 'Перенос чата «{title}» в архив',
  'Renamed the chat “{before}” to “{title}”': 'Переименование чата «{before}» в «{title}»',
  'The chat is in the list again.': 'Чат снова в списке.',
  'The chat is in the archive.': 'Чат в архиве.',
  'The chat is called “{title}”.': 'Чат называется «{title}».',
  'It has been restored.': 'Всё снова на месте.',
  'It is back to how it was.': 'Всё снова как было.',
  'It has been removed.': 'Этого больше нет.',
  'The bot is in the archive.': 'Бот в архиве.',
  "This chat is now called **{title}**. You'll find **Undo** in my main chat.":
    'Теперь этот чат называется **{title}**. Кнопка **Отменить** — в моём основном чате.',
  "**{before}** is now called **{title}**. You'll find **Undo** in my main chat.":
    'Чат **{before}** теперь называется **{title}**. Кнопка **Отменить** — в моём основном чате.',
  "**{title}** is in the archive. You'll find **Undo** in my main chat.":
    '**{title}** теперь в архиве. Кнопка **Отменить** — в моём основном чате.',
  'This is my main chat: it keeps its name and its place. I can do that with any other chat.':
    'Это мой основной чат: у него остаются имя и место. С любым другим я так могу.',
  "I can't tell which one you mean. I have these: {names}.":
    'Не могу понять, что вы имеете в виду. Есть такие: {names}.',
  'Several chats are called **{name}**. Open the one you mean and tell me there.':
    'Чатов с названием **{name}** несколько. Откройте нужный и скажите мне там.',
  'Several chats are called **{name}**. Search for something that was said in the one you mean, and bring it back from there.':
    'Чатов с названием **{name}** несколько. Поиск найдёт нужный по словам из него и вернёт его.',
  "I don't have anything like that yet.": 'Ничего такого у меня пока нет.',
  '**{name}** belongs to **{owner}**. Please ask {owner}: I can only change my own things.':
    '**{name}** ведёт **{owner}**. Попросите там: я меняю только своё.',
  'one chat fewer; **call this chat Taxes** gives it a name':
    'одним чатом меньше; **назови этот чат Налоги** даст ему имя',
  'Remove “{name}”': 'Удалить «{name}»',
  'remove any automation': 'удалять любые автоматизации',
  'Should I remove it?': 'Убрать её?',
  "I've removed it. **Undo** brings it back.": 'Больше её нет. **Отменить** вернёт её.',
};
