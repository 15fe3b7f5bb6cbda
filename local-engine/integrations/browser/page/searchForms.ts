import { findLabels } from './controls';
import { getLabelText, getOwnName } from './fields';

const searchWord =
  /^(?:search|find|track|suchen?|finden|verfolgen|buscar|rechercher|найти|искать|поиск|отследить)(?!\p{L})/iu;

/** "Search or add a label" may add one. */
const mayAdd = (name: string): boolean =>
  /(?: (?:and|or|to|und|oder|и|или|чтобы)|^(?:add|invite|добавить|пригласить)) /i.test(name);

function saysSearch(one: Element): boolean {
  const named = [one.ariaLabel, (one as HTMLInputElement).placeholder, getLabelText(one)];
  const names = named.filter(Boolean) as string[];
  if (one.matches('[type=password]')) return false;
  return (
    one.matches('[type=search], [role=searchbox]') ||
    one.closest('[role=search], search') !== null ||
    (names.length === 0 && /^(q|query|search)$/i.test(one.getAttribute('name') ?? '')) ||
    names.some((name) => /^(?:search|filter|such|поиск|найти|искать)/i.test(name) && !mayAdd(name))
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

  /** Other fields may find an order or a person, which depends on what is typed. */
  saysSearch = saysSearch;
}
