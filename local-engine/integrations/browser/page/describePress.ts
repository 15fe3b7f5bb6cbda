import { controls, findClicked, findLabels, findPressed, isButton, isCommand } from './controls';
import { getProperty, getText, isInside, listAll, listBoxes, normalizeSpaces } from './dom';
import {
  FieldReader,
  type FormField,
  getKind,
  getValue,
  isText,
  listFields,
  listOptions,
  readState,
} from './fields';
import { isInBar, readAccount, readHeadings } from './headings';
import { isItem } from './items';
import { dialogs, findLayer, getOpener, hasMovedOn, isNewLayer, listPresses } from './layers';
import { readAddress, readLink } from './links';
import { listPictures, readSummary, Surroundings } from './places';
import { SearchForm, saysSearch } from './searchForms';
import { listHidden, type Parts, readForm } from './sentForm';
import { Twins } from './twins';
import { isInView } from './views';

/** What a click or Enter would do in a page, as far as the page shows it. */
export interface Press {
  label: string;
  /**
   * All labels of the control, with alternative texts of pictures and labels for screen readers.
   */
  labels: string[];
  /** Whether it opens or selects an entry such as a letter, or opens a menu or a part of the page. */
  isItem: boolean;
  /** Whether it belongs to the whole site, and not to what the page is about. */
  isInBar: boolean;
  /** Whether it stands among filters or in a calendar, which only set what a page shows. */
  isInView: boolean;
  /** What the page and the part with the control are about. */
  headings: string[];
  /** The same for what has opened a menu or a dialog, which can stand anywhere in the page. */
  openerHeadings: string[];
  /** The mail address with which the user is signed in, if the page says it, else empty. */
  account: string;
  /**
   * What a person reads in the entry or the dialog to which the control belongs, else in the page. A
   * menu belongs to what has opened it.
   */
  place: {
    text: string;
    shown: string;
    shownTexts: string;
    isEntry: boolean;
    name: string;
    isDialog: boolean;
    pictures: string[];
    /** What an order is about if that stands beside the rest of the page, else empty. */
    summary: string;
    /** What is chosen in the lists in which something was pressed before. */
    chosen: string[];
  };
  /** What the page says above the control, unless this is a button of an entry or a dialog. */
  above: string;
  isInFrame: boolean;
  /** Whether it is a slider or a list, where a click chooses something that nobody has named. */
  takesValue: boolean;
  /** Whether a switch or tick is on or off, else empty. */
  state: string;
  /** What a dialog says that has opened since the last press, if it only has buttons, else empty. */
  question: string;
  /** Whether the dialog was not open yet when something was pressed last, also in another one. */
  isNewQuestion: boolean;
  /** The address of a link that needs no script, else empty. */
  link: string;
  /** Where a link leads, with or without a script, as its page would write it. */
  leadsTo: string;
  /**
   * What the form sends that is submitted. A script can send whatever stands in the page, so without
   * a form these are the texts in it and what has been chosen there. Null for links, lists and ticks.
   */
  form: {
    isSearch: boolean;
    /** Whether it only asks the site something, such as when trains leave. */
    isQuestion: boolean;
    fields: FormField[];
    /** What stood in other fields until somebody has emptied or unticked them. */
    emptied: { id: string; field: FormField }[];
    hasText: boolean;
    /** Whether the browser itself sends it, and not a script. */
    isSubmitted: boolean;
    /** Tells the fields apart, which may have the same name. */
    ids: string[];
    /** The ids of what the page itself has ticked, such as "Stay signed in". */
    defaults: string[];
  } | null;
  /** The address to which it leads and the hidden fields of its form, as the page has written them. */
  hidden: FormField[];
  /** The field that is filled in, or in which Enter is pressed. */
  typedField: {
    id: string;
    name: string;
    value: string;
    /** The text that is lost if another one is written there, or what was chosen in a list for several. */
    replaced: string;
    kind: 'text' | 'password' | 'list' | 'tick';
    /** What can be chosen there. The name of an option begins with its group. */
    options: { words: string; name: string }[];
    /** How long its text may be, else below zero. */
    maxLength: number;
    /** What a radio button chooses. Its name is the one of its group. */
    option: string;
    isSearch: boolean;
    isQuestion: boolean;
    /** Whether the browser itself sends what is typed there, and not a script. */
    isInForm: boolean;
    /** Whether it gets a code that somebody was sent, or one digit of it. */
    isForCode: boolean;
  } | null;
  /**
   * The addresses of the sites that get the data: first the one that the form or link leads to,
   * then the one whose scripts run in the frame of the control.
   */
  receivers: string[];
}

interface PressOptions {
  /** Whether Enter is pressed in the field, and not the element clicked. */
  isTyped?: boolean;
  /** Whether it is what a click has reached, and not what shall be clicked. */
  isReached?: boolean;
  /** What was pressed last, and not the element. */
  isOpener?: boolean;
}

/** A frame without an address of its own, such as `about:srcdoc`, belongs to the page around it. */
function getFrameAddress(): string {
  const origins = [location.origin, window.origin, ...location.ancestorOrigins];
  return origins.find((origin) => origin !== 'null') ?? location.href;
}

/** Returns the element that is used, or null if a click would reach another page in a frame. */
function findUsed(element: Element, { isTyped, isReached }: PressOptions): HTMLInputElement | null {
  const clicked = isTyped || isReached ? element : findClicked(element);
  if (clicked.matches('iframe, frame, object, embed')) return null;
  const labelled = element.localName === 'label' && (element as HTMLLabelElement).control;
  return (isTyped ? labelled || element : findPressed(clicked)) as HTMLInputElement;
}

/** Returns what a dialog says, unless something can be filled in or chosen there. */
function readQuestion(box: Element, { fieldsOfPage }: Parts, words: Surroundings): string {
  const hasField = fieldsOfPage.some((one) => isInside(one, box));
  return box.matches(dialogs) && !hasField ? words.read(box) : '';
}

function getFormTarget(form: HTMLFormElement | null, button: Element | undefined): string {
  if (button?.hasAttribute('formaction')) return (button as HTMLButtonElement).formAction;
  return form ? getProperty(form, 'action') : '';
}

const readTypedField = ({ pressed, search, reader }: Parts): Press['typedField'] => ({
  id: reader.getId(pressed),
  name: reader.getName(pressed),
  value: getValue(pressed),
  replaced:
    isText(pressed) && getKind(pressed) !== 'password' && !saysSearch(pressed)
      ? getValue(pressed)
      : '',
  kind: getKind(pressed),
  options: listOptions(pressed),
  maxLength: pressed.maxLength ?? -1,
  option: reader.getOption(pressed),
  isSearch: saysSearch(pressed),
  isInForm: Boolean(pressed.form),
  isQuestion: search.isQuestion || search.isLookup(pressed),
  isForCode: pressed.matches('[maxlength="1"], [autocomplete=one-time-code]'),
});

/** Returns null if the press would reach another page in a frame. */
export function describePress(start: Element, options: PressOptions): Press | null {
  const { isTyped = false, isOpener = false } = options;
  const element = isOpener ? getOpener() : start;
  const pressed = element ? findUsed(element, options) : null;
  if (!pressed) return null;
  const { form = null, type } = pressed;
  const submitsForm = form !== null && (isTyped || /^(submit|image)$/.test(type));
  // `form.elements` leaves pictures out, which submit a form as well.
  const submitButtons = form
    ? listAll('button, input').filter(
        (one) =>
          (one as HTMLInputElement).form === form &&
          /^(submit|image)$/.test((one as HTMLInputElement).type),
      )
    : [];
  // Enter presses the first submit button of the form.
  const button = isTyped ? submitButtons[0] : pressed;

  const twins = new Twins();
  const surroundings = new Surroundings(pressed, twins);
  // Beside an answer stand the others, such as "Keep Photo".
  const isOther = (one: Element) =>
    isCommand(one) || (one.parentElement === pressed.parentElement && one.matches(controls));
  const withoutButtons = new Surroundings(pressed, twins, isOther);
  const layer = findLayer([pressed, ...listBoxes(pressed)]);
  const place = surroundings.findPlace(layer);
  const fieldsOfPage = listFields();
  const inputs = fieldsOfPage.filter(
    (one) => form !== null && (one.form === form || isInside(one, form)),
  );
  const clicked = [pressed].filter((one) => !isTyped && isButton(one));
  const search = new SearchForm({
    texts: inputs.filter(isText),
    submitButtons: submitsForm ? submitButtons : clicked,
  });
  const reader = new FieldReader(fieldsOfPage, withoutButtons);
  const parts = { pressed, isTyped, submitsForm, inputs, fieldsOfPage, place, search, reader };

  const link = readLink(pressed);
  const target = submitsForm ? getFormTarget(form, button) : link;
  const frame = getFrameAddress();
  const sentForm = isTyped || submitsForm || (isButton(pressed) && !link) ? readForm(parts) : null;
  const chosen =
    layer || place.isEntry || options.isReached
      ? []
      : surroundings.listChosen(listPresses(), hasMovedOn());
  const isSent = (name: string) => sentForm?.fields.some(([field]) => field === name);
  const labels = button && isButton(button) ? findLabels(button) : [];
  const label = isTyped ? normalizeSpaces(pressed.getAttribute('aria-label')) : labels[0];
  return {
    label: label || getText(pressed) || reader.getName(pressed),
    labels,
    isItem: isItem(pressed),
    isInBar: isInBar(pressed),
    isInView: isButton(pressed) && isInView(pressed),
    headings: readHeadings(pressed),
    openerHeadings: layer ? readHeadings(layer.opener) : [],
    account: readAccount(),
    place: {
      text: place.text,
      shown: place.shown,
      shownTexts: place.shownTexts,
      isEntry: place.isEntry,
      name: place.name,
      isDialog: place.box.matches(dialogs),
      pictures: listPictures(pressed, place),
      summary: readSummary(pressed),
      chosen: chosen.filter((name) => !isSent(name)),
    },
    above: isTyped || !place.isEntry ? surroundings.readAbove() : '',
    isInFrame: window !== top,
    takesValue: pressed.matches('select, [type=range], [role=slider]'),
    state: isTyped ? '' : readState(pressed),
    question: layer ? readQuestion(layer.box, parts, withoutButtons) : '',
    isNewQuestion: layer !== null && isNewLayer(layer),
    link,
    leadsTo: readAddress(pressed),
    form: sentForm,
    hidden: listHidden(pressed, form, button),
    receivers: /^https?:/.test(target) ? [target, frame] : [frame],
    typedField: isTyped ? readTypedField(parts) : null,
  };
}
