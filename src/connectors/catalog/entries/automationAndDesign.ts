/*
 * Builds the catalog entries for automation hubs, design tools and a few other hosted services
 * reached over OAuth. Shared settings sit in two layers: the base object is spread into the
 * aggregator object, and each entry then spreads one of the two before adding its own id, address
 * and texts. Because the spread comes first, a field written in the entry wins over the shared
 * one. Two addresses come from the addresses module, while the others are written in place. The
 * array is plain data, evaluated once when the module loads.
 */
import { conciergeMcpUrl, tregMcpUrl } from '../addresses';
import type { ConnectorEntry } from './ConnectorEntry';

/**
 * Each entry below gets these three values, either directly or through aggregatorFields, so an
 * edit here reaches the whole array. Partial lets the object hold just some of the entry's fields,
 * while satisfies still checks the names and values that are present. A type annotation would lose
 * detail: Partial would make each field possibly undefined, and the spreads would carry that into
 * the entries. With satisfies, authMode keeps the narrow type 'oauth_dcr' instead of widening to
 * string, which keeps the spread assignable to ConnectorEntry.
 */
const commonFields = {
  release: 'wave3a',
  authMode: 'oauth_dcr',
  permissionsOnProviderScreen: true,
} satisfies Partial<ConnectorEntry>;

/**
 * Adds the group and the Russian category on top of the base values, for the entries treg, zapier
 * and ifttt. For example, zapier ends up with release 'wave3a', authMode 'oauth_dcr' and group
 * 'aggregators' without writing any of them. The other entries spread commonFields instead and
 * must state group and category themselves. A new aggregator should spread this object alone,
 * since the base is already inside it.
 */
const aggregatorFields = {
  ...commonFields,
  group: 'aggregators',
  category: 'Автоматизация и агрегаторы',
} satisfies Partial<ConnectorEntry>;

/**
 * The English category is a separate constant because it belongs inside the nested en object, and
 * object spread is shallow. If aggregatorFields held an en with just this category, the en written
 * in treg would replace that whole object, not merge with it, and the category would be lost. So
 * each aggregator entry names the constant inside its own en. Change it together with the Russian
 * category in aggregatorFields, or the two languages will drift apart.
 */
const aggregatorsCategoryEn = 'Automation & aggregators';

/**
 * Services for automation and design. The user sees the requested permissions on each service's
 * own sign-in page, so the entries do not list them.
 */
export const automationAndDesign: ConnectorEntry[] = [
  {
    ...aggregatorFields,
    id: 'treg',
    name: 'Treg',
    subtitle:
      '4300+ API для данных, SEO и медиа через ваш аккаунт Treg · $1 бесплатно, затем оплата за вызовы',
    icon: 'Boxes',
    url: tregMcpUrl,
    notice:
      '4300+ API (данные, SEO, соцсети, медиа) через ваш аккаунт Treg · $1 бесплатно. Вызовы оплачиваются с баланса Treg; Tolva ничего не берёт. Права указаны на экране входа Treg.',
    en: {
      subtitle:
        '4,300+ data, SEO & media APIs via your Treg account · $1 free credit, then pay-per-call',
      category: aggregatorsCategoryEn,
      notice:
        '4,300+ APIs (data, SEO, social, media) via your Treg account · $1 free. Calls are paid from your Treg balance; Tolva charges nothing. Permissions are shown on the Treg sign-in screen.',
    },
  },
  {
    ...aggregatorFields,
    id: 'zapier',
    name: 'Zapier',
    subtitle: '7000+ SaaS-приложений через ваш аккаунт Zapier',
    icon: 'Zap',
    url: 'https://mcp.zapier.com/api/v1/connect',
    notice:
      '7000+ приложений через ваш аккаунт Zapier. Какие действия доступны боту, вы выбираете в Zapier; запуск действий требует вашего подтверждения.',
    en: {
      subtitle: '7,000+ SaaS apps via your Zapier account',
      category: aggregatorsCategoryEn,
      notice:
        '7,000+ apps via your Zapier account. You choose in Zapier which actions the bot gets; running actions needs your confirmation.',
    },
  },
  {
    ...aggregatorFields,
    id: 'ifttt',
    name: 'IFTTT',
    subtitle: '1000+ сервисов для умного дома, устройств и быта через ваш аккаунт IFTTT',
    icon: 'Plug',
    url: 'https://ifttt.com/mcp',
    notice:
      '1000+ сервисов и умный дом через ваш аккаунт IFTTT. Запуск апплетов и управление устройствами требуют вашего подтверждения.',
    en: {
      subtitle: '1,000+ smart home, IoT & lifestyle services via your IFTTT account',
      category: aggregatorsCategoryEn,
      notice:
        '1,000+ services & smart home via your IFTTT account. Running applets and controlling devices needs your confirmation.',
    },
  },
  {
    ...commonFields,
    id: 'canva',
    name: 'Canva',
    group: 'core',
    category: 'Дизайн и макеты',
    icon: 'Palette',
    url: 'https://mcp.canva.com/mcp',
    notice:
      'Читает и ищет ваши дизайны, папки и шаблоны Canva. Создание, правка и экспорт дизайнов — только с вашим подтверждением.',
    en: {
      category: 'Design & mockups',
      notice:
        'Reads and searches your Canva designs, folders and templates. Creating, editing and exporting designs only with your confirmation.',
    },
  },
  {
    ...commonFields,
    id: 'higgsfield',
    name: 'Higgsfield',
    group: 'core',
    category: 'Креатив и AI-видео',
    icon: 'Clapperboard',
    url: 'https://mcp.higgsfield.ai/mcp',
    notice:
      'Показывает ваши генерации и доступные модели Higgsfield. Новые изображения и видео расходуют кредиты вашего аккаунта и требуют вашего подтверждения.',
    en: {
      category: 'Creative & AI video',
      notice:
        'Shows your Higgsfield generations and the available models. New images and videos use credits of your account and need your confirmation.',
    },
  },
  {
    ...commonFields,
    id: 'miro',
    name: 'Miro',
    group: 'core',
    category: 'Доски и диаграммы',
    icon: 'Presentation',
    url: 'https://mcp.miro.com/',
    notice:
      'Читает доски Miro, к которым вы дали доступ. Новые диаграммы и изменения на досках — только с вашим подтверждением.',
    en: {
      category: 'Boards & diagrams',
      notice:
        'Reads the Miro boards that you gave access to. New diagrams and changes on boards only with your confirmation.',
    },
  },
  {
    ...commonFields,
    id: 'granola',
    name: 'Granola',
    group: 'core',
    category: 'Заметки встреч',
    icon: 'NotebookPen',
    url: 'https://mcp.granola.ai/mcp',
    notice: 'Читает и ищет ваши заметки и расшифровки встреч в Granola. Сами заметки не меняет.',
    en: {
      category: 'Meeting notes',
      notice:
        'Reads and searches your Granola meeting notes and transcripts. Makes no changes to the notes.',
    },
  },
  {
    ...commonFields,
    id: 'webflow',
    name: 'Webflow',
    group: 'core',
    category: 'Сайты и CMS',
    icon: 'Globe',
    url: 'https://mcp.webflow.com/mcp',
    notice:
      'Читает сайты, страницы и коллекции CMS в Webflow. Правка контента и публикация — только с вашим подтверждением.',
    en: {
      category: 'Websites & CMS',
      notice:
        'Reads Webflow sites, pages and CMS collections. Editing content and publishing only with your confirmation.',
    },
  },
  {
    ...commonFields,
    id: 'context7',
    name: 'Context7',
    group: 'dcr_bonus',
    category: 'Разработка и код',
    icon: 'BookOpen',
    url: 'https://mcp.context7.com/mcp',
    notice:
      'Находит свежую документацию и примеры кода библиотек. Только чтение: в ваших проектах ничего не меняет.',
    en: {
      category: 'Development & code',
      notice:
        'Finds current documentation and code examples of libraries. Read-only: changes nothing in your projects.',
    },
  },
  {
    ...commonFields,
    id: 'vantrel',
    name: 'Vantrel',
    subtitle: 'Консьерж: запросы, отели, рейсы',
    group: 'core',
    category: 'Lifestyle & Консьерж',
    icon: 'ConciergeBell',
    url: conciergeMcpUrl,
    notice:
      'Консьерж Vantrel — запросы, отели и рейсы прямо из чата. Новые запросы требуют вашего подтверждения.',
    en: {
      subtitle: 'Concierge: requests, hotels, flights',
      category: 'Lifestyle & concierge',
      notice:
        'Vantrel concierge — requests, hotels and flights right from chat. New requests need your confirmation.',
    },
  },
];
