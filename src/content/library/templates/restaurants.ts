/*
 * Describes the restaurant finder as one record: its texts and example data in two languages, its
 * CSS, its controls and its scripts. The scripts are imported as raw text because they run inside
 * the generated page, not here. The markup function supplies the elements, and the page script
 * finds them by id, so an id changed here must change there too.
 */
import { cardList, renderOptions } from './markup';
import script from './restaurantsPage.js?raw';
import scene from './scene.js?raw';
import type { TemplateSource } from './types';

/**
 * Only the chosen language reaches the page, where its script reads these entries as `texts`. The
 * markup reads the filter labels from the same object.
 */
const texts = {
  ru: {
    intro: 'Подберите место на вечер, а столик закажет консьерж.',
    cuisine: 'Кухня',
    anyCuisine: 'любая',
    budget: 'Бюджет',
    guests: 'Гостей',
    none: 'Ничего не подошло — расширьте выбор.',
    choose: 'Забронировать столик',
    chosen: 'Ваш выбор',
  },
  en: {
    intro: 'Find a place for tonight, and the concierge books the table.',
    cuisine: 'Cuisine',
    anyCuisine: 'any',
    budget: 'Budget',
    guests: 'Guests',
    none: 'Nothing fits — widen the choice.',
    choose: 'Book a table',
    chosen: 'Your choice',
  },
};

/**
 * The `budget` levels run from 1 to 4 to match the slider and the four euro signs of a card.
 */
const sample = {
  ru: [
    {
      name: 'Sal & Limão',
      cuisine: 'Рыба и морепродукты',
      budget: 3,
      dress: 'без галстука',
      slot: '20:00',
    },
    {
      name: 'Trattoria Nonna Rosa',
      cuisine: 'Итальянская',
      budget: 2,
      dress: 'свободно',
      slot: '19:30',
    },
    { name: 'Kaze', cuisine: 'Японская', budget: 4, dress: 'нарядно', slot: '21:00' },
    { name: 'Horta', cuisine: 'Вегетарианская', budget: 1, dress: 'свободно', slot: '18:30' },
  ],
  en: [
    {
      name: 'Sal & Limão',
      cuisine: 'Seafood',
      budget: 3,
      dress: 'smart casual',
      slot: '20:00',
    },
    {
      name: 'Trattoria Nonna Rosa',
      cuisine: 'Italian',
      budget: 2,
      dress: 'casual',
      slot: '19:30',
    },
    { name: 'Kaze', cuisine: 'Japanese', budget: 4, dress: 'elegant', slot: '21:00' },
    { name: 'Horta', cuisine: 'Vegetarian', budget: 1, dress: 'casual', slot: '18:30' },
  ],
};

/**
 * The plain euro signs are faint and those inside `<b>` are gold, so level 3 shows three gold
 * signs and a faint one.
 */
const style = `
.euros {
  color: color-mix(in srgb, var(--quiet) 40%, transparent);
}

.euros b {
  color: var(--gold);
}
`;

/**
 * The scene must come before the page script: they run as one script, and the first render already
 * calls `tableScene`, which needs the palettes.
 */
export const restaurants: TemplateSource<(typeof texts)['ru']> = {
  id: 'vtc-restaurants',
  title: 'Подбор ресторанов',
  titleEn: 'Restaurant finder',
  category: 'dining',
  description: 'Кухня, бюджет, дресс-код, «Забронировать столик»',
  descriptionEn: 'Cuisine, budget, dress code, “Book a table”',
  dataKey: 'restaurants',
  texts,
  sample,
  scripts: [scene, script],
  style,
  // The slider starts at its maximum of 4, so no sample restaurant is hidden at first. The cuisine
  // list is empty here because its entries depend on the data.
  markup: (t) => `<div class="ctl" id="filters">
  <label>${t.cuisine}<select id="cuisine"></select></label>
  <label><span>${t.budget}: <b id="budgetValue"></b></span><input id="budget" type="range" min="1" max="4" value="4"></label>
  <label>${t.guests}<select id="guests">${renderOptions({ 2: '2', 3: '3', 4: '4', 6: '6' })}</select></label>
</div>
${cardList}`,
};
