/** Russian texts of a lent bot for its guest, and for the owner whose resources it uses. */
export const russianSharing: Record<string, string> = {
  'The access to this bot is paused.': 'Доступ к этому боту на паузе.',
  'The access to this bot has ended. Your conversation is saved.':
    'Доступ к этому боту закончился. Вся переписка сохранена.',
  'The owner has ended your access to this bot. Your conversation is saved.':
    'Владелец закрыл вам доступ к этому боту. Вся переписка сохранена.',
  'Your time with this bot is over. Your conversation is saved.':
    'Ваше время с этим ботом закончилось. Вся переписка сохранена.',
  'The owner has paused this bot. You can continue once they resume it.':
    'Владелец поставил этого бота на паузу. Продолжить можно, когда он её снимет.',
  'You have paused this bot. Resume it, then ask again.':
    'Вы поставили этого бота на паузу. Снимите её и спросите ещё раз.',
  "The owner of this bot can't use Tolva at the moment, so it is paused.":
    'Владелец этого бота сейчас не может пользоваться Tolva, поэтому бот отдыхает.',
  'The budget that came with this bot is used up.': 'Бюджет этого бота израсходован.',
  'The owner is keeping the rest of their quota for themselves right now.':
    'Остаток своего лимита владелец бота сейчас бережёт для себя.',
  'What the owner shares is used up for now.': 'То, чем делится владелец, пока израсходовано.',
  'The model that comes with this bot does not answer. Try again later, or ask its owner.':
    'Модель, которую владелец дал вместе с ботом, не отвечает. Попробуйте позже или напишите владельцу.',
  "On your own model I work without my owner's instructions.":
    'На вашей модели я работаю без инструкций моего владельца.',

  "I have asked the owner of this bot: **{title}** I'll continue as soon as they answer.":
    'Спрашиваю владельца бота: **{title}** Продолжу, как только он ответит.',
  'I have asked the owner of this bot: **{title}**': 'Спрашиваю владельца бота: **{title}**',
  'The owner said yes': 'Владелец разрешил',
  'The owner said no': 'Владелец отказал',
  'until {day}': 'до {day}',
  'Questions from guests': 'Вопросы гостей',
  'A guest': 'Гость',
  'The room “{room}”': 'Комната «{room}»',
  '**{guest}** is working with me and needs your approval:':
    '**{guest}** работает со мной, и здесь нужно ваше согласие:',
  '**{guest}** asks for more time or a larger limit. You can answer under [Codes & access](tolva://access), “Requests”.':
    '**{guest}** просит больше времени или лимит побольше. Ответить можно в [«Кодах и доступах»](tolva://access), «Заявки».',
  'Open the folder {path} with everything in it, for good?':
    'Открыть навсегда папку {path} и всё, что в ней?',
  'Open the file {path} for good?': 'Открыть навсегда файл {path}?',
  'Write the file {path}?': 'Записать файл {path}?',
  'Replace the file {path}?': 'Заменить файл {path}?',
  'Write files in {folder}, for good?': 'Разрешить навсегда записывать файлы в папке {folder}?',
  'Some may run one day, also in programs that are connected to Tolva.':
    'Некоторые из них могут однажды запуститься, в том числе в программах, подключённых к Tolva.',
  'Change things with “{service}”, for good?':
    'Разрешить навсегда вносить изменения через «{service}»?',
  'It may reach more than the lent folders, and write programs that run one day.':
    'Так можно изменить не только открытые папки и записать программы, которые однажды запустятся.',
};
