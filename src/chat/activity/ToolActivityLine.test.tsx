/*
 * Checks what a line of tool steps reveals when collapsed and when expanded. The messages are
 * passed directly to the component, so the engine around it starts without any.
 */
import { cleanup, fireEvent, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../testing/testChat';
import { ToolActivityLine } from './ToolActivityLine';

afterEach(cleanup);

it('the tool activity line expands and shows which step has failed', async () => {
  const step = (id: string, name: string, failed: boolean) =>
    makeMessage(id, 1, { kind: 'activity', activity: { name, failed } });
  // One success and one failure show that the summary reports a failure while the rows tell which
  // step it was.
  const items = [step('a', 'bash · ls', false), step('b', 'web_search · flats', true)];
  renderInChat(
    <ToolActivityLine items={items} />,
    makeChatParts(await createEngineWithMessages([])),
  );
  const line = screen.getByRole('button', { name: /^2 steps.*Failed$/ });
  // The list is absent until the click, not just hidden.
  expect(screen.queryByRole('list')).toBeNull();
  fireEvent.click(line);
  const rows = screen.getAllByRole('listitem');
  // The raw labels `bash · ls` and `web_search · flats` must not appear, only the common names of
  // the tools.
  expect(rows.map((row) => [row.dataset.status, row.textContent])).toEqual([
    ['success', 'Running a command'],
    ['error', 'Failed: Searching the web'],
  ]);
});

/**
 * Renders a single step whose tool name and label are given separately. The label is also the
 * activity's name, as in a real message with both.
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
  await showStep('agent_browser_send', 'Sent to shop.example');
  expect(screen.getByText('Sent to shop.example')).toBeTruthy();
});

// The command after `bash` must stay out of the row, while `memory_update` may show what was
// remembered. The expected text has no space after `memory` because `textContent` joins
// neighbouring elements directly.
it.each([
  ['memory_update', 'memory_update · Anna · 40 years', 'Updating memoryAnna · 40 years'],
  ['bash', 'bash · cat secrets', 'Running a command'],
])('expanding the single step of %s shows only safe details', async (name, label, details) => {
  await showStep(name, label);
  fireEvent.click(screen.getByRole('button'));
  expect(screen.getByRole('listitem').textContent).toBe(details);
});
