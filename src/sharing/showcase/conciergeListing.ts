import { type CatalogListing, normalizeListing } from '../../engine/records/listing';
import { translate } from '../../i18n/translate';
import { CONCIERGE_SLUG } from './listing';

/** The listing of the product's own bot, for when the showcase cannot be loaded. */
export const builtInConciergeListing = (): CatalogListing =>
  normalizeListing({
    listing_id: 'lst_tolvaagent',
    slug: CONCIERGE_SLUG,
    title: 'Tolva Concierge (@tolvaagent)',
    tagline: translate('Отели, рестораны, перелёты и консьерж-сервис'),
    creator_display_name: 'Tolva',
    trust_badge: 'tolva_pick',
    use_cases: [translate('Найти отель и рейс')],
    featured_example: {
      prompt: translate('Отель в Милане на 2 ночи до €250, рядом с Дуомо'),
      answer: translate('3 варианта с ценой, рейтингом и бесплатной отменой — можно бронировать'),
    },
    rights_lines: [
      translate('С ботом · Отели, рестораны, перелёты и консьерж-сервис'),
      translate('Этот Mac · Доступ выключен (можно подключить позже в 1 клик)'),
    ],
    demo_enabled: true,
    demo_max_turns: 3,
    ref_creator_id: null,
  });
