/*
 * Exercises the parts that show tool activity in the chat: the collapsed line, the mode setting,
 * the stepper, the thinking indicator, the step list and the teammate pills. The collapsed line
 * reads the engine, so it is rendered inside a chat whose engine has no messages; the others get
 * just the translation provider. Assertions go through roles and accessible names, so they also
 * cover what a screen reader announces.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import { makeBot, makeMessage } from '../../shell/engineState/testEngine';
import type { ToolStep } from '../../shell/engineState/types';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
// Loads the lazy dialog at once, so that no test waits for it.
import './delegation/DelegationDialog';
import { DelegationPills } from './delegation/DelegationPills';
import { ToolActivityLine } from './ToolActivityLine';
import { ToolActivityModeSetting } from './ToolActivityModeSetting';
import { ToolStepper } from './ToolStepper';
import { CookingSteps } from './turnActivity/CookingSteps';
import { ThinkingIndicator } from './turnActivity/ThinkingIndicator';

afterEach(cleanup);

const show = (element: React.ReactElement) => render(element, { wrapper: I18nProvider });
/**
 * Makes finished steps that last 1 ms. The position serves as the id, so the same title may occur
 * several times without a clash of React keys.
 */
const steps = (...titles: string[]): ToolStep[] =>
  titles.map((title, at) => ({ id: `${at}`, title, status: 'success', startedAt: 0, endedAt: 1 }));

it('the tool activity line expands and shows which step has failed', async () => {
  // The message has no tool, so the component falls back to the activity name for both the summary
  // and the row.
  const step = (id: string, name: string, failed: boolean) =>
    makeMessage(id, 1, { kind: 'activity', activity: { name, failed } });
  const items = [step('a', 'bash · ls', false), step('b', 'web_search · flats', true)];
  renderInChat(
    <ToolActivityLine items={items} />,
    makeChatParts(await createEngineWithMessages([])),
  );
  // The count at the start includes the failed step. The word at the end is the label of the error
  // icon, not part of the summary.
  const line = screen.getByRole('button', { name: /^2 steps.*Failed$/ });
  // The list is not merely hidden while collapsed; it is not rendered at all.
  expect(screen.queryByRole('list')).toBeNull();
  fireEvent.click(line);
  const rows = screen.getAllByRole('listitem');
  expect(rows.map((row) => [row.dataset.status, row.textContent])).toEqual([
    ['success', 'Running a command'],
    ['error', 'Searching the web'],
  ]);
});

/**
 * Renders a line with one successful step. The tool name feeds the summary, while the label acts
 * as the activity name from which the description is made.
 */
const showStep = async (name: string, label: string) => {
  const activity = { name: label, failed: false };
  const items = [makeMessage('a', 1, { kind: 'activity', activity, tool: { name, label } })];
  renderInChat(
    <ToolActivityLine items={items} />,
    makeChatParts(await createEngineWithMessages([])),
  );
};

it('a step of a tool without a common label shows its own description', async () => {
  // This tool name gives an empty summary, so the line falls back to the description of its last
  // step. The text is visible without expanding the line.
  await showStep('agent_browser_send', 'Sent to shop.example');
  expect(screen.getByText('Sent to shop.example')).toBeTruthy();
});

// Each row holds the tool name, the label and the expected text of the list item. Title and
// subject are separate elements, so their texts join without a space, as in "memoryAnna". For bash
// the command itself must not appear.
it.each([
  ['memory_update', 'memory_update · Anna · 40 years', 'Updating memoryAnna · 40 years'],
  ['bash', 'bash · cat secrets', 'Running a command'],
])('expanding the single step of %s shows only safe details', async (name, label, details) => {
  await showStep(name, label);
  fireEvent.click(screen.getByRole('button'));
  expect(screen.getByRole('listitem').textContent).toBe(details);
});

it('the stepper collapses when no step has run for a moment, not between two steps', () => {
  // The closing delay runs on setTimeout, so the simulated clock lets the test pass 5 seconds
  // without waiting.
  vi.useFakeTimers();
  const [first, second] = steps('a', 'b');
  if (!first || !second) throw new Error('no steps');
  const runs = (step: ToolStep): ToolStep => ({ ...step, status: 'running', endedAt: undefined });
  const { rerender } = show(<ToolStepper steps={[runs(first)]} busy />);
  const isOpen = () => screen.queryByRole('list') !== null;
  expect(isOpen()).toBe(true);
  rerender(<ToolStepper steps={[first]} busy />);
  // Only half of the 600 ms delay has passed when the second step starts, which cancels the
  // pending close.
  act(() => vi.advanceTimersByTime(300));
  rerender(<ToolStepper steps={[first, runs(second)]} busy />);
  act(() => vi.advanceTimersByTime(5000));
  expect(isOpen()).toBe(true);
  rerender(<ToolStepper steps={[first, second]} busy={false} />);
  // With both steps finished, 1000 ms exceed the delay and the list goes away, while the button
  // remains with its count.
  act(() => vi.advanceTimersByTime(1000));
  expect(isOpen()).toBe(false);
  expect(screen.getByRole('button').textContent).toContain('What I did · 2 tool calls');
  // Later tests wait for elements with findBy queries, which need the real clock again.
  vi.useRealTimers();
});

it('a changed setting for tool activity applies at once, also from another tab', () => {
  show(<ToolActivityModeSetting />);
  const chosen = () =>
    screen.getAllByRole<HTMLInputElement>('radio').findIndex((radio) => radio.checked);
  expect(chosen()).toBe(0);
  fireEvent.click(screen.getByRole('radio', { name: /Hidden/ }));
  expect(chosen()).toBe(1);
  expect(localStorage.getItem('tolva_tool_activity_mode')).toBe('hidden');

  // Imitates a change in another tab: the value is already stored when the event arrives. Wrapping
  // it in act lets React finish the update before the assertion.
  const setModeInOtherTab = (mode: string) =>
    act(() => {
      localStorage.setItem('tolva_tool_activity_mode', mode);
      window.dispatchEvent(new StorageEvent('storage', { key: 'tolva_tool_activity_mode' }));
    });
  setModeInOtherTab('detailed');
  expect(chosen()).toBe(2);
  // A value that is no known mode leads back to the first radio.
  setModeInOtherTab('nonsense');
  expect(chosen()).toBe(0);
});

// The columns are the activity, whether a message is being sent, and the expected label. "Tolva is
// working" says no more than a missing activity, so a general label replaces it, and sending
// decides which one. A more specific activity wins even while sending, and a raw tool call becomes
// a title without its path.
it.each([
  ['Tolva is working', true, 'Sending message…'],
  ['Tolva is working', false, 'Mulling it over'],
  [undefined, false, 'Mulling it over'],
  ['Tolva is thinking', true, 'Tolva is thinking'],
  ['bash · cat /home/anna/letter', false, 'Running a command'],
])('the thinking indicator shows a label for the activity %j', (activity, sending, label) => {
  show(<ThinkingIndicator bot={null} activity={activity} sending={sending} steps={[]} />);
  expect(screen.getByRole('status').textContent).toBe(label);
});

it('the thinking indicator lists the latest steps and the number of earlier ones', () => {
  // Eleven steps are three more than the eight that the list shows, hence "and 3 more".
  const all = steps(...Array<string>(11).fill('bash · ls'));
  show(<ThinkingIndicator bot={null} activity="" sending={false} steps={all} />);
  fireEvent.click(screen.getByRole('button'));
  expect(screen.getAllByRole('listitem')).toHaveLength(8);
  expect(screen.getByText('and 3 more')).toBeTruthy();
});

it('the step list closes with its button, and links to the activity panel if there is one', () => {
  const onOpenActivity = vi.fn();
  // Without the onOpenActivity callback there is no panel to link to, so the dialog must leave the
  // link out.
  const { rerender } = show(<CookingSteps steps={steps('bash')} busy={false} />);
  const button = screen.getByRole('button', { name: '1 step' });
  fireEvent.click(button);
  expect(screen.queryByRole('button', { name: /all activity/ })).toBeNull();
  // The same button closes the dialog that it opened.
  fireEvent.click(button);
  expect(screen.queryByRole('dialog')).toBeNull();

  // The rerender keeps the component mounted with its dialog closed. Being busy changes the name
  // of the button from "1 step" to "Cooking… 1".
  rerender(<CookingSteps steps={steps('bash')} busy onOpenActivity={onOpenActivity} />);
  fireEvent.click(screen.getByRole('button', { name: 'Cooking… 1' }));
  fireEvent.click(screen.getByRole('button', { name: /all activity/ }));
  expect(onOpenActivity).toHaveBeenCalledOnce();
  // Following the link must close the dialog too, not only call the callback.
  expect(screen.queryByRole('dialog')).toBeNull();
});

it('shows a working teammate even without a request from this thread', async () => {
  const nora = makeBot('Nora');
  const onOpenThread = vi.fn();
  // There are no exchanges, so the pill comes from the list of teammates. The steps are filed
  // under the id of the thread in which Nora works.
  show(
    <DelegationPills
      exchanges={[]}
      bots={[nora]}
      teammates={[nora]}
      stepsByThread={{ 'Nora-main': steps('web_search · flats') }}
      activityByThread={{}}
      onOpenThread={onOpenThread}
    />,
  );
  fireEvent.click(screen.getByRole('button', { name: 'Nora · working…' }));
  // The dialog is a lazy component and suspends on its first render, so even with its module
  // loaded the text has to be awaited.
  expect(await screen.findByText('Searching the web')).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Open agent thread' }));
  // The first argument is the id of the bot, the second the thread of the work.
  expect(onOpenThread).toHaveBeenCalledWith('Nora', 'Nora-main');
  expect(screen.queryByRole('dialog')).toBeNull();
});
