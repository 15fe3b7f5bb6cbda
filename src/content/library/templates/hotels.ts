/*
 * Describes the hotel comparison template: strings and sample hotels in two languages, and the
 * markup for the nights slider, the sort list and the cards. It has no styles of its own. Two
 * scripts are listed, because the page script draws each card's picture with a function from the
 * scene script.
 */
import script from './hotelsPage.js?raw';
import { cardList, renderOptions } from './markup';
import scene from './scene.js?raw';
import type { TemplateSource } from './types';

/**
 * The keys of `sorts` become the option values, and the page script uses them to look up its
 * comparison functions. A new key therefore needs a comparison there too. The first one, `price`,
 * is selected at the start.
 */
const texts = {
  ru: {
    intro: 'Сравните отели и выберите свой.',
    nights: 'Ночей',
    sort: 'Сначала',
    sorts: { price: 'дешевле', rating: 'с высоким рейтингом', beach: 'ближе к пляжу' },
    choose: 'Выбрать этот отель',
    chosen: 'Ваш выбор',
    perNight: 'за ночь',
    total: 'За всё время:',
    onBeach: 'Прямо на пляже',
    toBeach: 'м до пляжа',
  },
  en: {
    intro: 'Compare the hotels and choose yours.',
    nights: 'Nights',
    sort: 'First',
    sorts: { price: 'lowest price', rating: 'best rating', beach: 'nearest to the beach' },
    choose: 'Choose this hotel',
    chosen: 'Your choice',
    perNight: 'a night',
    total: 'Whole stay:',
    onBeach: 'Right on the beach',
    toBeach: 'm to the beach',
  },
};

/**
 * `price` is for one night and `beach` is the distance in metres, where 0 shows the text `onBeach`
 * instead of a number.
 */
const sample = {
  ru: [
    { name: 'Casa Marea', price: 245, rating: 9.2, beach: 0, area: 'Порт-де-Сольер' },
    { name: 'Finca Olivera', price: 189, rating: 8.9, beach: 1400, area: 'Дейя, в горах' },
    { name: 'Hotel Brisa', price: 132, rating: 8.4, beach: 250, area: 'Алькудия' },
    {
      name: 'Palau del Sol',
      price: 320,
      rating: 9.5,
      beach: 700,
      area: 'Пальма, старый город',
    },
  ],
  en: [
    { name: 'Casa Marea', price: 245, rating: 9.2, beach: 0, area: 'Port de Sóller' },
    {
      name: 'Finca Olivera',
      price: 189,
      rating: 8.9,
      beach: 1400,
      area: 'Deià, in the hills',
    },
    { name: 'Hotel Brisa', price: 132, rating: 8.4, beach: 250, area: 'Alcúdia' },
    { name: 'Palau del Sol', price: 320, rating: 9.5, beach: 700, area: 'Palma, old town' },
  ],
};

export const hotels: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-hotels',
  title: 'Сравнение отелей',
  titleEn: 'Hotel comparison',
  category: 'travel',
  description: '3–5 отелей: цена, рейтинг, пляж, ползунок ночей, «Выбрать этот отель»',
  descriptionEn: '3–5 hotels: price, rating, beach, nights slider, “Choose this hotel”',
  dataKey: 'hotels',
  texts,
  sample,
  scripts: [scene, script],
  // The initial value 7 must match the starting number of nights in the script, because the first
  // render updates the text beside the slider but not the slider itself.
  markup: (t) => `<div class="ctl">
  <label><span>${t.nights}: <b id="nightsValue"></b></span><input id="nights" type="range" min="1" max="21" value="7"></label>
  <label>${t.sort}<select id="sort">${renderOptions(t.sorts)}</select></label>
</div>
${cardList}`,
};
