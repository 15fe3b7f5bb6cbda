/*
 * Lists the browser actions that the model can call, pairing a parameter schema with the code
 * behind it. Entries built by makeBrowserTool work in two phases: readStep inspects the tab, and
 * perform acts later with the same raw input and a context. Opening, rereading and the screenshot
 * have a single run instead. Because perform gets the input again, both phases have to interpret
 * it alike, and perform looks up elements or compares the document anew where the page may have
 * changed in between.
 */
import { createReadStream } from 'node:fs';
import type { JSONSchema7 } from 'ai';
import { asFields, type Fields } from '../../base/http/input';
import { openPage, parseAddress } from '../../integrations/browser/openPage';
import { scrollPage } from '../../integrations/browser/scrollPage';
import type { StoredFile } from '../../workspaces/files/files';
import type { BuiltInTool } from '../tools/builtInTools';
import { formatBrowserAction } from './browserActionTexts';
import { HAS_CHANGED } from './browserApprovals';
import { getBrowser, OPEN_TIMEOUT, runBrowserStep, showScreenshot } from './browserSteps';
import { readClick } from './clickSteps';
import { closeTab } from './closeTab';
import { readAnswer } from './dialogSteps';
import { type FormInput, findForm, readChoice, readForm } from './formSteps';
import { makeBrowserTool, OPEN_TOOL, openPageDefaults } from './makeBrowserTool';
import { openInBrowser, readFollowing, requestOpenApproval } from './openAddress';
import { look, readKey, readUpload } from './pageSteps';
import { pressOrFollow } from './pressElement';
import { chooseOption, submitForm } from './submitForm';

const text: JSONSchema7 = { type: 'string' };
const flag: JSONSchema7 = { type: 'boolean' };
const ref: JSONSchema7 = { type: 'string', description: 'From the text of the page, such as e12' };

/**
 * These go through look and scrollPage, while the other keys go through readKey and a real key
 * press. A key added here is also offered to the model, as keys includes this list.
 */
const scrollKeys = ['PageDown', 'PageUp', 'Home', 'End'];
const keys = [
  ...scrollKeys,
  ...['Escape', 'Tab', 'ArrowDown', 'ArrowUp', 'ArrowLeft', 'ArrowRight'],
];

/**
 * Brings a single field into the shape of a form, so that typing shares findForm and submitForm
 * with agent_browser_form. { ref: 'e3', text: 'Hi', enter: true } becomes one field e3 with 'Hi'
 * and press 'Enter'. Without a text the value is '', and an enter other than true presses nothing.
 */
const readTyping = ({ ref, text, enter }: Fields): FormInput => ({
  fields: [{ ref: String(ref), value: String(text ?? '') }],
  press: enter === true ? 'Enter' : undefined,
});

/**
 * Fields that are no array count as none. A value of 50 becomes '50', a null value becomes '', and
 * an empty press becomes undefined, so no button is looked for by an empty name.
 */
const readFormInput = ({ fields, press }: Fields): FormInput => ({
  fields: (Array.isArray(fields) ? fields : []).map((field) => {
    const { ref, value } = asFields(field);
    return { ref: String(ref), value: String(value ?? '') };
  }),
  press: press ? String(press) : undefined,
});

export const browserTools: BuiltInTool[] = [
  {
    isReady: openPageDefaults.isReady,
    name: OPEN_TOOL,
    description:
      'Opens an address in your own browser and gives the text of the page. The user can watch and take over.',
    parameters: { address: text },
    required: ['address'],
    // String(undefined) would show the word "undefined", so a missing value becomes an empty text
    // first.
    describeStep: ({ address }) => String(address ?? ''),
    askFirst: (turn, { address }, call) => requestOpenApproval(turn, String(address ?? ''), call),
    // Only the presence of agreed counts here, not its content: it is passed on as true or false.
    run: async (turn, { address }, agreed) =>
      openInBrowser(turn, parseAddress(String(address ?? '')), agreed !== undefined),
  },
  {
    ...openPageDefaults,
    name: 'agent_browser_snapshot',
    description: 'Reads the page again, or another part of a long one.',
    parameters: { part: { type: 'integer' } },
    required: [],
    describeStep: ({ part }) => (part ? `${part}` : ''),
    // Parts count from 1. A missing part gives NaN and 0 gives 0, and both fall back to 1, while
    // '3' becomes 3.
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
    // The raw ref is handed on, not the element that readStep found, which may be gone by now.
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
    // Has to use the same reader as readStep, or the page would get something else than what was
    // read for the user.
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
      // Looked up again, because the page may have changed since readStep.
      const { target } = await active.findElement(ref);
      // Set between the lookup and the choice: a ref that is gone throws with isDone untouched,
      // while a failure inside chooseOption finds it true, as the page may have reacted already.
      context.progress.isDone = true;
      return chooseOption(active, target, String(option), context);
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
    async perform({ active }, input, { documentId, progress }) {
      const key = String(input.key);
      if (!keys.includes(key)) throw new Error(`Only these keys: ${keys.join(', ')}.`);
      // Scrolling leaves before the document check and before isDone, so it also works in a page
      // that has changed since.
      if (scrollKeys.includes(key)) return scrollPage(active.page, key);
      // Has to come before the comparison, which could otherwise go by an outdated documentId.
      await active.noticeDocument();
      // Another page could do something else with the key.
      if (active.documentId !== documentId) throw new Error(HAS_CHANGED);
      progress.isDone = true;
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
    async perform(browser, { to }, { turn, options }) {
      const { active } = browser;
      active.sentLogin = undefined;
      // Going elsewhere would lose a draft, so a tab that holds one stays as it is and the target
      // opens in a new tab.
      const isKept = await getBrowser(turn).holdsDraft(active);
      if (to === 'reload' && !isKept) return active.reload(options);
      getBrowser(turn).signInWays.begin('open');
      // Steps through the history: -1 is the entry before, 1 the one after. The 0 of a reload only
      // reaches findEntry, because a reload without a draft has returned above.
      const steps = to === 'reload' ? 0 : to === 'forward' ? 1 : -1;
      if (!isKept) return active.go(steps, options);
      // If there is no entry in that direction, no tab is opened and the step ends without an
      // error.
      const url = await active.findEntry(steps);
      const { signal } = options;
      if (url)
        await openPage(browser, await browser.openTab(), { url, signal, timeoutMs: OPEN_TIMEOUT });
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_tabs',
    description: 'Shows another tab, or closes one.',
    parameters: { tab: { type: 'string', description: 'Such as t2' }, close: flag },
    required: ['tab'],
    describeStep: ({ tab }) => String(tab ?? ''),
    readStep: (_, tab) => look(tab),
    async perform(browser, { tab: id, close }, { turn, options }) {
      const tab = browser.find(String(id));
      if (!tab) throw new Error(`There is no tab ${id}.`);
      // What its user agrees to would be done in another page.
      if (getBrowser(turn).threadTabs.isTaken(turn.threadId, tab))
        throw new Error('Another conversation needs this tab. Open the page in a new one.');
      // Only an exact true closes the tab; with any other value it is shown.
      await (close === true ? closeTab(turn, browser, tab, options) : browser.show(tab));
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
    async perform({ active }, _, { turn, step }) {
      // Takes the file that readUpload put into the step, not the name in the input, so the upload
      // is the very file the step was read for.
      const { id, name } = step.file as StoredFile;
      const content = createReadStream(turn.w.files.pathOf(id));
      await getBrowser(turn).uploadFiles(active, [{ name, content }]);
    },
  }),
  makeBrowserTool({
    name: 'agent_browser_dialog',
    description: 'Answers a question that the page asks in a dialog window.',
    parameters: { accept: flag, text },
    required: ['accept'],
    // { accept: true } gives 'OK', { accept: false } gives 'Cancel', and a text is shown in place
    // of either.
    describeStep: ({ accept, text }) => String(text ?? (accept === true ? 'OK' : 'Cancel')),
    handlesDialog: true,
    readStep: readAnswer,
    async perform(_, input, { dialog }) {
      // An empty text counts as missing, so accepting without one keeps the answer that the page
      // proposes.
      const text = String(input.text || dialog?.defaultValue());
      await (input.accept === true ? dialog?.accept(text) : dialog?.dismiss());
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
