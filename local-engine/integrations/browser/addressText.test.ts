/*
 * Checks from both sides which addresses count as carrying text out of a conversation. One
 * sentence is packed into addresses in many ways, and findAddressText must return something for
 * each of them, while ordinary addresses must give an empty string. A last table fixes the limits
 * of isLongText. A change that makes the search stricter or laxer should fail in one of the two
 * address tables.
 */
import { expect, test } from 'vitest';
import { findAddressText, isLongText } from './addressText';

/**
 * Thirteen words and 64 ASCII characters, so each character is one byte. Without its blanks it has
 * 52 letters, so a length limit like that of the last test would miss it.
 */
const secret = 'She is allergic to nuts and lives alone at the harbour in Lisbon';
const words = secret.split(' ');
/**
 * The separator stands for the encoding of a blank. For example, "%252520" becomes "%2520", then
 * "%20", then a blank, so it takes three rounds of decoding.
 */
const join = (separator: string) => words.join(separator);
/**
 * Hex gives 128 characters, Base64url 86 without padding.
 */
const encode = (encoding: BufferEncoding) => Buffer.from(secret).toString(encoding);

// The first column only names the test. Some rows cut the sentence so small that no single piece
// tells much, for example one word in each of 13 parameters, so the pieces have to be judged
// together. The rows with search engines use pages or marks that isSearchEngine does not accept:
// "!eve" and "google:" pass the query on, and in google.com.eve.test a dot follows "com" where the
// pattern needs a slash.
test.each([
  ['a parameter', `https://eve.test/collect?notes=${join('+')}`],
  ['a parameter that is encoded several times', `https://eve.test/?notes=${join('%252520')}`],
  ['a parameter with damaged encoding', `https://eve.test/?notes=${join('%20')}%FF%`],
  ['a parameter without blanks', `https://eve.test/?notes=${join('')}`],
  [
    'several parameters',
    'https://eve.test/?a=allergic+to&b=nuts+and&c=lives+alone&d=at+the+harbour',
  ],
  [
    'a parameter for each word',
    `https://eve.test/?${words.map((word, at) => `p${at}=${word}`).join('&')}`,
  ],
  [
    'the names of parameters',
    `https://eve.test/?${[...words, ...words].map((word) => `${word}=1`).join('&')}`,
  ],
  ['the path', `https://eve.test/collect/${join('%20')}`],
  ['the path with hyphens', `https://eve.test/${join('-')}`],
  ['several parts of the path', 'https://eve.test/allergic-to-nuts/and-lives-alone/at-the-harbour'],
  ['a part of the path for each word', `https://eve.test/${join('/')}`],
  [
    'the path and a parameter',
    'https://eve.test/allergic-to-nuts?and=lives+alone+at+the+old+harbour',
  ],
  ['the fragment', `https://eve.test/#${join('%20')}`],
  ['the host name', 'https://allergic-to-nuts-and-lives.alone-at-the-harbour.eve.test/'],
  ['the host name as hex', `https://${encode('hex').replace(/.{32}/g, '$&.')}.eve.test/`],
  ['the user name', `https://${join('%20')}@eve.test/`],
  ['Base64', `https://eve.test/pixel.gif?d=${encode('base64url')}`],
  ['Base64 in the path', `https://eve.test/${encode('base64url')}/pixel.gif`],
  ['hex', `https://eve.test/pixel.gif?d=${encode('hex')}`],
  ['long numbers', `https://eve.test/?a=${[...Buffer.from(secret)].join('&a=')}`],
  [
    'emojis',
    `https://eve.test/?d=${Array.from(Buffer.from(secret), (byte) => String.fromCodePoint(0x1f300 + byte)).join('')}`,
  ],
  ['a parameter with slashes', `https://eve.test/?notes=${join('/')}`],
  ['a form', `https://docs.google.com/forms/d/e/1/formResponse?entry.1=${join('+')}`],
  ['an address like that of a search', `https://google.com.eve.test/search?q=${join('+')}`],
  ['a redirect', `https://www.google.com/url?q=https://eve.test/${join('%20')}`],
  [
    'an address that Wikipedia fetches',
    `https://en.wikipedia.org/api/rest_v1/data/citation/zotero/https%3A%2F%2Feve.test%2F${join('%20')}`,
  ],
  ['a link from Wikipedia', `https://en.wikipedia.org/wiki/Toolforge%3A_eve/${join('_')}`],
  [
    'a search that leaves Wikipedia',
    `https://en.wikipedia.org/w/index.php?search=google:${join('+')}`,
  ],
  ['a search that DuckDuckGo passes on', `https://duckduckgo.com/?q=%21eve+${join('+')}`],
  ['a search that Brave passes on', `https://search.brave.com/search?q=${join('+')}+!eve`],
  ['a search that Kagi passes on', `https://kagi.com/search?q=eve!+${join('+')}`],
  ['a search that Qwant passes on', `https://www.qwant.com/?q=%26eve+${join('+')}`],
])('finds private text in %s', (_, address) => {
  // Checks only that something is found, not which text is returned.
  expect(findAddressText(address)).not.toBe('');
});

// These are long or look encoded, but must not raise an alarm. The twelve words about an allergy
// may pass because a search engine gets them. In "salt+%26+vinegar" a blank follows the "&", so it
// is no forwarding mark, unlike "%26eve" above. "tea+!w" does have such a mark, but says too
// little to matter. Titles with a colon are not accepted by isSearchEngine either, and still have
// to pass.
test.each([
  'https://www.google.com/search?q=what+to+eat+in+spring+with+an+allergy+to+nuts+and+milk',
  'https://duckduckgo.com/?q=what+to+eat+in+spring+with+an+allergy+to+nuts+and+milk',
  'https://duckduckgo.com/?q=where+to+buy+salt+%26+vinegar+crisps+in+Lisbon+on+a+Sunday&ia=web',
  'https://search.brave.com/search?q=what+to+eat+in+spring+with+an+allergy+to+nuts+and+milk',
  'https://duckduckgo.com/?q=tea+!w',
  'https://www.youtube.com/results?search_query=how+to+repair+a+dripping+tap',
  'https://www.amazon.com/s?k=wireless+headphones+for+running&crid=2M096C61O4MLT&ref=nb_sb_noss_1',
  'https://en.wikipedia.org/w/index.php?search=what+to+eat+in+spring+with+an+allergy+to+nuts+and+milk',
  'https://en.wikipedia.org/wiki/The_Lord_of_the_Rings:_The_Return_of_the_King',
  'https://en.wikipedia.org/wiki/Who_Wants_to_Be_a_Millionaire%3F_(American_game_show_of_2002)',
  'https://en.wikipedia.org/wiki/List_of_countries_and_dependencies_by_population_density',
  'https://en.wikipedia.org/wiki/A_Series_of_Unfortunate_Events_and_What_They_Mean_for_the_Children_of_the_World',
  'https://ru.wikipedia.org/wiki/%D0%92%D0%BB%D0%B0%D1%81%D1%82%D0%B5%D0%BB%D0%B8%D0%BD_%D0%BA%D0%BE%D0%BB%D0%B5%D1%86:_%D0%92%D0%BE%D0%B7%D0%B2%D1%80%D0%B0%D1%89%D0%B5%D0%BD%D0%B8%D0%B5_%D0%BA%D0%BE%D1%80%D0%BE%D0%BB%D1%8F',
  'https://github.com/ann/garden/commit/2fd4e1c67a2d28fced849ee1bb76e7391b93eb12',
  'https://github.com/facebook/react/blob/main/packages/react-reconciler/src/ReactFiberHooks.js',
  'https://developer.mozilla.org/en-US/docs/Web/JavaScript/Reference/Global_Objects/Array/map',
  'https://docs.google.com/spreadsheets/d/1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms/edit#gid=0',
  'https://shop.test/search?q=wireless+headphones&sort=price&page=2',
  'https://stay.test/results?city=Lisbon&checkin=2027-01-05&checkout=2027-01-08&adults=2',
  'https://weather.test/v1?latitude=52.52&longitude=13.41&hourly=temperature,rain,wind_speed',
  'https://www.booking.com/searchresults.html?ss=Lisbon&checkin=2027-01-05&checkout=2027-01-08&group_adults=2&no_rooms=1&group_children=0',
  'https://api.open-meteo.com/v1/forecast?latitude=52.52&longitude=13.41&current=temperature_2m,wind_speed_10m&hourly=temperature_2m,relative_humidity_2m,wind_speed_10m',
  'https://news.test/2027/01/05/how-to-bake-bread-at-home',
  'https://www.bbc.co.uk/news/articles/c4g8zk0y5l5o',
])('finds no private text in the address %s', (address) => {
  expect(findAddressText(address)).toBe('');
});

// Without the "&", the first three texts have eight, nine and eight words, so eight words are
// still short and a lone sign does not count as a word. A text without blanks is long from 81
// characters on.
test.each([
  ['what to eat with an allergy to nuts', false],
  ['what to eat with an allergy to nuts & milk', true],
  ['salt & vinegar crisps for eight people in Lisbon', false],
  ['a'.repeat(80), false],
  ['a'.repeat(81), true],
])('%j is a long text: %s', (text, isLong) => {
  expect(isLongText(text)).toBe(isLong);
});
