/*
 * Describes the itinerary template: a plan by days whose items can be ticked off, with a progress
 * bar above it. It supplies the strings, a sample plan in two languages, the styles and the frame
 * of the page, and the script builds a card for each day. Several styles rely on the order of
 * elements that the script writes for an item, so change the two together.
 */
import script from './itineraryPage.js?raw';
import { cardList } from './markup';
import type { TemplateSource } from './types';

/**
 * The script replaces the first `#` with the number of ticked items and the second with the number
 * of all items, as in '3 of 15 done'. A translation must keep that order.
 */
const texts = {
  ru: { intro: 'Отмечайте, что уже позади: отметки сохраняются.', progress: 'Сделано # из #' },
  en: { intro: 'Tick off what is done: your ticks are kept.', progress: '# of # done' },
};

/**
 * Each item is one string that may start with a time. The page splits '14:30 Transfer from the
 * airport' into a time column and the text. The four days hold 4, 4, 4 and 3 items, so progress
 * starts at 0 of 15.
 */
const sample = {
  ru: [
    {
      day: 'Четверг',
      title: 'Прилёт и старый город',
      items: [
        '14:30 Трансфер из аэропорта',
        '16:00 Заселение в Алфаме',
        '18:30 Смотровая на закате',
        '20:00 Ужин с фаду',
      ],
    },
    {
      day: 'Пятница',
      title: 'Белен и река',
      items: [
        '10:00 Монастырь Жеронимуш',
        '11:30 Те самые паштейш',
        '13:00 Музей у воды',
        '17:00 Прогулка на паруснике',
      ],
    },
    {
      day: 'Суббота',
      title: 'Синтра',
      items: [
        '08:40 Поезд с вокзала Россиу',
        '10:00 Дворец Пена',
        '13:30 Обед в саду',
        '16:00 Мыс Рока',
      ],
    },
    {
      day: 'Воскресенье',
      title: 'Неспешное утро',
      items: ['10:30 Поздний завтрак', '12:00 Подарки на рынке', '15:00 Трансфер в аэропорт'],
    },
  ],
  en: [
    {
      day: 'Thursday',
      title: 'Arrival and the old town',
      items: [
        '14:30 Transfer from the airport',
        '16:00 Check in, Alfama',
        '18:30 Sunset viewpoint',
        '20:00 Dinner with fado',
      ],
    },
    {
      day: 'Friday',
      title: 'Belém and the river',
      items: [
        '10:00 Jerónimos Monastery',
        '11:30 The famous custard tarts',
        '13:00 Museum by the water',
        '17:00 Sailing trip',
      ],
    },
    {
      day: 'Saturday',
      title: 'Sintra',
      items: [
        '08:40 Train from Rossio',
        '10:00 Pena Palace',
        '13:30 Lunch in the garden',
        '16:00 Cabo da Roca',
      ],
    },
    {
      day: 'Sunday',
      title: 'A slow morning',
      items: [
        '10:30 Late breakfast',
        '12:00 Gifts from the market',
        '15:00 Transfer to the airport',
      ],
    },
  ],
};

/**
 * An item is a grid of checkbox, time and text. An empty `time` is hidden and the text then spans
 * two columns, which works only if the script writes no space inside the element. The `~` selector
 * reaches later siblings only, so the checkbox must come first for the time and text to be struck
 * through.
 */
const style = `
.progress {
  margin-bottom: 20px;
}

.track {
  height: 6px;
  margin-top: 8px;
  border-radius: 9px;
  background: var(--raised);
  overflow: hidden;
}

#bar {
  height: 100%;
  border-radius: inherit;
  background: var(--accent);
  transition: width 0.18s ease-out;
}

.day {
  color: var(--gold);
  font-size: 13px;
}

.item {
  display: grid;
  grid-template-columns: auto max-content 1fr;
  gap: 10px;
  padding: 9px 0;
  border-top: 1px solid var(--line);
  cursor: pointer;
}

.item input {
  width: 19px;
  height: 19px;
  margin: 2px 0 0;
  accent-color: var(--accent);
}

.item time {
  color: var(--quiet);
}

.item time:empty {
  display: none;
}

.item time:empty + span {
  grid-column: span 2;
}

.item input:checked ~ * {
  color: var(--quiet);
  text-decoration: line-through;
}
`;

export const itinerary: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-itinerary',
  title: 'План поездки по дням',
  titleEn: 'Day-by-day itinerary',
  category: 'travel',
  description: 'Лента дней и чек-лист, который сохраняется',
  descriptionEn: 'Timeline + checklist that is saved',
  dataKey: 'days',
  texts,
  sample,
  scripts: [script],
  style,
  // Takes no strings, because the script writes the progress text into `done`. It also sets the
  // width of `bar`, which the styles animate.
  markup: () => `<div class="progress">
  <p id="done" role="status"></p>
  <div class="track"><div id="bar"></div></div>
</div>
${cardList}`,
};
