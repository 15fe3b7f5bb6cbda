/** Russian texts of a lent bot for its guest, and for the owner whose resources it uses. */
export const russianSharing: Record<string, string> = {
  'The access to this bot is paused.': 'Доступ к этому боту на паузе.',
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
  'The budget that came with this bot is used up.': 'Бюджет этого бота израсходован.',
  'The owner keeps the rest of their own quota for themselves right now.':
    'Остаток своего лимита владелец бота сейчас бережёт для себя.',
  'What the owner lends is used up for now.': 'То, чем делится владелец, пока израсходовано.',
  'The model that is lent with this bot does not answer. Try again later, or ask its owner.':
    'Модель, которую владелец дал вместе с ботом, не отвечает. Попробуйте позже или напишите владельцу.',
  'On a model of your own I work without what my owner has told me.':
    'На вашей модели я работаю без инструкций моего владельца.',

  'I have asked the owner of this bot: **{title}** I go on as soon as they answer.':
    'Спрашиваю владельца бота: **{title}** Продолжу, как только он ответит.',
  'The owner said yes': 'Владелец разрешил',
  'The owner said no': 'Владелец отказал',
  'until {day}': 'до {day}',
  'Questions of guests': 'Вопросы гостей',
  'A guest': 'Гость',
  '**{guest}** works with me and needs your yes:':
    '**{guest}** работает со мной, и здесь нужно ваше согласие:',
  '**{guest}** asks for more time or a larger limit. You can answer under [Codes & access](tolva://access), “Requests”.':
    '**{guest}** просит больше времени или лимит побольше. Ответить можно в [«Кодах и доступах»](tolva://access), «Заявки».',
  'Open the folder {folder}?': 'Открыть папку {folder}?',
  'Write the file {path}?': 'Записать файл {path}?',
  'Read files on the computer of the owner': 'Чтение файлов на компьютере владельца',
  'Wrote a file on the computer of the owner': 'Запись файла на компьютере владельца',
};
