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
  "The provider does not accept one of the pictures, so I'll answer without it.":
    'Провайдер не принимает одну из картинок, поэтому отвечаю без неё.',
  'The server sent more at once than an answer can hold.':
    'Сервер прислал за один раз больше, чем вмещает ответ.',
  'The model kept writing without end, so I stopped it.':
    'Модель писала без конца, поэтому я остановил её.',
  "The file {name} takes too long to read, so I'll answer without it.":
    'Файл {name} читается слишком долго, поэтому я отвечаю без него.',
  "The provider cannot open one of the PDFs, so I'm going by the text of these files.":
    'Провайдер не может открыть один из PDF, поэтому я опираюсь на текст этих файлов.',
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
