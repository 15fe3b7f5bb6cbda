// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { connectedEngine } from '../engineState/testEngine';
import { makeWorkspace } from '../screens/testing/inWorkspace';
import { offerNotice } from '../stores/offerNotice';
import { closeReadNotices } from './closeReadNotices';

beforeEach(() => {
  // Only the performance clock is faked, because the age of a notice is measured with it. Promises
  // and ordinary timers keep running, so start() can be awaited.
  vi.useFakeTimers({ toFake: ['performance'] });
});
afterEach(() => {
  vi.useRealTimers();
  document.body.innerHTML = '';
});

function openElement(attributes: string): void {
  document.body.insertAdjacentHTML('beforeend', `<div ${attributes}><button></button></div>`);
  // Focusing the button fires focusin, which bubbles up to the listener on the document. Adding
  // the element alone would not be noticed.
  document.body.querySelector<HTMLElement>('div:last-child > button')?.focus();
}

async function start() {
  // The send call never settles, so a notice that closes after sending cannot have waited for the
  // answer.
  const { engine } = await connectedEngine(({ calls }) =>
    calls.sendMessage.mockReturnValue(new Promise(() => {})),
  );
  const workspace = makeWorkspace({ engine });
  const stop = closeReadNotices(workspace);
  return { engine, navigation: workspace.navigation, stop };
}
type Page = Awaited<ReturnType<typeof start>>;

const openDialog = () => openElement('role="dialog" aria-modal="true"');
const openMenu = () => openElement('role="menu"');
const sendMessage = ({ engine }: Page) => void engine.sendMessage('Hello', 's1');

// The age limit is inclusive: 5000 ms counts as read and 4900 does not. The last column says
// whether the notice is closed.
it.each<[string, string, number, (page: Page) => void, boolean]>([
  ['a dialog', 'Saved', 5000, openDialog, true],
  ['another chat', 'Saved', 5000, ({ engine }) => engine.selectThread('b', 'b-main'), true],
  ['another pane', 'Saved', 5000, ({ navigation }) => navigation.showPane('inbox'), true],
  ['a sent message', 'Saved', 5000, sendMessage, true],
  ['a dialog too early', 'Saved', 4900, openDialog, false],
  ['a menu', 'Saved', 5000, openMenu, false],
  ['a sent message below an error', 'Could not save', 5000, sendMessage, false],
  ['a dialog over an error', 'Could not save', 5000, openDialog, false],
])('%s: the notice "%s" after %i ms', async (_, notice, age, open, isClosed) => {
  const page = await start();
  page.engine.setNotice(notice);
  // Time has to pass after setNotice, since the store update that brings a new notice restarts its
  // age.
  vi.advanceTimersByTime(age);
  open(page);
  expect(page.engine.get().notice).toBe(isClosed ? null : notice);
  page.stop();
});

it('stays while the user works in the dialog that has sent it', async () => {
  const { engine, stop } = await start();
  // The dialog opens before the notice exists, so it is already remembered as opened when the
  // focus returns to it.
  openDialog();
  engine.setNotice('Saved');
  vi.advanceTimersByTime(9000);
  // An element that already has the focus fires no new focusin, so it has to lose it first.
  (document.activeElement as HTMLElement).blur();
  document.querySelector('button')?.focus();
  expect(engine.get().notice).toBe('Saved');
  stop();
});

it('closes an offer at once when a dialog opens, but not when another chat opens', async () => {
  const { engine, stop } = await start();
  offerNotice.set({ offer: { text: 'Archived', label: 'Restore', run: () => {} } });
  // Another chat changes the place but the pane remains the chat, and offers close only on a move
  // to a different pane. No time passes here, as offers have no reading time.
  engine.selectThread('b', 'b-main');
  expect(offerNotice.get().offer).not.toBeNull();
  openDialog();
  expect(offerNotice.get().offer).toBeNull();
  stop();
});
