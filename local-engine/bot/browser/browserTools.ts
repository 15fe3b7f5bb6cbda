import { createReadStream } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { JSONSchema7 } from 'ai';
import type { Request } from 'playwright-core';
import { asFields } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated } from '../../integrations/browser/evaluateIsolated';
import type { OpenBrowser } from '../../integrations/browser/openBrowser';
import { parseAddress } from '../../integrations/browser/openPage';
import { clickOnce, followLink, pressEnter, readPress } from '../../integrations/browser/press';
import { scrollPage } from '../../integrations/browser/scrollPage';
import { fillElement } from '../../integrations/browser/secretFields';
import type { FoundElement, Tab } from '../../integrations/browser/tab';
import type { BuiltInTool } from '../tools/builtInTools';
import { requireNamedFile } from '../tools/namedFile';
import { formatBrowserAction } from './browserActionTexts';
import { HAS_CHANGED, type PageStep } from './browserApprovals';
import { getBrowser, runBrowserStep, showScreenshot } from './browserSteps';
import { readClick } from './clickSteps';
import { readAnswer } from './dialogSteps';
import { type FormInput, type FormTargets, findForm, readChoice, readForm } from './formSteps';
import { holdsText } from './holdsText';
import {
  type Fields,
  makeBrowserTool,
  OPEN_TOOL,
  openPageDefaults,
  type StepContext,
} from './makeBrowserTool';
import { noteAddress, openInBrowser, readFollowing, requestOpenApproval } from './openAddress';
import { look, readKey, readUpload } from './pageSteps';

const text: JSONSchema7 = { type: 'string' };
const flag: JSONSchema7 = { type: 'boolean' };
const ref: JSONSchema7 = { type: 'string', description: 'From the text of the page, such as e12' };

const scrollKeys = ['PageDown', 'PageUp', 'Home', 'End'];
const keys = [
  ...scrollKeys,
  ...['Escape', 'Tab', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'],
];

const readTyping = ({ ref, text, enter }: Fields): FormInput => ({
  fields: [{ ref: String(ref), value: String(text ?? '') }],
  press: enter === true ? 'Enter' : undefined,
});

const readFormInput = ({ fields, press }: Fields): FormInput => ({
  fields: (Array.isArray(fields) ? fields : []).map((field) => {
    const { ref, value } = asFields(field);
    return { ref: String(ref), value: String(value ?? '') };
  }),
  press: press ? String(press) : undefined,
});

const HAS_MORE =
  'The fields are filled in, but the page then showed or changed something else, so nothing was pressed. Look at it, and press the button if it is right.';

const NOT_TAKEN =
  'The field does not take this text. Dates are like 2027-01-31, and times like 09:05.';

/** How long one attempt to press something may take. */
const ATTEMPT_TIMEOUT = scaleTimeout(2000);

/** How often a page may draw an element again just before it is pressed. */
const MAX_REDRAWS = 10;

/** How long a page has to react to what was filled in. */
const REACTION_MS = 300;
/** How long its server may need to say what that costs, for example. */
const ANSWER_MS = 5000;

/** Does something in a page, and waits until the page has shown what follows from it. */
async function letReact(page: Tab['page'], work: () => Promise<void>): Promise<void> {
  const open = new Set<Request>();
  const add = (request: Request) => {
    if (/^(?:fetch|xhr)$/.test(request.resourceType())) open.add(request);
  };
  const remove = (request: Request) => open.delete(request);
  page.on('request', add).on('requestfinished', remove).on('requestfailed', remove);
  try {
    await work();
    await wait(REACTION_MS);
    const deadline = performance.now() + ANSWER_MS;
    const isAsking = open.size > 0;
    while (open.size > 0 && performance.now() < deadline) await wait(50);
    if (isAsking) await wait(REACTION_MS);
  } finally {
    page.off('request', add).off('requestfinished', remove).off('requestfailed', remove);
  }
}

/** Writes a text, chooses an option by its words, or sets a tick. */
async function fillField(
  tab: Tab,
  { target, value }: FormTargets['fields'][number],
  context: StepContext,
): Promise<void> {
  const { options, documentId } = context;
  const { kind, value: earlier } = (await readPress(target, true)).typedField ?? {};
  if (kind === 'list') {
    const list = await tab.holdElement(target, context);
    await list.selectOption({ label: value }, options);
  } else if (kind === 'tick') {
    if (isOn(value) === (earlier !== '')) return;
    // The box itself is often invisible, and the page draws another one.
    const press = (tick: Element) => (tick as HTMLElement).click();
    await evaluateIsolated(await tab.holdElement(target, context), press, null, options);
  } else {
    // From a keyboard, the text would go to whatever has the focus, such as an advertisement.
    const readLoadTime = () => performance.timeOrigin;
    const loadedAt = await evaluateIsolated(target, readLoadTime, null, options);
    const entry = { text: value, loadedAt, isSecret: false };
    const isSame = tab.documentId === documentId;
    if (isSame && (await fillElement(target, entry, options))) return;
    const field = await tab.holdElement(target, context);
    await field.fill(value, options);
    if (value && (await evaluateIsolated(field, isEmpty, null, options)))
      throw new Error(NOT_TAKEN);
  }
}

const isEmpty = (field: Element): boolean => (field as HTMLInputElement).value === '';

const isOn = (value: string): boolean => /^(?:on|true|yes)$/i.test(value);

/** Whether a page has left what was filled in as it was. */
async function holdsValue({ target, value }: FormTargets['fields'][number]): Promise<boolean> {
  const { typedField } = await readPress(target, true);
  if (typedField?.kind === 'tick') return isOn(value) === (typedField.value !== '');
  return typedField?.value === '••••' || holdsText(typedField?.value ?? '', value);
}

/**
 * What must stay the same until a press. Some buttons change their words under the mouse, and what
 * nobody has to agree to may change all the time.
 */
async function readFacts(
  { deed, receivers, fields = [], readDetails }: PageStep,
  needsYes: boolean,
): Promise<string> {
  const { lines, compared = lines, place = '' } = (needsYes && (await readDetails?.())) || {};
  // Clocks go on meanwhile.
  const words = fields.length > 0 || place.replace(/\P{L}+/gu, ' ');
  return JSON.stringify([deed, receivers, compared, words]);
}

interface PressTarget {
  found: FoundElement;
  ref: string;
  read: (element: FoundElement) => Promise<PageStep>;
}

/**
 * Presses an element unless the page makes something else of it as soon as the mouse is there, or
 * once it can be used. The page may draw it again or move it at any time.
 */
async function pressUnchanged(
  tab: Tab,
  { found, ref, read }: PressTarget,
  { step, needsYes, options, progress }: StepContext,
): Promise<void> {
  const before = await readFacts(step, needsYes);
  const deadline = performance.now() + options.timeout;
  const attempt = { ...options, timeout: ATTEMPT_TIMEOUT };
  const press = async (element: FoundElement): Promise<void> => {
    const { documentId } = tab;
    const { target } = element;
    try {
      await target.hover(attempt);
      while (!(await target.isEnabled(attempt)) && performance.now() < deadline) await wait(100);
      // While it moves, another entry can take its place.
      const moving = await target.elementHandle(attempt);
      await moving?.waitForElementState('stable', attempt).catch(() => {});
      const isSame = (await readFacts(await read(element), needsYes)) === before;
      if (!isSame) throw new Error(HAS_CHANGED);
      const click = async (redraws: number): Promise<void> => {
        const held = await tab.holdElement(target, { documentId, options: attempt });
        progress.isDone = true;
        await clickOnce(held).catch((error: Error) => {
          if (redraws === 0 || !/not attached/.test(error.message)) throw error;
          return click(redraws - 1);
        });
      };
      await click(MAX_REDRAWS);
    } catch (error) {
      progress.isDone = false;
      const { message } = error as Error;
      // While a page works it often covers itself, which must not waste a yes.
      const isCovered = !needsYes && /intercepts pointer events/.test(message);
      const isFinal = message === HAS_CHANGED || isCovered;
      const isOver = options.signal.aborted || performance.now() > deadline;
      if (isFinal || isOver) throw error;
      return press(await tab.findElement(ref).catch(() => element));
    }
  };
  await press(found);
}

/** Presses an element, or follows the address of a link, of which its page learns nothing. */
async function pressOrFollow(tab: Tab, ref: string, context: StepContext): Promise<void> {
  const found = await tab.findElement(ref);
  if (!/^(?:read|tell)$/.test(context.step.deed)) {
    const read = (element: FoundElement) => readClick(context.turn, tab, element);
    return pressUnchanged(tab, { found, ref, read }, context);
  }
  const link = await tab.holdElement(found.target, context);
  const { link: address } = await readPress(link);
  await noteAddress(context.turn, address, tab);
  // The next page can take the place of this one before it answers.
  return followLink(link, address).catch(() => {});
}

/** Fills in fields and then presses something, unless the page has made something else of it. */
async function submitForm(
  { active }: OpenBrowser,
  input: FormInput,
  context: StepContext,
): Promise<void> {
  const { step, needsYes, options, progress } = context;
  if (input.fields.length === 0 && input.press) return pressOrFollow(active, input.press, context);
  const form = await findForm(active, input);
  const before = await readFacts(step, needsYes);
  const fillIn = async () => {
    for (const field of form.fields) await fillField(active, field, context);
  };
  const leave = async () => {
    await fillIn();
    // Many pages only react once a field is left, for example with another total.
    await form.fields.at(-1)?.target.blur(options);
  };
  if (!form.pressed) return fillIn();
  await (step.deed === 'search' ? fillIn() : letReact(active.page, leave));
  const filled = await readForm(context.turn, active, form);
  const isSame =
    filled.values?.label === step.values?.label && (await readFacts(filled, needsYes)) === before;
  const areHeld = await Promise.all(form.fields.map(holdsValue));
  if (!isSame || areHeld.includes(false)) throw new Error(HAS_MORE);
  if (!form.isEnter) {
    const read = (pressed: FoundElement) => readForm(context.turn, active, { ...form, pressed });
    const target = { found: form.pressed, ref: String(input.press), read };
    return pressUnchanged(active, target, { ...context, step: filled });
  }
  const field = await active.holdElement(form.pressed.target, context);
  progress.isDone = true;
  return pressEnter(field);
}

export const browserTools: BuiltInTool[] = [
  {
    isReady: openPageDefaults.isReady,
    name: OPEN_TOOL,
    description:
      'Opens an address in your own browser and gives the text of the page. The user can watch and take over.',
    parameters: { address: text },
    required: ['address'],
    describeStep: ({ address }) => String(address ?? ''),
    askFirst: (turn, { address }, call) => requestOpenApproval(turn, String(address ?? ''), call),
    run: async (turn, { address }) => openInBrowser(turn, parseAddress(String(address ?? ''))),
  },
  {
    ...openPageDefaults,
    name: 'agent_browser_snapshot',
    description: 'Reads the page again, or another part of a long one.',
    parameters: { part: { type: 'integer' } },
    required: [],
    describeStep: ({ part }) => (part ? `${part}` : ''),
    run: (turn, { part }) =>
      runBrowserStep(turn, {
        part: Number(part) || 1,
        describe: ({ url }) => formatBrowserAction(turn, 'agent_browser_snapshot', url),
      }),
  },
  makeBrowserTool({
    name: 'agent_browser_click',
    description: 'Presses something in the page.',
    parameters: { ref, what: { type: 'string', description: 'What it is, for the user' } },
    required: ['ref', 'what'],
    describeStep: ({ what }) => String(what ?? ''),
    readStep: async (turn, tab, { ref }) =>
      readFollowing(turn, await readClick(turn, tab, await tab.findElement(ref))),
    perform: ({ active }, { ref }, context) => pressOrFollow(active, String(ref), context),
  }),
  makeBrowserTool({
    name: 'agent_browser_type',
    description:
      'Writes a text into a field in place of what is there, then presses Enter if told to.',
    parameters: { ref, text, enter: flag },
    required: ['ref', 'text'],
    // The text may be a password.
    describeStep: () => '',
    readStep: async (turn, tab, input) =>
      readForm(turn, tab, await findForm(tab, readTyping(input))),
    perform: (browser, input, context) => submitForm(browser, readTyping(input), context),
  }),
  makeBrowserTool({
    name: 'agent_browser_form',
    description:
      'Fills in several fields and presses a button, which the user can allow in one go. A value is a text, the words of an option, or "on" or "off" for a tick. Dates are like 2027-01-31, and times like 09:05.',
    parameters: {
      fields: {
        type: 'array',
        items: { type: 'object', properties: { ref, value: text }, required: ['ref', 'value'] },
      },
      press: { type: 'string', description: 'The button, such as e15' },
    },
    required: ['fields'],
    describeStep: () => '',
    readStep: async (turn, tab, input) =>
      readFollowing(turn, await readForm(turn, tab, await findForm(tab, readFormInput(input)))),
    perform: (browser, input, context) => submitForm(browser, readFormInput(input), context),
  }),
  makeBrowserTool({
    name: 'agent_browser_select',
    description: 'Chooses an option of a combobox by its words.',
    parameters: { ref, option: text },
    required: ['ref', 'option'],
    describeStep: ({ option }) => String(option ?? ''),
    readStep: (_, tab, input) => readChoice(tab, input),
    async perform({ active }, { ref, option }, context) {
      const { target } = await active.findElement(ref);
      const list = await active.holdElement(target, context);
      return list.selectOption({ label: String(option) }, context.options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_press',
    description: 'Presses a key in the page, such as PageDown where scrolling loads more.',
    parameters: { key: { type: 'string', enum: keys } },
    required: ['key'],
    describeStep: ({ key }) => String(key ?? ''),
    readStep: (_, tab, input) =>
      scrollKeys.includes(String(input.key)) ? look(tab) : readKey(tab, input),
    async perform({ active }, input, { documentId }) {
      const key = String(input.key);
      if (!keys.includes(key)) throw new Error(`Only these keys: ${keys.join(', ')}.`);
      if (scrollKeys.includes(key)) return scrollPage(active.page, key);
      await active.noticeDocument();
      // Another page could do something else with the key.
      if (active.documentId !== documentId) throw new Error(HAS_CHANGED);
      return active.page.keyboard.press(key);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_navigate',
    description: 'Goes back or forward, or reloads the page.',
    parameters: { to: { type: 'string', enum: ['back', 'forward', 'reload'] } },
    required: ['to'],
    describeStep: ({ to }) => String(to ?? ''),
    readStep: (_, tab) => look(tab),
    perform: ({ active }, { to }, { turn, options }) => {
      active.sentLoginPart = undefined;
      if (to === 'reload') return active.reload(options);
      getBrowser(turn).signInWays.begin('open');
      return to === 'forward' ? active.page.goForward(options) : active.page.goBack(options);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_tabs',
    description: 'Shows another tab, or closes one.',
    parameters: { tab: { type: 'string', description: 'Such as t2' }, close: flag },
    required: ['tab'],
    describeStep: ({ tab }) => String(tab ?? ''),
    readStep: (_, tab) => look(tab),
    async perform(browser, { tab: id, close }) {
      const tab = browser.find(String(id));
      if (!tab) throw new Error(`There is no tab ${id}.`);
      await (close === true ? browser.closePage(tab.page) : browser.show(tab));
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_upload',
    description:
      'Gives the page a file of this conversation, once you have pressed the button that asks for one.',
    parameters: { file: { type: 'string', description: 'The name of the file' } },
    required: ['file'],
    describeStep: ({ file }) => String(file ?? ''),
    readStep: readUpload,
    async perform({ active }, input, { turn }) {
      const { id, name } = requireNamedFile(turn, String(input.file ?? ''));
      const content = createReadStream(turn.w.files.pathOf(id));
      await getBrowser(turn).uploadFiles(active, [{ name, content }]);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_dialog',
    description: 'Answers a question that the page asks in a dialog window.',
    parameters: { accept: flag, text },
    required: ['accept'],
    describeStep: ({ accept, text }) => String(text ?? (accept === true ? 'OK' : 'Cancel')),
    handlesDialog: true,
    readStep: readAnswer,
    async perform(_, input, { dialog }) {
      await (input.accept === true ? dialog?.accept(input.text as string) : dialog?.dismiss());
    },
  }),
  {
    ...openPageDefaults,
    name: 'agent_browser_screenshot',
    description:
      'Shows the page to the user and gives you a picture of it, when it matters how it looks.',
    parameters: {},
    required: [],
    describeStep: () => '',
    run: showScreenshot,
  },
];
