/*
 * Drives a bot end to end against a scripted model and a notes service that run beside the engine.
 * The engine is first set up over its HTTP API, then the page sends messages, and the outcome is
 * checked both in the page and in `service.notes`. The model's `replies` have to be set before the
 * message or click that makes the bot ask for them.
 */
import type { Page } from '@playwright/test';
import { NotesService } from '../local-engine/integrations/connectors/testing/notesService';
import { TestModel } from '../local-engine/integrations/models/testModel';
import { expect, type TestEngine, test } from './engine';

/**
 * Fails at the refused request itself and names its method and path, so a broken setup does not
 * surface later as a missing answer in the page.
 */
async function sendRequest(engine: TestEngine, method: string, path: string, body: object) {
  const headers = { 'content-type': 'application/json' };
  const answer = await engine.fetch(path, { method, headers, body: JSON.stringify(body) });
  expect(answer.ok, `${method} ${path}`).toBe(true);
  return (await answer.json()) as Record<string, string>;
}

/** Connects a service and a test model that replies with the texts of the test. */
async function connect(engine: TestEngine, model: TestModel, service: NotesService) {
  const server = { displayName: 'My server', url: model.url };
  const { instanceId } = await sendRequest(engine, 'POST', '/api/instances/openai-compat', server);
  const { bots } = await engine.read<{ bots: { id: string }[] }>('/api/bots');
  // The instance id comes from the answer to the first request, so the instance has to exist
  // before the bot can be pointed at it.
  const modelSelection = { instanceId, model: 'large' };
  await sendRequest(engine, 'PATCH', `/api/bots/${bots[0]?.id}`, { modelSelection });
  const notes = { name: 'notes', type: 'http', url: service.url };
  await sendRequest(engine, 'POST', '/api/mcp/servers', notes);
  // The last part of the path is the `name` given in `notes`, so the two have to change together.
  await sendRequest(engine, 'PATCH', '/api/mcp/servers/notes', { enabled: true });
}

async function sendMessage(page: Page, text: string): Promise<void> {
  const field = page.locator('#tolva-composer');
  await expect(field).toBeEnabled();
  await field.fill(text);
  await field.press('Enter');
}

const answer = (page: Page) => page.locator('.message--assistant').last();

test('a bot reads from a service at once, but asks before it changes something there', async ({
  page,
  engine,
}) => {
  const [model, service] = await Promise.all([TestModel.start(), NotesService.start()]);
  service.notes.push('Water the beans');
  await connect(engine, model, service);
  await page.goto(engine.url);

  // One message uses both replies: the first asks for the tool, and the second is the answer once
  // the tool's result is known.
  model.replies = [
    { calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] },
    { text: 'You want to water the beans.' },
  ];
  await sendMessage(page, 'What have I noted?');
  await expect(answer(page)).toContainText('You want to water the beans.');
  // Checked after the answer is visible. Earlier, a count of zero would also hold because nothing
  // had happened yet.
  await expect(page.locator('[data-approval-r12]')).toHaveCount(0);

  const input = JSON.stringify({ text: 'Call Ann' });
  model.replies = [{ calls: [{ name: 'mcp__notes__add_note', arguments: input }] }];
  await sendMessage(page, 'Note that I call Ann');
  const card = page.locator('[data-approval-r12]');
  await expect(card).toContainText('Allow “Add note” in notes?');
  await expect(card).toContainText('Text: Call Ann');
  // While the card waits for a decision, the service must not have been changed.
  expect(service.notes).toEqual(['Water the beans']);

  const second = await page.context().newPage();
  await second.goto(engine.url);
  const windows = [page, second];
  const buttons = windows.map((one) => one.getByRole('button', { name: 'Allow', exact: true }));
  for (const button of buttons) await expect(button).toBeEnabled();
  // Set before the clicks, because the approval lets the bot go on and ask the model again.
  model.replies = [{ text: 'It is noted.' }];
  // Clicks twice in each window, before any window is notified of the other clicks.
  const pressed = await Promise.all(buttons.map((button) => button.elementHandle()));
  // Both clicks happen in one go inside the page. Playwright's own `click` would wait for the
  // button to be ready and could find it gone after the first press.
  const clickTwice = (button: SVGElement | HTMLElement) => {
    for (let press = 0; press < 2; press += 1) (button as HTMLElement).click();
  };
  await Promise.all(pressed.map((button) => button?.evaluate(clickTwice)));
  for (const one of windows) await expect(answer(one)).toContainText('It is noted.');
  // Four clicks on one approval must add one note. A second 'Call Ann' would mean that the tool
  // ran again.
  expect(service.notes).toEqual(['Water the beans', 'Call Ann']);
  await Promise.all([model.stop(), service.stop()]);
});
