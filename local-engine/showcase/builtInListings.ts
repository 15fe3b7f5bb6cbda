/*
 * Holds the texts of the showcase's built-in bots in English and Russian and joins them with
 * instructions from Markdown files. The slug ties everything together: it is the key in the table
 * of texts, the name of the Markdown file and the value by which a listing is looked up. The list
 * is put together once, when the module loads, and lookups then search it in memory.
 */
import type { Language } from '../base/texts/language';

interface BuiltInTexts {
  title: string;
  tagline: string;
  useCase: string;
  request: string;
  /**
   * Together with the request this forms the one example conversation that a built-in listing
   * shows; it is sample text, not something the bot has produced.
   */
  answer: string;
}

export interface BuiltInListing {
  slug: string;
  category: string;
  /**
   * The Record type demands a text for each language, so adding a language fails the type check
   * until every bot here has been translated.
   */
  texts: Record<Language, BuiltInTexts>;
  instructions: string;
}

/**
 * Vite resolves this pattern when it builds, so it has to be a literal. With eager loading and the
 * raw query, the result is a plain map from a path such as './builtIn/tolvaagent.md' to the text
 * of that file, with no reading from disk or waiting later.
 */
const instructionFiles = import.meta.glob<string>('./builtIn/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/**
 * The keys are slugs. Renaming one also means renaming its Markdown file, and listings stored
 * under the old slug would no longer find their texts here. The order of the entries is the order
 * of builtInListings.
 */
const texts: Record<string, Pick<BuiltInListing, 'category' | 'texts'>> = {
  tolvaagent: {
    category: 'travel',
    texts: {
      en: {
        title: 'Tolva Concierge',
        tagline: 'Plans trips, evenings and errands, with the reasons for each choice.',
        useCase: 'Find a hotel and flight',
        request: 'Two days in Milan near the Duomo, under €250 for the hotel',
        answer: 'A plan for both days, three areas to stay in, and what to check before booking',
      },
      ru: {
        title: 'Консьерж Tolva',
        tagline: 'Планирует поездки, вечера и дела и объясняет каждый выбор.',
        useCase: 'Найти отель и рейс',
        request: 'Два дня в Милане рядом с Дуомо, отель до €250',
        answer: 'План на оба дня, три района для отеля и что проверить перед бронированием',
      },
    },
  },
  'contract-nda-reviewer': {
    category: 'legal',
    texts: {
      en: {
        title: 'Contract & NDA Reviewer',
        tagline: 'Reads a contract and shows what to settle before you sign.',
        useCase: 'Review a contract',
        request: 'Is this confidentiality clause normal?',
        answer: 'What is unusual in it, what it may cost you, and a fairer wording to send back',
      },
      ru: {
        title: 'Проверка договоров и NDA',
        tagline: 'Читает договор и показывает, что уладить до подписи.',
        useCase: 'Проверить договор',
        request: 'Нормальный ли это пункт о конфиденциальности?',
        answer: 'Что в нём необычно, чего это может стоить и более честная формулировка',
      },
    },
  },
  'founders-chief-of-staff': {
    category: 'office',
    texts: {
      en: {
        title: "Founder's Chief of Staff",
        tagline: 'Turns letters, meetings and promises into what to move forward today.',
        useCase: 'Sort my email',
        request: 'Here are my notes from this morning. What comes first?',
        answer: 'Three things for today, who waits for you, and answers ready to be sent',
      },
      ru: {
        title: 'Правая рука основателя',
        tagline: 'Из писем, встреч и обещаний собирает то, что сдвинуть сегодня.',
        useCase: 'Разобрать почту',
        request: 'Вот мои заметки за утро. Что сделать первым?',
        answer: 'Три дела на сегодня, кто вас ждёт, и готовые ответы',
      },
    },
  },
  'spend-saas-auditor': {
    category: 'finance',
    texts: {
      en: {
        title: 'Subscriptions & Spend Auditor',
        tagline: 'Finds out from your lists what costs too much and what will run out soon.',
        useCase: 'Check stock levels',
        request: 'Coffee 12 kg, cups 300, milk 20 l. We sell about 90 cups a day',
        answer: 'What runs out first, how much to order and by when, with the calculation',
      },
      ru: {
        title: 'Аудитор подписок и расходов',
        tagline: 'Находит в ваших списках, что стоит лишних денег и что скоро кончится.',
        useCase: 'Проверить остатки на складе',
        request: 'Кофе 12 кг, стаканы 300, молоко 20 л. В день уходит около 90 чашек',
        answer: 'Что кончится первым, сколько заказать и к какому дню, с расчётом',
      },
    },
  },
  'growth-content-studio': {
    category: 'marketing',
    texts: {
      en: {
        title: 'Growth & Content Studio',
        tagline: 'Turns one fact about your product into a text that is ready to publish.',
        useCase: 'Write a post about my product',
        request: 'Our app now works without a network',
        answer: 'A post in your voice and a short checklist before you publish it',
      },
      ru: {
        title: 'Студия роста и контента',
        tagline: 'Делает из одного факта о продукте текст, который можно публиковать.',
        useCase: 'Написать пост о моём продукте',
        request: 'Наше приложение теперь работает без сети',
        answer: 'Пост в вашем стиле и короткая проверка перед публикацией',
      },
    },
  },
};

/**
 * Shown in place of a price on listings that belong to the showcase account itself; listings by
 * other authors get a different text.
 */
export const builtInPriceTexts: Record<Language, string> = {
  en: 'Free. It answers on your own model.',
  ru: 'Бесплатно. Отвечает на вашей модели.',
};

/**
 * For 'spend-saas-auditor' the instructions come from './builtIn/spend-saas-auditor.md', without
 * white space at either end. A slug that has no such file does not fail: its instructions become
 * an empty string.
 */
export const builtInListings: BuiltInListing[] = Object.entries(texts).map(([slug, listing]) => ({
  slug,
  ...listing,
  instructions: instructionFiles[`./builtIn/${slug}.md`]?.trim() ?? '',
}));

/**
 * Gives undefined for a slug that is not built in, which is the normal case for a listing by
 * another author, so callers must allow for it.
 */
export const findBuiltInListing = (slug: string): BuiltInListing | undefined =>
  builtInListings.find((one) => one.slug === slug);
