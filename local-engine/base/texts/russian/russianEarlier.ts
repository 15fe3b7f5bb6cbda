/**
 * Russian texts for English sentences of earlier versions. The current ones have other words, but
 * stored messages still contain these.
 */
export const russianEarlier: Record<string, string> = {
  'This answer broke off. {reason} Everything before it is kept.':
    'Ответ оборвался. {reason} Всё, что было до этого, сохранено.',
  'Tolva was started again while the bot was working.': 'Tolva перезапустился, пока бот работал.',
  'The disk is full. Make room on the computer on which Tolva runs.':
    'Диск заполнен. Освободите место на компьютере, на котором работает Tolva.',
  'Another program holds the data of Tolva locked.': 'Данные Tolva заняты другой программой.',
  'It was meant to, for practice.': 'Так и задумано, для тренировки.',
  'Something failed inside Tolva.': 'Внутри Tolva произошла ошибка.',
  'Stays as well: {name}, {time} …': 'Тоже остаётся: {name}, {time} …',
  'The provider does not have this model any more.': 'У провайдера больше нет этой модели.',
  'Too many requests. The provider asks to wait {seconds} seconds.':
    'Слишком много запросов. Провайдер просит подождать {seconds} с.',
  'The provider has a problem of its own. Try again soon.':
    'У провайдера сбой. Повторите чуть позже.',
  'Your key may not use this model. Choose another one.':
    'Ваш ключ не даёт доступа к этой модели. Выберите другую.',
  'The model does not get its tools right. Try a larger one.':
    'Модель не справляется с инструментами. Попробуйте модель побольше.',
  'The bot ran in circles with its tools, so I stopped it.':
    'Бот ходил по кругу со своими инструментами, поэтому я его остановил.',
  'The answer is longer than this model may write at once.':
    'Ответ длиннее, чем эта модель может написать за раз.',
  'The free messages have a pause. Models of your own go on.':
    'Бесплатные сообщения на паузе. Ваши модели продолжают работать.',
  'Open the folder {folder}?': 'Открыть папку {folder}?',
  'Draw a picture with {model}?': 'Нарисовать картинку с {model}?',
  'Film {seconds} seconds with {model} for about {price}?':
    'Снять {seconds} с видео с {model} примерно за {price}?',
  'Tell {site} this by its address?': 'Передать это сайту {site} в его адресе?',
  'Send this to {site} in its address?': 'Передать это сайту {site} в его адресе?',
  'Send this to {name}, which is on loan to you?':
    'Передать это боту «{name}», который дан вам на время?',
  'Pay for {bot} in this room?': 'Платить за {bot} в этой комнате?',
  'Tell this to {name}, which is lent to you?':
    'Передать это боту «{name}», который дан вам на время?',
  'This server wants a key.': 'Этому серверу нужен ключ.',
  'Your bots cannot use **{name}**: {reason}\n\nYou can put this right in the settings, under “Skills & MCP”.':
    'Ваши боты не могут работать с **{name}**: {reason}\n\nИсправить это можно в настройках, в разделе «Навыки и MCP».',
  'Your bots cannot use **{name}**: {reason}\n\nYou can fix this in the settings, under “Skills & MCP”.':
    'Ваши боты не могут работать с **{name}**: {reason}\n\nИсправить это можно в настройках, в разделе «Навыки и MCP».',
  'The account may not do this there.': 'У аккаунта нет на это прав в сервисе.',
  'The service has a problem of its own.': 'У сервиса сбой.',
  'The service sent more at once than Tolva can take in.':
    'Сервис прислал за один раз больше, чем Tolva может принять.',
  'The service answered in a form that Tolva does not know.':
    'Сервис ответил в форме, которую Tolva не знает.',
  'Your chats from {maker} are here: {count}. The newest is “{title}”. They stand in the list of my chats, and the search finds every word in them. You can also ask me about them.':
    'Здесь ваши чаты из {maker}: {count}. Самый новый — «{title}». Они стоят в списке моих чатов, и поиск найдёт в них любое слово. Можно спросить о них и меня.',
  'Shall all bots know this: {name}?': 'Запомнить для всех ботов: {name}?',
  'Upload the file “{file}” to {site}?': 'Передать файл «{file}» сайту {site}?',
  'Press “{label}” on {site} and send this to {receiver}?':
    'Нажать «{label}» на {site} и отправить это на {receiver}?',
  'Send this to {site}?': 'Отправить это на {site}?',
  'Open {site} with this in the link?': 'Открыть {site} со ссылкой, в которой есть это?',
  'Say yes to a question of {site}?': 'Ответить «да» на вопрос {site}?',
  'It is there again.': 'Всё снова на месте.',
  'It is as it was before.': 'Всё снова как было.',
  'The model has said nothing for {seconds} seconds.': 'Модель молчит уже {seconds} с.',
  'The provider has held back the answer.': 'Провайдер не пропустил этот ответ.',
  'The provider has held back the rest of the answer.': 'Провайдер не пропустил остаток ответа.',
  'The model wrote without an end, so I stopped it.':
    'Модель писала без конца, поэтому я остановил её.',
  'Nobody tells me what **{model}** costs, so your caps in dollars do not hold for it. Caps in tokens do: you set them under “Spending and limits”.':
    'Цена модели **{model}** неизвестна, поэтому лимиты в долларах на неё не действуют. Лимиты в токенах действуют: они задаются в разделе «Расходы и лимиты».',
  'Runs left out since then: {count}.': 'Пропущено запусков с тех пор: {count}.',
  'The engine was started again during this run.': 'Tolva перезапустили во время этого запуска.',
  '**{place}** refuses to answer with {model}: {reason}\n\nUntil then {bot} needs another model. You choose it in the field in which you write.':
    '**{place}** не отвечает с моделью {model}. {reason}\n\nПока это так, боту {bot} нужна другая модель. Её выбирают в поле, где вы пишете.',
  'Work that begins by itself rests until {time}.':
    'Работа по расписанию остановлена, продолжение {time}.',
  'Nothing new begins until {time}.': 'Новые ответы остановлены, продолжение {time}.',
  'This room has come back from a backup. Nobody but you is in it.':
    'Эта комната восстановлена из копии. Кроме вас в ней никого нет.',
  'The budget of this room is used up, so I stop here. Its owner can raise it.':
    'Бюджет этой комнаты израсходован, поэтому я останавливаюсь. Владелец может его увеличить.',
  'Whoever pays for me cannot use Tolva at the moment, so I stop here.':
    'Тот, кто за меня платит, сейчас не может пользоваться Tolva, поэтому я останавливаюсь.',
  'Whoever pays for me has reached a limit of their own, so I stop here for now.':
    'Тот, кто за меня платит, дошёл до своего лимита, поэтому я пока останавливаюсь.',
  '**{person}** wants me in the room “{room}”. With your yes I bring along what you have told me, and {host} pays for my answers there.':
    '**{person}** зовёт меня в комнату «{room}». Если вы согласны, я возьму с собой ваши инструкции, а за мои ответы там платит {host}.',
  '**{person}** wants me in the room “{room}”. With your yes I bring along what you have told me, and you pay for my answers there.':
    '**{person}** зовёт меня в комнату «{room}». Если вы согласны, я возьму с собой ваши инструкции, а за мои ответы там платите вы.',
  '**{guest}** asks for me. Your answer: [Codes & access](tolva://access), “Requests”.':
    '**{guest}** просит меня. Ответить можно в [«Кодах и доступах»](tolva://access), «Заявки».',
  'Somebody reports the bot “{bot}” in Explore ({reason}). {comment}':
    'На бота «{bot}» с Витрины пожаловались ({reason}). {comment}',
  'The access to this bot has ended. Everything that was said is kept.':
    'Доступ к этому боту закончился. Вся переписка сохранена.',
  'The owner has ended your access to this bot. Everything that was said is kept.':
    'Владелец закрыл вам доступ к этому боту. Вся переписка сохранена.',
  'Your time with this bot is over. Everything that was said is kept.':
    'Ваше время с этим ботом закончилось. Вся переписка сохранена.',
  'The owner has paused this bot. You can go on once they let it.':
    'Владелец поставил этого бота на паузу. Продолжить можно, когда он её снимет.',
  'You have paused this bot. Let it go on, then ask again.':
    'Вы поставили этого бота на паузу. Снимите её и спросите ещё раз.',
  'The owner of this bot cannot use Tolva at the moment, so it rests.':
    'Владелец этого бота сейчас не может пользоваться Tolva, поэтому бот отдыхает.',
  'The owner keeps the rest of their own quota for themselves right now.':
    'Остаток своего лимита владелец бота сейчас бережёт для себя.',
  'What the owner lends is used up for now.': 'То, чем делится владелец, пока израсходовано.',
  'The model that is lent with this bot does not answer. Try again later, or ask its owner.':
    'Модель, которую владелец дал вместе с ботом, не отвечает. Попробуйте позже или напишите владельцу.',
  'I have asked the owner of this bot: **{title}** I go on as soon as they answer.':
    'Спрашиваю владельца бота: **{title}** Продолжу, как только он ответит.',
  '**{guest}** works with me and needs your yes:':
    '**{guest}** работает со мной, и здесь нужно ваше согласие:',
};
