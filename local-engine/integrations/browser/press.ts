import type { ElementHandle, Locator, Page } from 'playwright-core';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated, type FindLayer } from './evaluateIsolated';
import { PAGE_TIMEOUT_MS } from './readPage';
import { isOrderLabel, isSensitiveLabel } from './sensitiveLabels';

/** For texts to the user, after secrets were hidden in the label. */
export const shortenLabel = (label: string): string =>
  label.length > 80 ? `${label.slice(0, 79)}…` : label;

/** What a click or Enter would do in a page, as far as the page shows it. */
export interface Press {
  label: string;
  /**
   * All labels of the control, with alternative texts of pictures and labels for screen readers.
   */
  labels: string[];
  /** The language in which they are written, such as "pl", or an empty text if the page does not say. */
  language: string;
  /** What the page and the part with the control are about. */
  headings: string[];
  /**
   * What stands around the control, without the words of other controls: in the entry or the dialog to
   * which it belongs, else in the nearest box with any words. A menu belongs to what has opened it.
   */
  place: { text: string; pictures: string[] };
  /** Whether a switch or tick is on or off, else empty. */
  state: string;
  /** What a dialog says that has opened since the last press, if it only has buttons, else empty. */
  question: string;
  /** The address of a link that needs no script, else empty. */
  link: string;
  /**
   * What the form sends that is submitted. A script can send whatever stands in the page, so without
   * a form these are the texts in it and what has been chosen there. Null for links, lists and ticks.
   */
  form: {
    isSearch: boolean;
    /** Whether it only asks the site something, such as when trains leave. */
    isQuestion: boolean;
    fields: FormField[];
    hasText: boolean;
    /** Tells the fields apart, which may have the same name. */
    ids: string[];
    /** The ids of what the page itself has ticked, such as "Stay signed in". */
    defaults: string[];
  } | null;
  /** The field that is filled in, or in which Enter is pressed. */
  typedField: {
    id: string;
    name: string;
    value: string;
    kind: 'text' | 'password' | 'list' | 'tick';
    /** What a radio button chooses. Its name is the one of its group. */
    option: string;
    isSearch: boolean;
    isQuestion: boolean;
    /** Whether it gets a code that somebody was sent, or one digit of it. */
    isForCode: boolean;
  } | null;
  /**
   * The addresses of the sites that get the data: first the one that the form or link leads to,
   * then the one whose scripts run in the frame of the control.
   */
  receivers: string[];
}

export type FormField = [name: string, value: string];

interface PressOptions {
  /** Whether Enter is pressed in the field, and not the element clicked. */
  isTyped?: boolean;
  /** The press of the first link to this address inside the element. */
  linkTo?: string;
}

const limits = {
  /** A longer text is the page, and only its beginning may say what a button is about. */
  maxPlace: 300,
  /** A page could ask for any other text in a field for passwords, to hide it from the user. */
  password: '^(?=.{1,64}$)[^ ]+(?: [^ ]+){0,3}$',
};

export const canBePassword = (text: string): boolean => new RegExp(limits.password).test(text);

/** Runs inside the page, so it cannot use anything outside this function. */
function describePress(
  start: Element,
  { isTyped = false, linkTo, password, maxPlace }: PressOptions & typeof limits,
  findLayer?: FindLayer,
): Press | null {
  const listAll = (root: Document | ShadowRoot, selector: string): Element[] =>
    [...root.querySelectorAll('*')].flatMap((one) => [
      ...(one.matches(selector) ? [one] : []),
      ...(one.shadowRoot ? listAll(one.shadowRoot, selector) : []),
    ]);
  const findLink = () =>
    listAll(document, 'a[href]').find((one) => (one as HTMLAnchorElement).href === linkTo);
  const element = linkTo === undefined ? start : findLink();
  if (!element) return null;
  // `form.elements` would be the field with the name "elements" if the form has one.
  const getProperty = <Name extends keyof HTMLFormElement>(
    one: Element,
    name: Name,
  ): HTMLFormElement[Name] => Reflect.get(HTMLFormElement.prototype, name, one);
  const getParent = (one: Element): Element | null =>
    getProperty(one, 'parentElement') ?? (one.getRootNode() as ShadowRoot).host ?? null;
  const buttons = 'button, input, select, textarea, summary, [role=button], [role=menuitem]';
  const controls = `a[href], [onclick], ${buttons}`;
  /**
   * Returns the element that reacts to the click: the nearest control, else the outermost element
   * with a pointer cursor.
   */
  const findPressed = (from: Element): Element => {
    let pointerElement: Element | null = null;
    for (let one: Element | null = from; one; one = getParent(one)) {
      if (one.localName === 'label') return (one as HTMLLabelElement).control ?? one;
      if (one.matches(controls)) return one;
      if (getComputedStyle(one).cursor === 'pointer') pointerElement = one;
    }
    return pointerElement ?? from;
  };
  const normalizeSpaces = (text: string | null | undefined) =>
    (text ?? '').trim().replace(/\s+/g, ' ');
  // biome-ignore lint/performance/useDomNodeTextContent: `textContent` would include hidden text, which could misrepresent a button
  const getRawText = (one: Element | null) => (one as HTMLElement | null)?.innerText ?? '';
  const getText = (one: Element | null) => normalizeSpaces(getRawText(one));
  const isButton = (one: Element) =>
    !one.matches('select, textarea') &&
    (!one.matches('input') || /^(submit|button|image|reset)$/.test((one as HTMLInputElement).type));
  const findLabels = (one: Element): string[] => {
    // The maximum length of a label. A clickable box with a longer text is a card to read, whose
    // text may contain words such as "buy".
    const maxLength = one.matches(controls) ? 300 : 80;
    // The name of a button can end with the title of what it deletes.
    const isNamed = one.matches(controls) && !one.matches('a');
    const labelledBy = (one.getAttribute('aria-labelledby') ?? '').split(/\s+/).filter(Boolean);
    const pictures = [...one.querySelectorAll('[alt], [aria-label], [title], svg title')];
    return [
      getText(one),
      one.matches('input') ? (one as HTMLInputElement).value : '',
      ...[one, ...pictures].flatMap((part) => [
        ...['aria-label', 'title', 'alt'].map((name) => part.getAttribute(name)),
        part.localName === 'title' ? part.textContent : '',
      ]),
      ...labelledBy.map((id) => getText(document.getElementById(id))),
    ]
      .map(normalizeSpaces)
      .filter((text) => text !== '' && (isNamed || text.length <= maxLength))
      .map((text) => text.slice(0, maxLength));
  };

  /** A click reaches what lies in the middle of an element, such as a button in an entry. */
  const findClicked = (): Element => {
    (element as Element & { scrollIntoViewIfNeeded(): void }).scrollIntoViewIfNeeded();
    const { left = 0, right = 0, top = 0, bottom = 0 } = element.getClientRects()[0] ?? {};
    const x = (Math.max(left, 0) + Math.min(right, innerWidth)) / 2;
    const y = (Math.max(top, 0) + Math.min(bottom, innerHeight)) / 2;
    let clicked: Element | null = null;
    let root: DocumentOrShadowRoot | null = document;
    while (root) {
      const inner: Element | null = root.elementFromPoint(x, y);
      root = inner === clicked ? null : (inner?.shadowRoot ?? null);
      clicked = inner ?? clicked;
    }
    for (let one = clicked; one; one = getParent(one))
      if (one === element) return clicked as Element;
    return element;
  };

  const isClick = !isTyped && linkTo === undefined;
  const clicked = isClick ? findClicked() : element;
  // Another page would get the click.
  if (clicked.matches('iframe, frame, object, embed')) return null;
  const getTyped = () =>
    (element.localName === 'label' && (element as HTMLLabelElement).control) || element;
  const pressed = isTyped ? getTyped() : findPressed(clicked);
  const { form = null, type } = pressed as HTMLInputElement;
  const submitsForm = form !== null && (isTyped || /^(submit|image)$/.test(type));
  const controlsOfForm = form ? [...getProperty(form, 'elements')] : [];
  const isInside = (one: Element | null, box: Element): boolean =>
    one !== null && (one === box || isInside(getParent(one), box));
  const fieldsOfPage = listAll(
    document,
    'input, select, textarea, [contenteditable=""], [contenteditable=true], [contenteditable=plaintext-only], [aria-checked], [aria-pressed=true], [aria-selected=true]',
  ).filter(
    (one) =>
      !one.matches('input') ||
      !/^(hidden|submit|button|image|reset)$/.test((one as HTMLInputElement).type),
  ) as HTMLInputElement[];
  const inputs = fieldsOfPage.filter(
    (one) => form !== null && (one.form === form || isInside(one, form)),
  );
  /** Whether something that is no field is ticked or selected, such as a file in a list. */
  const getState = (one: Element) => one.ariaChecked ?? one.ariaPressed ?? one.ariaSelected;
  const isText = (one: HTMLInputElement) =>
    getState(one) === null && !/^(checkbox|radio|select-one|range)$/.test(one.type);
  const texts = inputs.filter(isText);
  /** Returns the text around a control, without the control's own text, such as its options. */
  const getTextAround = (control: Element, node: Node): string => {
    if (node === control) return '';
    if (!node.contains(control))
      return node.nodeType === Node.TEXT_NODE ? (node.nodeValue ?? '') : getText(node as Element);
    return [...node.childNodes].map((child) => getTextAround(control, child)).join(' ');
  };
  const getLabelText = (one: Element): string => {
    const [label] = (one as HTMLInputElement).labels ?? [];
    return label ? normalizeSpaces(getTextAround(one, label)) : '';
  };
  const getOwnName = (one: HTMLInputElement): string =>
    getLabelText(one) ||
    one.ariaLabel ||
    one.placeholder ||
    one.name ||
    (getState(one) === null ? '' : getText(one).slice(0, 100));
  const isRadio = (one: Element) => one.matches('[type=radio]');
  /** Other buttons hold what is chosen, such as a day, or a name that can be removed. */
  const isCommand = (one: Element) =>
    one.matches(buttons) &&
    !one.matches('[role=combobox]:not(input), [aria-haspopup=listbox], [aria-haspopup=dialog]') &&
    !one.querySelector(buttons);
  interface Reading {
    leavesOut?: (part: Element) => boolean;
    /** After how many characters it ends, because pages can be long. */
    limit?: number;
  }
  /** Returns what a person reads in a box, without the words of buttons. */
  const readBox = (box: Element, { leavesOut, limit = Infinity }: Reading = {}): string => {
    let length = 0;
    const readNode = (node: Node): string => {
      if (length > limit) return '';
      if (node.nodeType === Node.TEXT_NODE) {
        const text = normalizeSpaces(node.nodeValue);
        length += text.length;
        return text;
      }
      if (node.nodeType !== Node.ELEMENT_NODE) return '';
      const one = node as Element;
      if (one === pressed || leavesOut?.(one) || isCommand(one)) return '';
      if (one.matches('label, script, style, [contenteditable]')) return '';
      if (one.matches('img')) return (one as HTMLImageElement).alt;
      // An element without a box of its own, such as a slot, shows its content.
      const isHidden = !one.checkVisibility() && getComputedStyle(one).display !== 'contents';
      // The page may have drawn the opener of a menu again.
      if (isHidden && one.isConnected) return '';
      const parts =
        one.localName === 'slot'
          ? (one as HTMLSlotElement).assignedNodes({ flatten: true })
          : [...(one.shadowRoot ?? one).childNodes];
      return parts.map(readNode).join(' ');
    };
    return normalizeSpaces(readNode(box));
  };
  const listBoxes = (one: Element): Element[] => {
    const parent = getParent(one);
    return parent ? [parent, ...listBoxes(parent)] : [];
  };
  const findEntry = (boxes: Element[]) =>
    boxes.find(
      (box) =>
        box.matches(
          'li, tr, article, dialog, [role=row], [role=listitem], [role=article], [role=option], [role=treeitem], [role=dialog], [role=alertdialog]',
        ) && readBox(box) !== '',
    );
  /** Other things than the one that a button is about, such as the letters below "Delete". */
  const isOther = (one: Element, control: Element) =>
    !isInside(control, one) &&
    one.matches(
      `:is(li, tr, article):has(${controls}), [role=row], [role=listitem], [role=option], [role=treeitem], nav, aside`,
    );
  interface Place {
    box: Element;
    text: string;
    isEntry: boolean;
  }
  const findPlace = (control: Element): Place => {
    const boxes = listBoxes(control);
    // Each "⋮" can have a label of its own, such as "More for Tea".
    const getName = (one: Element) => getText(one) || one.ariaLabel;
    const alike = control.matches(controls) && isButton(control) ? control.localName : ':not(*)';
    const twins = listAll(document, alike).filter(
      (one) => one !== control && getName(one) === getName(control),
    );
    // Many lists are made of plain boxes: an entry ends where the next one has the same button.
    const end = boxes.findIndex((box) => twins.some((one) => isInside(one, box)));
    const entry = findEntry(end < 0 ? boxes : boxes.slice(0, end)) ?? boxes[end - 1];
    const words = entry ? readBox(entry) : '';
    if (entry && words) return { box: entry, text: words, isEntry: true };
    const readPart = (box: Element, limit: number, inner?: Element) => {
      const leavesOut = (part: Element) => part === inner || isOther(part, control);
      return readBox(box, { leavesOut, limit });
    };
    const larger = boxes.findIndex((one) => readPart(one, maxPlace).length > maxPlace);
    const [near, far] = larger < 0 ? [boxes, []] : [boxes.slice(0, larger), boxes.slice(larger)];
    const box = near.at(-1) ?? control;
    // Where the page goes on, its beginning tells what it is about, such as the header of a chat.
    const starts = far.map((one, index) => {
      const text = readPart(one, maxPlace / 2, far[index - 1] ?? box);
      return text.length > maxPlace / 2 ? text.slice(0, maxPlace / 2).replace(/ \S*$/, '') : text;
    });
    const parts = [...starts.filter(Boolean).slice(0, 3).reverse(), readPart(box, maxPlace)];
    return { box, text: parts.filter(Boolean).join(' … '), isEntry: false };
  };
  const layer = findLayer?.([pressed, ...listBoxes(pressed)]) ?? null;
  const getPlace = (): Place => {
    const own = findPlace(pressed);
    if (!layer) return own;
    const opener = findPressed(layer.opener);
    const around = findPlace(opener);
    if (own.isEntry && !around.isEntry) return own;
    const parts = [opener.ariaLabel, around.text, own.isEntry && own.text];
    return { ...(own.isEntry ? own : around), text: parts.filter(Boolean).join(' … ') };
  };
  const place = getPlace();
  /** Returns the addresses of the nearest pictures, without those of buttons. */
  const listPictures = (): string[] => {
    const isPicture = (one: HTMLImageElement) => one.width >= 64 && isInside(one, place.box);
    const pictures = [...document.images].filter(isPicture);
    const box = listBoxes(pressed).find((one) =>
      pictures.some((picture) => isInside(picture, one)),
    );
    return pictures
      .filter((one) => box && isInside(one, box))
      .map(({ src }) => src.replace(/[?#].*/, ''));
  };
  const readState = (one: HTMLInputElement): string => {
    const isTick = /^(checkbox|radio)$/.test(one.type);
    const state = one.ariaChecked ?? one.ariaPressed ?? (isTick && String(one.checked));
    return state ? (state === 'true' ? 'on' : 'off') : '';
  };
  const getQuestion = (): string => {
    const box = layer?.box;
    if (!box?.matches('dialog, [role=dialog], [role=alertdialog]')) return '';
    return fieldsOfPage.some((one) => isInside(one, box)) ? '' : readBox(box);
  };
  const namesOfPage = fieldsOfPage.map(getOwnName);
  const getFieldName = (one: HTMLInputElement): string => {
    if (isRadio(one)) {
      const group = one.closest('fieldset, [role=radiogroup]');
      const legend = group?.querySelector(':scope > legend') ?? null;
      return getText(legend) || group?.ariaLabel || one.name;
    }
    const name = getOwnName(one);
    // Each entry of a list can have a field of this name, such as "Quantity".
    const isAlone = namesOfPage.indexOf(name) === namesOfPage.lastIndexOf(name);
    const entry = isAlone ? undefined : findEntry(listBoxes(one));
    const words = entry ? readBox(entry).slice(0, 80) : '';
    return words ? `${words} – ${name}` : name;
  };
  const submitButtons = submitsForm
    ? controlsOfForm.filter((one) => (one as HTMLInputElement).type === 'submit')
    : [pressed].filter((one) => !isTyped && isButton(one));
  const searchWord =
    /^(?:search|find|track|suchen?|finden|verfolgen|buscar|rechercher|найти|искать|поиск|отследить)(?!\p{L})/iu;
  /** What the buttons that say "Search" say after that word. */
  const searchObjects = submitButtons
    .flatMap(findLabels)
    .flatMap((text) => (searchWord.test(text) ? [text.replace(searchWord, '')] : []));
  // Such a form has one field for text, whatever its name, and a button that only says "Search".
  const isSearchForm = texts.length === 1 && searchObjects.includes('');
  /** "Search or add a label" may add one. */
  const mayAdd = (name: string) =>
    /(?: (?:and|or|to|und|oder|и|или|чтобы)|^(?:add|invite|добавить|пригласить)) /i.test(name);
  const saysSearch = (one: Element) => {
    const named = [one.ariaLabel, (one as HTMLInputElement).placeholder, getLabelText(one)];
    const names = named.filter(Boolean) as string[];
    if (one.matches('[type=password]')) return false;
    return (
      one.matches('[type=search], [role=searchbox]') ||
      one.closest('[role=search], search') !== null ||
      (names.length === 0 && /^(q|query|search)$/i.test(one.getAttribute('name') ?? '')) ||
      names.some(
        (name) => /^(?:search|filter|such|поиск|найти|искать)/i.test(name) && !mayAdd(name),
      )
    );
  };
  const isSearchField = (one: Element) =>
    saysSearch(one) || (isSearchForm && one === texts[0] && !one.matches('[type=password]'));
  /** Such a field looks up what is typed, for example the name of an airport. */
  const isLookup = (one: Element) =>
    isSearchField(one) ||
    (one.matches('input[role=combobox], input[list]') &&
      !mayAdd(getOwnName(one as HTMLInputElement)));
  // What such a form sends is part of an address, which the bot could open itself. One that only a
  // script sends names neither its method nor another page.
  const getPage = (url: string) => url.replace(/[?#].*/, '');
  const action = form ? getProperty(form, 'action') : '';
  const leadsToAddress =
    form !== null &&
    getProperty(form, 'method') === 'get' &&
    /^https?:/.test(action) &&
    (form.hasAttribute('method') || getPage(action) !== getPage(location.href)) &&
    !form.hasAttribute('onsubmit') &&
    !controlsOfForm.some((one) => one.matches('[formmethod=post i]')) &&
    !inputs.some((one) => /^(?:password|email|tel|file|textarea)$/.test(one.type));
  // Such as "Search flights", with places and dates.
  const findsOffers =
    searchObjects.length > 0 &&
    texts.every(
      (one) => isLookup(one) || /^(?:date|datetime-local|month|week|time|number)$/.test(one.type),
    );
  const isQuestion = leadsToAddress || findsOffers;
  const isSearch =
    submitsForm && texts.length > 0
      ? texts.every(isSearchField)
      : isTyped
        ? isSearchField(pressed)
        : searchObjects.includes('');
  const getValue = (one: HTMLInputElement): string => {
    const isNative = /^(checkbox|radio)$/.test(one.type);
    const isOff = isNative ? !one.checked : getState(one) === 'false';
    if (getState(one) === 'true') return 'on';
    if (isOff || one.value === '') return '';
    if (isRadio(one)) return getOwnName(one);
    if (one.type === 'password' && new RegExp(password).test(one.value)) return '••••';
    const options = (one as unknown as HTMLSelectElement).selectedOptions;
    if (options) return [...options].map(getText).join(', ');
    if (one.files) return [...one.files].map(({ name }) => name).join(', ');
    return one.matches('input, textarea') ? one.value : getRawText(one).trim();
  };
  // The buttons of a group are one field.
  const getId = (one: HTMLInputElement): string =>
    isRadio(one)
      ? `${[...document.forms].indexOf(one.form as HTMLFormElement)} ${one.name}`
      : String(fieldsOfPage.indexOf(one));
  const isChosen = (one: HTMLInputElement): boolean => {
    if (/^(checkbox|radio)$/.test(one.type)) return one.checked !== one.defaultChecked;
    const { options, selectedIndex } = one as unknown as HTMLSelectElement;
    const first = options && [...options].findIndex(({ defaultSelected }) => defaultSelected);
    return options ? selectedIndex !== Math.max(0, first) : !one.matches('[role=tab]');
  };
  const listSent = (): HTMLInputElement[] => {
    if (submitsForm) return inputs;
    if (isTyped && isSearchField(pressed)) return [];
    const dialog = pressed.closest('dialog, [role=dialog]') ?? document.documentElement;
    return fieldsOfPage.filter(
      (one) =>
        isInside(one, dialog) &&
        one.checkVisibility() &&
        !isSearchField(one) &&
        (isInside(one, place.box) || isChosen(one)),
    );
  };
  const filled = listSent().filter((one) => one !== pressed && getValue(one));
  const fields = filled.map((one): FormField => [getFieldName(one), getValue(one)]);
  const defaults = filled
    .filter((one) => (submitsForm ? one.checked && one.defaultChecked : !isChosen(one)))
    .map(getId);
  // Enter presses the first submit button of the form.
  const button = isTyped
    ? controlsOfForm.find((one) => (one as HTMLInputElement).type === 'submit')
    : pressed;
  const labels = button && isButton(button) ? findLabels(button) : [];
  const label = isTyped ? normalizeSpaces(pressed.getAttribute('aria-label')) : labels[0];
  // With a method, a link sends a form. Others only react to their script.
  const needsScript =
    '[href^="#"], [role=button], [role=switch], [role=tab], [onclick], [data-method], [data-turbo-method]';
  const { href = '' } = pressed as HTMLAnchorElement;
  const isLink =
    pressed.matches(`a[href]:not(${needsScript})`) &&
    /^https?:/.test(href) &&
    href.replace(/#.*/, '') !== location.href.replace(/#.*/, '');
  const getKind = (one: Element) => {
    if (one.matches('select')) return 'list';
    const ticks = '[type=checkbox], [type=radio], [role=checkbox], [role=radio], [role=switch]';
    if (one.matches(ticks)) return 'tick';
    return type === 'password' ? 'password' : 'text';
  };
  const above = [...document.querySelectorAll('h1, h2, h3')].filter(
    (one) => one.compareDocumentPosition(pressed) & Node.DOCUMENT_POSITION_FOLLOWING,
  );
  const getFormTarget = (): string => {
    if (button?.hasAttribute('formaction')) return (button as HTMLButtonElement).formAction;
    return form ? getProperty(form, 'action') : '';
  };
  const target = submitsForm ? getFormTarget() : isLink ? (pressed as HTMLAnchorElement).href : '';
  // A frame without an address of its own, such as `about:srcdoc`, belongs to the page around it.
  const origins = [location.origin, window.origin, ...location.ancestorOrigins];
  const frame = origins.find((origin) => origin !== 'null') ?? location.href;
  return {
    label: label || getText(pressed) || getFieldName(pressed as HTMLInputElement),
    labels,
    language: (pressed.closest<HTMLElement>('[lang]')?.lang ?? '').slice(0, 2).toLowerCase(),
    headings: [above[0], above.at(-1)].map((one) =>
      // The number of unread letters may change.
      getText(one ?? null).replace(/\(\d{1,6}\)/g, ''),
    ),
    place: { text: place.text, pictures: listPictures() },
    state: isTyped ? '' : readState(pressed as HTMLInputElement),
    question: getQuestion(),
    link: isLink ? href : '',
    form:
      isTyped || submitsForm || (isButton(pressed) && !isLink)
        ? {
            ...{ isSearch, isQuestion, fields, defaults, ids: filled.map(getId) },
            hasText: filled.some(isText),
          }
        : null,
    receivers: /^https?:/.test(target) ? [target, frame] : [frame],
    typedField: isTyped
      ? {
          id: getId(pressed as HTMLInputElement),
          name: getFieldName(pressed as HTMLInputElement),
          value: getValue(pressed as HTMLInputElement),
          kind: getKind(pressed),
          option: isRadio(pressed) ? getOwnName(pressed as HTMLInputElement) : '',
          // Other fields may find an order or a person, which depends on what is typed.
          isSearch: saysSearch(pressed),
          isQuestion: isQuestion || isLookup(pressed),
          isForCode: pressed.matches('[maxlength="1"], [autocomplete=one-time-code]'),
        }
      : null,
  };
}

/** Whether a button or link says that it buys, sends, deletes or does something as serious. */
export function isSerious({ labels, link, form }: Press): boolean {
  const kind = form?.isSearch ? 'search' : link ? 'link' : 'button';
  return labels.some((label) => isSensitiveLabel(label, kind));
}

/**
 * Returns whether a press may be an order. A button whose label does not say what it sends may order
 * too, unless it signs in.
 */
export function mayOrder({ labels, form, typedField }: Press): boolean {
  if (labels.some(isOrderLabel)) return true;
  const hasPassword =
    form?.fields.some(([, value]) => value === '••••') || typedField?.kind === 'password';
  const isUnclear = !labels.some((label) => isSensitiveLabel(label, 'button'));
  return isUnclear && !hasPassword && (typedField === null || labels.length > 0);
}

const read = (target: Locator | ElementHandle, options: PressOptions): Promise<Press | null> =>
  evaluateIsolated(target, describePress, { ...options, ...limits }, { timeout: PAGE_TIMEOUT_MS });

export async function readPress(target: Locator | ElementHandle, isTyped = false): Promise<Press> {
  const press = await read(target, { isTyped });
  if (!press) throw new Error('This is a frame. Press something in it instead.');
  return press;
}

/** Returns what a click on a link to this address would do, or null if the page has none. */
export const readLinkPress = (page: Page, address: string): Promise<Press | null> =>
  read(page.locator('html'), { linkTo: address });

/** What the page has answered by then does not matter: the press has reached it. */
const PRESS_TIMEOUT_MS = scaleTimeout(500);

/**
 * Clicks an element that is ready for it. Throws only if the click has not reached the page, which
 * may need longer to answer.
 */
export async function clickOnce(target: ElementHandle<Element>): Promise<void> {
  await target.click({ timeout: PRESS_TIMEOUT_MS }).catch((error: Error) => {
    const [start = '', ...attempts] = error.message.split('performing click action');
    const last = attempts.at(-1) ?? start;
    if (attempts.length === 0 || /intercepts pointer events/.test(last)) throw error;
  });
}

/**
 * Follows a link by its address, in the name of its page. No script of the page learns of a click
 * that it could use for something else.
 */
export const followLink = (link: ElementHandle<Element>, address: string): Promise<void> =>
  evaluateIsolated(
    link,
    (element, href) => {
      const copy = document.createElement('a');
      const original = element.closest('a');
      for (const name of ['target', 'rel', 'referrerpolicy', 'download'])
        if (original?.hasAttribute(name))
          copy.setAttribute(name, original.getAttribute(name) ?? '');
      copy.href = href;
      copy.click();
    },
    address,
    { timeout: PAGE_TIMEOUT_MS },
  ).catch((error: Error) => {
    // Else the next page has come before the answer of this one.
    if (error.name === 'TimeoutError') throw error;
  });

/** Presses Enter in a field. It does not wait for the page either. */
export async function pressEnter(field: ElementHandle<Element>): Promise<void> {
  await field.focus();
  await field.press('Enter', { timeout: PRESS_TIMEOUT_MS, noWaitAfter: true }).catch(() => {});
}

/**
 * Returns who gets the file that a page asks for. The field comes from a file chooser, so Playwright
 * evaluates it where the scripts of the page cannot change the result.
 */
export async function readFileReceivers(field: ElementHandle<Element>): Promise<string[]> {
  const press = await field.evaluate(describePress, { isTyped: true, ...limits });
  return press?.receivers ?? [];
}
