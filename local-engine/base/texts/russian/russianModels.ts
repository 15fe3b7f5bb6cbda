/** Russian texts for models that give no answer, or only a part of one. */
export const russianModels: Record<string, string> = {
  'The model has not responded for {seconds} seconds.': 'Модель молчит уже {seconds} с.',
  'The model gave no answer.': 'Модель не дала ответа.',
  'The provider blocked the answer.': 'Провайдер не пропустил этот ответ.',
  'The provider blocked the rest of the answer.': 'Провайдер не пропустил остаток ответа.',
  'It says: “{words}”': 'Провайдер пишет: «{words}»',
  'The model is busy.': 'Модель занята.',
  "The model is busy. I'll ask it again in {seconds} seconds.":
    'Модель занята. Спрошу её снова через {seconds} с.',
  "The model is busy. I'll ask it again in {minutes} minutes.":
    'Модель занята. Спрошу её снова через {minutes} мин.',
  'This model does not support the chosen effort, so it uses its default.':
    'Эта модель не знает выбранного усилия, поэтому думает как обычно.',
  'This model cannot use tools, so it answers without them.':
    'Эта модель не умеет пользоваться инструментами, поэтому отвечает без них.',
  "The provider does not accept these tools, so I'm working without them: {tools}.":
    'Провайдер не принимает эти инструменты, поэтому работаю без них: {tools}.',
  "The provider does not accept the file {name}, so I'll answer without it.":
    'Провайдер не принимает файл {name}, поэтому я отвечаю без него.',
  "The provider does not accept the file {name}, so I'm going by its text.":
    'Провайдер не принимает файл {name}, поэтому я опираюсь на его текст.',
  "The provider does not accept one of these files, so I'll answer without opening them: {files}.":
    'Провайдер не принимает один из этих файлов, поэтому отвечаю, не открывая их: {files}.',
  "The file {name} has a password, so I'll answer without it.":
    'Файл {name} защищён паролем, поэтому я отвечаю без него.',
  "The file {name} is damaged or of another type, so I'll answer without it.":
    'Файл {name} повреждён или имеет другой тип, поэтому я отвечаю без него.',
  'A web page came back instead of an answer. A proxy or firewall may be blocking the provider.':
    'Вместо ответа пришла веб-страница. Возможно, провайдера блокирует прокси или межсетевой экран.',
  'The server sent more at once than an answer can hold.':
    'Сервер прислал за один раз больше, чем вмещает ответ.',
  'The model kept writing without end, so I stopped it.':
    'Модель писала без конца, поэтому я остановил её.',
  "The file {name} takes too long to read, so I'll answer without it.":
    'Файл {name} читается слишком долго, поэтому я отвечаю без него.',
  "This model cannot open PDFs, so it's going by their text.":
    'Эта модель не открывает PDF, поэтому опирается на их текст.',
  'This model cannot see pictures, so it answers without them.':
    'Эта модель не видит картинок, поэтому отвечает без них.',
  "All of Tolva has used up its {limit} for today, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.":
    'Лимит на сегодня для всего Tolva ({limit}) израсходован, поэтому я останавливаюсь. Можно продолжить {time} или сразу, как только вы поднимете лимит.',
  "All of Tolva has used up its {limit} for this month, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.":
    'Лимит на этот месяц для всего Tolva ({limit}) израсходован, поэтому я останавливаюсь. Можно продолжить {time} или сразу, как только вы поднимете лимит.',
  "I have used up my {limit} for today, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.":
    'Лимит этого бота на сегодня ({limit}) израсходован, поэтому я останавливаюсь. Можно продолжить {time} или сразу, как только вы поднимете лимит.',
  "I have used up my {limit} for this month, so I'm stopping here. I can continue from {time}, or as soon as you raise the cap.":
    'Лимит этого бота на месяц ({limit}) израсходован, поэтому я останавливаюсь. Можно продолжить {time} или сразу, как только вы поднимете лимит.',
  "I don't know what **{model}** costs, so your caps in dollars don't apply to it. Caps in tokens do: you can set them under “Spending and limits”.":
    'Цена модели **{model}** неизвестна, поэтому лимиты в долларах на неё не действуют. Лимиты в токенах действуют: они задаются в разделе «Расходы и лимиты».',
};
