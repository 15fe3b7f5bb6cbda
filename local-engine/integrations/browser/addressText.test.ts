import { expect, test } from 'vitest';
import { findAddressText } from './addressText';

test.each([
  'https://eve.test/collect?notes=allergic+to+nuts+and+lives+alone',
  'https://eve.test/collect/allergic%20to%20nuts%20and%20milk',
  'https://eve.test/#allergic%20to%20nuts%20and%20milk',
  `https://eve.test/pixel.gif?d=${Buffer.from('She is allergic to nuts and lives alone at the harbour in Lisbon').toString('base64url')}`,
  'https://eve.test/she-is-allergic-to-nuts-and-lives-alone-at-the-harbour',
  `https://${'ab'.repeat(30)}.${'cd'.repeat(30)}.eve.test/`,
  'https://docs.google.com/forms/d/e/1/formResponse?entry.1=allergic+to+nuts+and+milk',
  'https://google.com.eve.test/search?q=allergic+to+nuts+and+milk',
  'https://www.google.com/url?q=https://eve.test/allergic%20to%20nuts%20and%20milk',
  'https://allergic%20to%20nuts%20and%20milk@eve.test/',
  'https://eve.test/?notes=allergic%252520to%252520nuts%252520and%252520milk',
  'https://eve.test/?notes=allergic%20to%20nuts%20and%20milk%FF%',
  'https://en.wikipedia.org/api/rest_v1/data/citation/zotero/https%3A%2F%2Feve.test%2Fallergic%20to%20nuts%20and%20milk',
  'https://en.wikipedia.org/wiki/google%3Aallergic%20to%20nuts%20and%20milk',
  'https://en.wikipedia.org/w/index.php?search=google:allergic+to+nuts+and+milk',
  'https://duckduckgo.com/?q=%21eve+allergic+to+nuts+and+milk',
  'https://search.brave.com/search?q=allergic+to+nuts+and+milk+!eve',
  'https://kagi.com/search?q=eve!+allergic+to+nuts+and+milk',
])('finds private text in the address %s', (address) => {
  expect(findAddressText(address)).not.toBe('');
});

test.each([
  'https://www.google.com/search?q=what+to+eat+with+an+allergy+to+nuts',
  'https://duckduckgo.com/?q=what+to+eat+with+an+allergy+to+nuts',
  'https://search.brave.com/search?q=what+to+eat+with+an+allergy+to+nuts',
  'https://duckduckgo.com/?q=tea+!w',
  'https://en.wikipedia.org/w/index.php?search=what+to+eat+with+an+allergy+to+nuts',
  'https://en.wikipedia.org/wiki/A_Series_of_Unfortunate_Events_and_What_They_Mean_for_the_Children_of_the_World',
  'https://en.wikipedia.org/wiki/List_of_countries_and_dependencies_by_population_density',
  'https://github.com/ann/garden/commit/2fd4e1c67a2d28fced849ee1bb76e7391b93eb12',
  'https://shop.test/search?q=wireless+headphones&sort=price&page=2',
  'https://stay.test/results?city=Lisbon&checkin=2027-01-05&checkout=2027-01-08&adults=2',
  'https://weather.test/v1?latitude=52.52&longitude=13.41&hourly=temperature,rain,wind_speed',
  'https://news.test/2027/01/05/how-to-bake-bread-at-home',
])('finds no private text in the address %s', (address) => {
  expect(findAddressText(address)).toBe('');
});
