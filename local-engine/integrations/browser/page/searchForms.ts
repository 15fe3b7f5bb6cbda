import { findLabels } from './controls';
import { getOwnName, listNames } from './fields';

const searchWord =
  /^(?:search|find|track|suchen?|finden|verfolgen|buscar|rechercher|trouver|найти|искать|поиск|отследить)(?!\p{L})/iu;

/** "Search or add a label" may add one. */
const mayAdd = (name: string): boolean =>
  /(?: (?:and|or|to|und|oder|y|o|et|ou|и|или|чтобы)|^(?:add|invite|añadir|invitar|ajouter|inviter|добавить|пригласить)) /i.test(
    name,
  );

const searchName =
  /^(?:search|filter|such|busca|búsqueda|filtr|cherch|recherch|поиск|найти|искать|фильтр)/i;
/** Such as "What are you looking for?" */
const searchQuestion =
  /^\P{L}*(?:what|was|wonach|qué|que|что)(?!\p{L}).* (?:looking for|search for|such\p{L}*|busca\p{L}*|(?:re)?cherche\p{L}*|ищ\p{L}*)(?:[ -]\p{L}+)?\P{L}*$/iu;

/** Other fields may find an order or a person, which depends on what is typed. */
export function saysSearch(one: Element): boolean {
  const names = listNames(one);
  if (one.matches('[type=password]')) return false;
  return (
    one.matches('[type=search], [role=searchbox]') ||
    one.closest('[role=search], search') !== null ||
    (names.length === 0 && /^(q|query|search)$/i.test(one.getAttribute('name') ?? '')) ||
    names.some((name) => (searchName.test(name) && !mayAdd(name)) || searchQuestion.test(name))
  );
}

interface SearchParts {
  /** The fields for text. */
  texts: HTMLInputElement[];
  /** What can submit it. */
  submitButtons: Element[];
}

/** Tells forms and fields that only ask a site something from those that tell it something. */
export class SearchForm {
  /** What the buttons that say "Search" say after that word. */
  private readonly objects: string[];

  constructor(private readonly parts: SearchParts) {
    this.objects = parts.submitButtons
      .flatMap(findLabels)
      .flatMap((text) => (searchWord.test(text) ? [text.replace(searchWord, '')] : []));
  }

  /** Whether a button only says "Search". */
  get hasSearchButton(): boolean {
    return this.objects.includes('');
  }

  isSearchField(one: Element): boolean {
    const { texts } = this.parts;
    // Such a form has one field for text, whatever its name.
    const isOnlyField = texts.length === 1 && one === texts[0] && this.hasSearchButton;
    return saysSearch(one) || (isOnlyField && !one.matches('[type=password]'));
  }

  /** Whether a field looks up what is typed, for example the name of an airport. */
  isLookup(one: Element): boolean {
    const isList = one.matches('input[role=combobox], input[list]');
    return this.isSearchField(one) || (isList && !mayAdd(getOwnName(one as HTMLInputElement)));
  }

  /** Whether it only asks the site something, such as "Search flights" with places and dates. */
  get isQuestion(): boolean {
    const isDate = ({ type }: HTMLInputElement) =>
      /^(?:date|datetime-local|month|week|time|number)$/.test(type);
    return (
      this.objects.length > 0 && this.parts.texts.every((one) => this.isLookup(one) || isDate(one))
    );
  }
}
