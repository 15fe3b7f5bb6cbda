/** Russian texts of the main bot about bots, failures and limits. */
export const russianOverview: Record<string, string> = {
  'Problems to look at': 'Проблемы и ошибки',
  '**{name}** has failed ({bot}, {time}): {reason}\n\nYou can start it again under “Automations”.':
    '**{name}**: запуск не удался ({bot}, {time}). {reason}\n\nЗапустить ещё раз можно в разделе «Автоматизации».',
  '**{name}** did not run ({bot}, {time}), because Tolva was not running then.\n\nYou can start it now under “Automations”.':
    '**{name}**: запуск пропущен ({bot}, {time}), потому что Tolva тогда не работал.\n\nЗапустить сейчас можно в разделе «Автоматизации».',
  '**{name}** has failed ({bot}, {time}): {reason}\n\n[See the run](tolva://chat/{botId}/{threadId})':
    '**{name}**: запуск не удался ({bot}, {time}). {reason}\n\n[Открыть этот запуск](tolva://chat/{botId}/{threadId})',
  '**{name}** was called more than {limit} times in a minute. Calls refused: {count}.\n\nThe senders were told when to try again.':
    '**{name}**: больше {limit} вызовов за минуту. Отклонено вызовов: {count}.\n\nОтправители узнали, когда можно повторить.',
  'The sign-in to **{name}** is no longer accepted, so your bots see nothing new there.\n\nYou can connect it again under “Apps”.':
    'Вход в **{name}** больше не принимается, поэтому ваши боты не видят там ничего нового.\n\nПодключить заново можно в «Приложениях».',
  '[See the run](tolva://chat/{botId}/{threadId})':
    '[Открыть этот запуск](tolva://chat/{botId}/{threadId})',
  '**{name}** could not be started, so it is now paused under “Automations”.':
    '**{name}**: запустить не удалось, поэтому теперь это на паузе в разделе «Автоматизации».',
  'Some of your data cannot be read, so I left it out.':
    'Часть ваших данных не читается, поэтому она пропущена.',
  'Runs skipped since then: {count}.': 'Пропущено запусков с тех пор: {count}.',
  'Tolva was restarted during this run.': 'Tolva перезапустили во время этого запуска.',
  'The backup was made during this run.': 'Копию сохранили во время этого запуска.',
  '**{place}** cannot answer with {model}: {reason}\n\nUntil this is fixed, {bot} needs another model. You can choose one in the message field.':
    '**{place}** не отвечает с моделью {model}. {reason}\n\nПока это так, боту {bot} нужна другая модель. Её выбирают в поле, где вы пишете.',
  'All of Tolva has used up its {limit} {period}.':
    'Лимит для всего Tolva {period} ({limit}) израсходован.',
  '**{bot}** has used up its {limit} {period}.':
    '**{bot}**: лимит {period} ({limit}) израсходован.',
  'for today': 'на сегодня',
  'for this month': 'на этот месяц',
  'Automatic work is paused until {time}.': 'Работа по расписанию остановлена, продолжение {time}.',
  'Nothing new will start until {time}.': 'Новые ответы остановлены, продолжение {time}.',
  'You can raise the cap under “Spending and limits”.':
    'Поднять лимит можно в разделе «Расходы и лимиты».',

  '{name} is working on {work}': '{name} работает: {work}',
  '{name} is waiting for your answer ({count})': '{name} ждёт вашего ответа ({count})',
  'Free right now: {names}.': 'Сейчас без задач: {names}.',
  'Coming up automatically:': 'Дальше по расписанию:',
  'Nothing is scheduled.': 'По расписанию ничего не запланировано.',
  Errors: 'Ошибки',
  'Models and subscriptions': 'Модели и подписки',
  Limits: 'Лимиты',
  'Tolva was not running then.': 'Tolva тогда не работал.',
  'No routine has failed in the last seven days.': 'За последние семь дней сбоев рутин не было.',
  ready: 'работает',
  'does not answer': 'не отвечает',
  'You have not connected a model of your own yet. You can add one under “AI & Models”.':
    'Своя модель пока не подключена. Её можно добавить в разделе «ИИ и модели».',
  'All of Tolva': 'Весь Tolva',
  '{percent}% of {limit} used, resets on {time}':
    'израсходовано {percent} % из {limit}, обновится {time}',
  'No spending cap is set. You can set one under “Spending and limits”.':
    'Лимит расходов не задан. Его можно задать в разделе «Расходы и лимиты».',
  'The file storage is {percent}% full.': 'Хранилище файлов занято на {percent} %.',

  "Gladly. Tell me what it's for, and it will appear in your list right away:":
    'С радостью. Скажите, для чего он, и он сразу появится в вашем списке:',
  'A new bot': 'Новый бот',
  'New bot': 'Новый бот',
  'Its name': 'Имя',
  'What it should do for you': 'Что он будет делать',
  'Create the bot': 'Создать бота',
  'Create the bot “{name}”?': 'Создать бота «{name}»?',
  'Created the bot “{name}”': 'Новый бот «{name}»',
  'Done: **{name}** is now in your list of bots and knows its task. Open it there and say hello. It needs a model for real answers: you can connect one under “AI & Models”.':
    'Готово: **{name}** уже в вашем списке ботов и знает свою задачу. Откройте его там и поздоровайтесь. Для настоящих ответов ему нужна модель: её подключают в разделе «ИИ и модели».',
};
