/** Russian texts of rooms and demos. */
export const russianRooms: Record<string, string> = {
  '{name}, from a backup': '{name}, из копии',
  'This room was restored from a backup. You are the only one in it.':
    'Эта комната восстановлена из копии. Кроме вас в ней никого нет.',
  Owner: 'Владелец',
  'buy or send things only with approval': 'покупать и отправлять что-либо только с разрешения',
  "I can only show text here. Write **{word}** to me in a chat of your own, and you'll see what I mean.":
    'Здесь я могу показать только слова. Напишите мне **{word}** в своём чате — и увидите, о чём речь.',
  "I'm only practising here, because I have no model yet. Write **help** to see what I can show you.":
    'Здесь я только тренируюсь: модель для меня пока не подключена. Напишите **помощь**, и увидите, что я могу показать.',
  "I can't do anything on a schedule here. Ask a bot for that in a chat of your own.":
    'Здесь я ничего не могу делать по расписанию. Попросите об этом бота в своём чате.',
  'I ask before I change anything. Here is what that looks like:':
    'Прежде чем что-то менять, я спрашиваю. Для тренировки это выглядит так:',
  'May I begin?': 'Можно начинать?',
  'This will not change anything.': 'От этого ничего не изменится.',
  'Thank you. With a real task I would start now, but this one is only for practice.':
    'Спасибо. С настоящей задачей я бы сейчас начал, а эта только для тренировки.',
  'There is no bot in this room to answer that. Add one with the button at the top right.':
    'В этой комнате нет бота, который ответил бы. Добавьте его кнопкой вверху справа.',
  "The budget of this room is used up, so I'm stopping here. Its owner can raise it.":
    'Бюджет этой комнаты израсходован, поэтому я останавливаюсь. Владелец может его увеличить.',
  "The person who pays for me can't use Tolva at the moment, so I'm stopping here.":
    'Тот, кто за меня платит, сейчас не может пользоваться Tolva, поэтому я останавливаюсь.',
  "The person who pays for me has reached their own limit, so I'm stopping here for now.":
    'Тот, кто за меня платит, дошёл до своего лимита, поэтому я пока останавливаюсь.',
  'My model does not answer. Try again later, or ask the owner of this room, who pays for me.':
    'Моя модель не отвечает. Попробуйте позже или напишите владельцу этой комнаты: за меня платит он.',
  'My model does not answer. Try again later, or ask my owner, who pays for me.':
    'Моя модель не отвечает. Попробуйте позже или напишите моему владельцу: за меня платит он.',
  "**{person}** wants me in the room “{room}”. If you agree, I'll bring your instructions with me, and {host} pays for my answers there.":
    '**{person}** зовёт меня в комнату «{room}». Если вы согласны, я возьму с собой ваши инструкции, а за мои ответы там платит {host}.',
  "**{person}** wants me in the room “{room}”. If you agree, I'll bring your instructions with me, and you pay for my answers there.":
    '**{person}** зовёт меня в комнату «{room}». Если вы согласны, я возьму с собой ваши инструкции, а за мои ответы там платите вы.',
  'Until my owner agrees, I work here without their instructions.':
    'Пока мой владелец не согласится, я работаю здесь без его инструкций.',
  'I belong to {person}, and {host} pays for my answers here.':
    'Мой владелец — {person}, а за мои ответы здесь платит {host}.',
  'I belong to {person}, who pays for my answers here.':
    'Мой владелец — {person}. За мои ответы здесь платит владелец.',
  'I belong to {person}, who pays for my answers here until {host} agrees to.':
    'Мой владелец — {person}. Пока {host} не согласится платить, за мои ответы здесь платит владелец.',
  'Pay for “{bot}” in this room?': 'Платить за «{bot}» в этой комнате?',
  'Work in the room “{room}”?': 'Работать в комнате «{room}»?',
  "**{person}** asks you to raise the spending limit of the room “{room}”. You'll find it there under “Access & Caps”.":
    '**{person}** просит увеличить лимит расходов комнаты «{room}». Он находится там на вкладке «Доступ и лимиты».',
  '**{person}** added you to the room “{room}”.': '**{person}** добавляет вас в комнату «{room}».',
  '“{person}” invites you to the room “{room}”': '«{person}» приглашает вас в комнату «{room}»',
  '“{person}” invites you to the room “{room}” in Tolva, where people and bots talk together.\n\n{url}\n\nSign in there with your email address. The link is only for you and works for seven days.':
    '«{person}» приглашает вас в комнату «{room}» в Tolva, где люди и боты говорят вместе.\n\n{url}\n\nВойдите там по своей почте. Ссылка только для вас и действует семь дней.',
  'New messages: {count}, from {names}.': 'Новых сообщений: {count}, от {names}.',
  '**{guest}** would like to use me. You can answer under [Codes & access](tolva://access), “Requests”.':
    '**{guest}** просит меня. Ответить можно в [«Кодах и доступах»](tolva://access), «Заявки».',
  'You asked for me, and here I am for {days} days. Where shall we start?':
    'Вы просили меня, и вот я здесь на {days} дней. С чего начнём?',
  'You asked for me, and here I am. Where shall we start?':
    'Вы просили меня, и вот я здесь. С чего начнём?',
  'Reading your message…': 'Читаю ваше сообщение…',
  spam: 'спам',
  fraud: 'мошенничество',
  'it does not work': 'не работает',
  'another reason': 'другая причина',
  'Somebody reported the bot “{bot}” in Explore ({reason}). {comment}':
    'На бота «{bot}» с Витрины пожаловались ({reason}). {comment}',
};
