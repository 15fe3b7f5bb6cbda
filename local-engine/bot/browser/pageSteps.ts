/*
 * Describes steps on a page before they are done: a look, a key and the upload of a file. The
 * results are `PageStep` objects with the deed, the receivers and the text of the question. Those
 * for a key and a file also carry `readDetails`, which reads nothing until it is called. A key
 * goes through `findFocus` first, while an upload needs a file field that the tab already holds.
 */
import type { Frame, Locator } from 'playwright-core';
import type { Fields } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import { evaluateIsolated } from '../../integrations/browser/evaluateIsolated';
import { readFileField, readPress } from '../../integrations/browser/press';
import { isSensitiveLabel } from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import { hasNamesake, requireNamedFile } from '../tools/namedFile';
import type { Turn } from '../turn/turn';
import type { PageStep } from './browserApprovals';
import { describePlace, listReceivers } from './pressDetails';

/** How long a frame may need to say whether it has the focus. */
const FOCUS_TIMEOUT_MS = scaleTimeout(1000);

const LAST_OF_NAME = 'Several files here have this name. It is the last one, with {size} KB.';

/** A step that only looks at the page. */
export const look = async (tab: Tab): Promise<PageStep> => ({
  deed: 'read',
  receivers: [tab.url],
  text: '',
});

const isFocused = ({ ownerDocument }: Element): boolean => ownerDocument.hasFocus();

/** Returns the frame that gets the keys, and the element in it that has the focus, if any. */
async function findFocus({ page }: Tab): Promise<{ frame: Frame; element?: Locator }> {
  // A document also has the focus when a frame inside it has, so the inner frames must be asked
  // before those around them. In the other order the main frame would answer for a field in one of
  // its frames.
  for (const frame of page.frames().toReversed()) {
    const root = frame.locator(':root');
    const options = { timeout: FOCUS_TIMEOUT_MS };
    const hasFocus = evaluateIsolated(root, isFocused, null, options);
    // A frame that is gone or does not answer in time counts as one without the focus, and the
    // search goes on.
    if (!(await hasFocus.catch(() => false))) continue;
    const element = frame.locator(':focus').last();
    // `count` does not wait. If nothing in the frame has the focus, the frame is returned alone,
    // and `readKey` names its address as a receiver.
    return (await element.count()) > 0 ? { frame, element } : { frame };
  }
  return { frame: page.mainFrame() };
}

const readArrowChoice = (element: Locator, key: string): Promise<string> =>
  evaluateIsolated(element, (field, pressed, page) => page.findArrowChoice(field, pressed), key, {
    timeout: FOCUS_TIMEOUT_MS,
  });

/** Only the element that has the focus knows what a key does, else the scripts of its frame. */
export async function readKey(tab: Tab, { key }: Fields): Promise<PageStep> {
  const { frame, element } = await findFocus(tab);
  const press = element && (await readPress(element, true));
  // `||` also passes over an empty name, so a field without one is called by its label.
  const name = press?.typedField?.name || press?.label;
  const choice = element ? await readArrowChoice(element, String(key)) : '';
  return {
    deed: isSensitiveLabel(choice, 'link') ? 'serious' : 'press',
    receivers: listReceivers(tab, [press ?? { receivers: [frame.url()] }]),
    length: 1,
    text: 'Press “{label}” on {site}?',
    values: { label: String(key) },
    about: [name ?? '', choice],
    isPress: true,
    name: String(key),
    ...(element && { elements: [element] }),
    readDetails: async () => ({
      lines: [name, choice].flatMap((one) => one || []),
    }),
  };
}

export async function readUpload(turn: Turn, tab: Tab, { file }: Fields): Promise<PageStep> {
  if (!tab.files.field) throw new Error('The page does not ask for a file.');
  const given = requireNamedFile(turn, String(file ?? ''));
  const press = await readFileField(tab.files.field);
  return {
    deed: 'file',
    receivers: listReceivers(tab, [press]),
    text: 'Give the file “{file}” to {site}?',
    values: { file: String(file) },
    name: String(file),
    file: given,
    elements: [tab.files.field],
    // Another file can get the same name.
    readDetails: async () => {
      const { lines, ...place } = describePlace(press);
      // Rounds up, so 1 byte is shown as 1 KB and 1,025 bytes as 2 KB.
      const size = Math.ceil(given.bytes / 1024);
      const which = { text: LAST_OF_NAME, values: { size } };
      const isOneOfMany = hasNamesake(turn, given.name);
      // `compared` stands after the spread and replaces the account from `describePlace`. With the
      // id, two files of the same name still differ.
      return { ...place, lines: [...(isOneOfMany ? [which] : []), ...lines], compared: given.id };
    },
  };
}
