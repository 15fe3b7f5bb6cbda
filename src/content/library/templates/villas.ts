/*
 * Describes the page on which villas and yachts are compared: texts, example offers, CSS, a type
 * filter and the scripts that draw the cards. Both scripts are imported as raw text and become
 * part of the generated page. The filter's values, the offers' types and the comparison in the
 * page script have to agree.
 */
import { cardList, renderOptions } from './markup';
import scene from './scene.js?raw';
import type { TemplateSource } from './types';
import script from './villasPage.js?raw';

/**
 * The keys of `types` become the values of the filter and are the same in both languages; only the
 * labels are translated. The empty key stands for all offers.
 */
const texts = {
  ru: {
    intro: 'Отметьте нужное и запросите предложение.',
    type: 'Показать',
    types: { '': 'виллы и яхты', villa: 'только виллы', yacht: 'только яхты' },
    choose: 'Запросить предложение',
  },
  en: {
    intro: 'Tick what you need and request an offer.',
    type: 'Show',
    types: { '': 'villas and yachts', villa: 'only villas', yacht: 'only yachts' },
    choose: 'Request an offer',
  },
};

/**
 * `type` is a key and is not translated, unlike the texts around it. `price` is a finished text
 * with its currency and period, since the page only displays it and calculates nothing.
 */
const sample = {
  ru: [
    {
      name: 'Villa Cipressi',
      type: 'villa',
      specs: '5 спален · 10 гостей · бассейн 14 м',
      options: ['Повар', 'Няня', 'Трансфер'],
      price: 'от 6 900 € за неделю',
    },
    {
      name: 'Azzurra 52',
      type: 'yacht',
      specs: 'Парусная · 16 м · 4 каюты',
      options: ['Капитан', 'Кейтеринг', 'Сапборды'],
      price: 'от 1 450 € за день',
    },
    {
      name: 'Casa Bianca',
      type: 'villa',
      specs: '3 спальни · 6 гостей · до моря 80 м',
      options: ['Повар', 'Уборка каждый день'],
      price: 'от 3 800 € за неделю',
    },
    {
      name: 'Serena',
      type: 'yacht',
      specs: 'Катамаран · 12 м · 8 гостей на день',
      options: ['Капитан', 'Обед на борту', 'Рыбалка'],
      price: 'от 980 € за день',
    },
  ],
  en: [
    {
      name: 'Villa Cipressi',
      type: 'villa',
      specs: '5 bedrooms · 10 guests · 14 m pool',
      options: ['Chef', 'Nanny', 'Transfer'],
      price: 'from €6,900 a week',
    },
    {
      name: 'Azzurra 52',
      type: 'yacht',
      specs: 'Sailing · 16 m · 4 cabins',
      options: ['Skipper', 'Catering', 'Paddle boards'],
      price: 'from €1,450 a day',
    },
    {
      name: 'Casa Bianca',
      type: 'villa',
      specs: '3 bedrooms · 6 guests · 80 m to the sea',
      options: ['Chef', 'Daily cleaning'],
      price: 'from €3,800 a week',
    },
    {
      name: 'Serena',
      type: 'yacht',
      specs: 'Catamaran · 12 m · 8 guests by day',
      options: ['Skipper', 'Lunch on board', 'Fishing'],
      price: 'from €980 a day',
    },
  ],
};

/**
 * A chip's look follows its `aria-pressed` attribute, so the script needs no extra class, and the
 * visible state can't differ from the one that screen readers announce.
 */
const style = `
.price {
  margin-top: auto;
  font-size: 17px;
  font-weight: 600;
}

.chip {
  min-height: 36px;
  padding: 4px 13px;
  border: 1px solid var(--line);
  border-radius: 99px;
  background: none;
  font-size: 13.5px;
  cursor: pointer;
}

.chip[aria-pressed="true"] {
  border-color: var(--accent);
  background: var(--tint);
  color: var(--gold);
}
`;

/**
 * `dataKey` must be one of the keys that the page script passes to `onItems`. The scene stands
 * before the page script because the first render already draws with it.
 */
export const villas: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-villas',
  title: 'Сравнение вилл и яхт',
  titleEn: 'Villas & yachts',
  category: 'travel',
  description: 'Характеристики, опции, «Запросить предложение»',
  descriptionEn: 'Specs, options, “Request an offer”',
  dataKey: 'offers',
  texts,
  sample,
  scripts: [scene, script],
  style,
  // The list order follows `types`, so the entry for all offers comes first and is selected at the
  // start.
  markup: (t) => `<div class="ctl">
  <label>${t.type}<select id="type">${renderOptions(t.types)}</select></label>
</div>
${cardList}`,
};
