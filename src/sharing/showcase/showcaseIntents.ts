/** A topic that users search for: word stems that match it, and how well each bot fits it. */
export interface ShowcaseIntent {
  /**
   * Differs for each entry of `showcaseIntents`.
   */
  id: string;
  /**
   * Holds whole words as well as shortened ones. "гостиниц", for example, is the common beginning
   * of "гостиница" and "гостиницы", so the endings are left out on purpose of matching by
   * beginning. Some words with "ё" are listed in both spellings, such as "счёт" and "счет".
   */
  stems: string[];
  /**
   * The keys name bots, and a higher number is a better fit. A bot that is not listed reads as
   * `undefined` at run time, although the type says `number`, so code that adds up weights has to
   * handle that case.
   */
  weights: Record<string, number>;
}

/**
 * Splits at every single space. A double space would add an empty string to the list, and a phrase
 * of several words cannot be one entry. The stop words are joined from two strings, where the
 * space after "create" keeps it apart from the first Russian word.
 */
const splitWords = (text: string) => text.split(' ');

/**
 * Hotel and flight topics share this one object, so a change to it affects both.
 */
const bookingWeights = { tolvaagent: 12, 'travel-architect': 10, 'tolva-concierge': 7 };

/**
 * The weights in this list run from 4 to 16. Topics with a specialist give that bot 16, and the
 * general ones spread lower weights over several bots: "hotel" ranks `tolvaagent` (12) above
 * `travel-architect` (10), while "travel" swaps the two. Stems of different topics can overlap:
 * "маршрутизация" begins with "маршрут" from "travel" and with "маршрутиз" from "routing".
 */
export const showcaseIntents: ShowcaseIntent[] = [
  {
    id: 'hotel',
    stems: splitWords('hotel hotels отель отел гостиниц проживан stay accommodation booking брон'),
    weights: bookingWeights,
  },
  {
    id: 'flight',
    stems: splitWords(
      'flight flights рейс перелёт перелет авиа билет ticket tickets airline airport',
    ),
    weights: bookingWeights,
  },
  {
    id: 'travel',
    stems: splitWords(
      'travel trip itinerary маршрут поездк путешеств schengen шенген residency резидентств командировк',
    ),
    weights: { 'travel-architect': 12, tolvaagent: 10, 'tolva-concierge': 6 },
  },
  {
    id: 'restaurant_concierge',
    stems: splitWords(
      'restaurant restaurants ресторан ужин dinner table столик concierge консьерж',
    ),
    weights: { tolvaagent: 12, 'tolva-concierge': 9, 'travel-architect': 4 },
  },
  {
    id: 'routing',
    stems: splitWords(
      'delegate delegat делегир маршрутиз routing единое entry окно assistant ассистент помощник',
    ),
    weights: { 'tolva-concierge': 10, tolvaagent: 6 },
  },
  {
    id: 'contract_nda',
    stems: splitWords(
      'contract contracts договор контрак nda нда agreement соглашен legal юрист юридич vendor подрядчик clause redline',
    ),
    weights: { 'contract-nda-reviewer': 16, 'tolva-concierge': 6 },
  },
  {
    id: 'invoice_vat',
    stems: splitWords(
      'invoice invoices инвойс счёт счет vat ндс month-end бухгалт accounting reconcil сверк bank банк csv pdf receipt квитанц чек',
    ),
    weights: { 'invoice-vat-month-end': 16, 'tolva-concierge': 5 },
  },
  {
    id: 'country_launch',
    stems: splitWords(
      'country стран launch запуск estonia эстон uae оаэ usa сша incorporat регистрац компани jurisdiction юрисдикц relocat релокац',
    ),
    weights: { 'country-launch-pack': 16 },
  },
  {
    id: 'founder_inbox',
    stems: splitWords(
      'founder основател chief staff inbox входящ email mail почт письм писем calendar календар meeting встреч brief сводк morning утр promise обещан разобрать sort',
    ),
    weights: { 'founders-chief-of-staff': 16 },
  },
  {
    id: 'spend_saas',
    stems: splitWords(
      'spend расход трат saas subscription подписк audit аудит duplicate дубл списан cost costs bill экономи stock склад остат',
    ),
    weights: { 'spend-saas-auditor': 16 },
  },
  {
    id: 'growth_content',
    stems: splitWords(
      'growth рост content контент marketing маркетинг copywrit копирайт post пост landing лендинг publish публикац social соцсет',
    ),
    weights: { 'growth-content-studio': 16 },
  },
  {
    id: 'hr_hiring',
    stems: splitWords(
      'hr hiring найм recruit рекрут candidate кандидат interview интервью собеседован ats ваканс resume резюме',
    ),
    weights: { 'hr-hiring-copilot': 16 },
  },
  {
    id: 'engineering',
    stems: splitWords(
      'engineer инженер code код codereview ревью secret секрет security безопасн release релиз repo репозитор leak утечк',
    ),
    weights: { 'engineering-pack': 16 },
  },
];

/** Words that are ignored in a search. */
export const SEARCH_STOP_WORDS = new Set(
  splitWords(
    'a an the and or of to for in on with my me is are be by at from as it this that find get help need want do can how bot bots review check plan build make create ' +
      'и в во на с со по для к ко от до из у о об а но или не мне мой моя моё мои нужен нужна помоги найти подобрать подбери проверить сделать собрать как что это под без про бот бота боты',
  ),
);
