/*
 * Describes the flight finder template: strings and sample flights in two languages, plus the
 * styles and markup that its page script works on. The markup holds the three filters and an empty
 * card list, and the script fills in the cards, the classes and the filter values. The ids of the
 * controls are the link between the two, so they must match those in the script.
 */
import script from './flightsPage.js?raw';
import { cardList } from './markup';
import type { TemplateSource } from './types';

/**
 * The script picks from the `stops` list by the number of stops, and the last entry also serves
 * for higher numbers. The first entry must therefore be the text for a direct flight. The strings
 * `anyStops`, `noStops` and `oneStop` label the filter instead.
 */
const texts = {
  ru: {
    intro: 'Отберите рейсы по времени, пересадкам и классу.',
    dep: 'Вылет не раньше',
    stopsLabel: 'Пересадки',
    anyStops: 'любые',
    noStops: 'без пересадок',
    oneStop: 'не больше одной',
    cls: 'Класс',
    anyClass: 'любой',
    stops: ['Без пересадок', '1 пересадка', '2 пересадки', '3 пересадки и больше'],
    none: 'Таких рейсов нет — смягчите фильтры.',
    choose: 'Выбрать этот рейс',
    chosen: 'Ваш рейс',
  },
  en: {
    intro: 'Narrow the flights down by time, stops and class.',
    dep: 'Departs after',
    stopsLabel: 'Stops',
    anyStops: 'any',
    noStops: 'none',
    oneStop: 'one at most',
    cls: 'Class',
    anyClass: 'any',
    stops: ['Non-stop', '1 stop', '2 stops', '3 stops or more'],
    none: 'No such flight — loosen the filters.',
    choose: 'Choose this flight',
    chosen: 'Your flight',
  },
};

/**
 * `dep` must begin with the hour, because the filter compares only that part: '07:40' counts as 7.
 * The values of `cls` also become the choices of the class filter, so flights of the same class
 * need exactly the same text. `price` is a plain number, which the page formats as money.
 */
const sample = {
  ru: [
    {
      carrier: 'Boreal',
      dep: '07:40',
      arr: '11:55',
      stops: 0,
      bag: '23 кг',
      cls: 'Эконом',
      price: 214,
    },
    {
      carrier: 'Lumen Air',
      dep: '10:15',
      arr: '16:30',
      stops: 1,
      bag: 'ручная кладь',
      cls: 'Эконом',
      price: 138,
    },
    {
      carrier: 'Meridian',
      dep: '13:05',
      arr: '17:20',
      stops: 0,
      bag: '2 × 23 кг',
      cls: 'Комфорт',
      price: 396,
    },
    {
      carrier: 'Sky Atlas',
      dep: '18:50',
      arr: '23:05',
      stops: 0,
      bag: '2 × 32 кг',
      cls: 'Бизнес',
      price: 870,
    },
  ],
  en: [
    {
      carrier: 'Boreal',
      dep: '07:40',
      arr: '11:55',
      stops: 0,
      bag: '23 kg',
      cls: 'Economy',
      price: 214,
    },
    {
      carrier: 'Lumen Air',
      dep: '10:15',
      arr: '16:30',
      stops: 1,
      bag: 'cabin bag',
      cls: 'Economy',
      price: 138,
    },
    {
      carrier: 'Meridian',
      dep: '13:05',
      arr: '17:20',
      stops: 0,
      bag: '2 × 23 kg',
      cls: 'Premium',
      price: 396,
    },
    {
      carrier: 'Sky Atlas',
      dep: '18:50',
      arr: '23:05',
      stops: 0,
      bag: '2 × 32 kg',
      cls: 'Business',
      price: 870,
    },
  ],
};

/**
 * The plane sits in the middle of a line one pixel high. Moving it up by 10px, half its height,
 * centres it on the line, and its card-coloured background hides the line behind it. `translate`
 * applies before `rotate`, so the shift stays vertical.
 */
const style = `
.leg {
  display: flex;
  align-items: center;
  gap: 12px;
  margin-top: 6px;
}

.line {
  flex: 1;
  height: 1px;
  background: color-mix(in srgb, var(--gold) 45%, transparent);
  color: var(--gold);
  line-height: 0;
  text-align: center;
}

.line svg {
  padding: 0 4px;
  width: 28px;
  height: 20px;
  background: var(--card);
  translate: 0 -10px;
  rotate: 45deg;
}

.center {
  text-align: center;
}
`;

export const flights: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-flights',
  title: 'Подбор перелётов',
  titleEn: 'Flight finder',
  category: 'travel',
  description: 'Пересадки, багаж, класс, фильтр по времени вылета',
  descriptionEn: 'Stops, baggage, class, departure-time filter',
  dataKey: 'flights',
  texts,
  sample,
  scripts: [script],
  style,
  // The hour slider has no value and the class list no options here, because the script sets both
  // when it renders. The values of the stops filter are upper limits: '1' shows flights with no
  // stop or one stop, and the empty value turns the filter off.
  markup: (t) => `<div class="ctl" id="filters">
  <label><span>${t.dep} <b id="depValue"></b></span><input id="dep" type="range" min="0" max="23"></label>
  <label>${t.stopsLabel}<select id="stops"><option value="">${t.anyStops}</option><option value="0">${t.noStops}</option><option value="1">${t.oneStop}</option></select></label>
  <label>${t.cls}<select id="cls"></select></label>
</div>
${cardList}`,
};
