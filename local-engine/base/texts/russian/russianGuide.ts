/** Russian translation of the practice bot's long sample text. The English sentence is the key. */
export const russianGuide: Record<string, string> = {
  'A small shop, kept well': 'Маленький магазин в полном порядке',
  'Start with what you have': 'Начните с того, что есть',
  'Write down what happens': 'Записывайте, что происходит',
  'Name things once': 'Называйте вещи один раз',
  'Keep the shop window small': 'Не загромождайте витрину',
  'Let machines do the counting': 'Пусть считают машины',
  'Say no in a friendly way': 'Отказывайте по-доброму',
  'Leave room for the unexpected': 'Оставьте место для неожиданного',
  'Repair before you replace': 'Сначала чините, потом меняйте',
  'Ask the people who use it': 'Спросите тех, кто этим пользуется',
  'Measure, then decide': 'Сначала измерьте, потом решайте',
  'Keep a second copy': 'Храните вторую копию',
  'Close the day properly': 'Завершайте день как следует',
  'Week {week}': 'Неделя {week}',
  '| | Visits | Content |': '| | Посещения | Довольны |',
  'Most shops grow one shelf at a time, and most of the trouble comes from the shelf that nobody remembers.':
    'Большинство магазинов растёт полка за полкой, и больше всего хлопот приносит та, о которой все забыли.',
  'It helps to walk through the rooms once a week as if you were a guest.':
    'Полезно раз в неделю пройти по залам так, будто вы здесь гость.',
  'Whatever is used every day belongs within reach, and everything else may wait further back.':
    'То, что нужно каждый день, должно лежать под рукой, а остальное может подождать в глубине.',
  'A good list is short enough to be read while the kettle boils.':
    'Хороший список успеваешь прочитать, пока закипает чайник.',
  'When two people keep the same figures in two books, both books are wrong by Friday.':
    'Если двое ведут одни и те же цифры в двух тетрадях, к пятнице неверны обе.',
  'Decide early who may change a price, and write that name beside the till.':
    'Заранее решите, кто может менять цены, и напишите это имя возле кассы.',
  'The first version may be plain, as long as it tells the truth.':
    'Первая версия может быть простой, лишь бы она говорила правду.',
  'People forgive a delay that was announced, and rarely one that was not.':
    'Люди прощают задержку, о которой предупредили, и редко ту, о которой промолчали.',
  'If a step is easy to forget, let the next step fail without it.':
    'Если шаг легко забыть, пусть без него не получится следующий.',
  'A label costs a minute and saves an hour in the month after next.':
    'Этикетка стоит минуту и сбережёт час через два месяца.',
  'Try the new way with one product first, and give it two full weeks.':
    'Попробуйте новый порядок сначала на одном товаре и дайте ему две полные недели.',
  'Old habits are usually answers to questions that somebody once had.':
    'Старые привычки обычно отвечают на вопросы, которые у кого-то когда-то были.',
  'Throwing something away is a decision too, so write down why.':
    'Выбросить вещь — тоже решение, поэтому запишите причину.',
  'The quiet hours are the best ones for work that needs a clear head.':
    'Тихие часы лучше всего подходят для работы, где нужна ясная голова.',
  'What cannot be explained to a newcomer in five minutes is not finished yet.':
    'То, что нельзя объяснить новичку за пять минут, ещё не готово.',
  'Keep the receipts of your experiments: they are worth more than the experiments.':
    'Храните записи об опытах: они дороже самих опытов.',
};
