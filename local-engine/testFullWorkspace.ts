/*
 * Fills a test workspace with sample data, partly through the HTTP API as a user would and partly
 * by calling the engine's storage functions directly. The one exported function first lets the
 * main bot answer a message for the keywords in separate threads, then hands the bot's id and its
 * main thread to three helpers that store connections, automations and contents. The helpers share
 * the workspace `w` and refer to each other's records by name or id, so their order matters. At
 * the end a routine is run through the API, and its turn has to finish before the function
 * returns.
 */
import { hashText } from './base/database/importedTexts';
import { noteToldAddresses } from './bot/browser/ownAddresses';
import { keywords } from './bot/practice/keywords';
import type { Workspace } from './context';
import { saveImportedAgent } from './importing/importedAgents';
import { notePart } from './importing/importedParts';
import { saveMovedBot } from './importing/kova/movedBots';
import { logComputerStep } from './integrations/computers/computerSteps';
import { linkMac, saveSurfaceGate } from './integrations/computers/macs';
import { addSshServer } from './integrations/computers/sshServers';
import { saveWorkPlace } from './integrations/computers/workPlace';
import { addServer, updateServerState } from './integrations/connectors/mcpServers';
import { addMutation, newMutationId } from './integrations/connectors/mutations';
import { recordCost } from './integrations/models/modelUsage';
import { saveProvider } from './integrations/models/providers';
import { saveSpendRules } from './integrations/models/spendCaps';
import type { TestEngine } from './testEngine';
import { changeBot } from './workspaces/bots/bots';
import { saveModelGroup } from './workspaces/bots/modelGroups';
import { addFile } from './workspaces/files/files';
import { publishPage } from './workspaces/files/shares';
import { changeNote } from './workspaces/memory/memory';
import { addTeamEntry } from './workspaces/memory/teamMemory';
import { addTrigger } from './workspaces/routines/appTriggers';
import { createRoutine } from './workspaces/routines/routines';
import { createWebhook, saveDelivery } from './workspaces/routines/webhooks';
import { saveLimits } from './workspaces/settings/limits';
import { addSkill } from './workspaces/skills/skills';
import { assignSkills, setLibrarySkillEnabled } from './workspaces/skills/skillsLibrary';
import { allowAction } from './workspaces/threads/allowedActions';
import { addDeed } from './workspaces/threads/deeds';
import { annotateMessage } from './workspaces/threads/messages';
import { closeQueueItem, enqueue } from './workspaces/threads/queue';
import { changeThread, createThread, requireThread } from './workspaces/threads/threads';
import { saveMailAccount } from './workspaces/vault/mailAccounts';
import { addSecret } from './workspaces/vault/secrets';

/**
 * Used as the thread's model, as the fallback of the bot and of the model group, and for the
 * recorded cost, so all these records name the same model.
 */
const selection = { instanceId: 'practice', model: 'practice', effort: 'high', variant: 'fast' };

/**
 * Stores the records that link the workspace to models, servers, mail, GitHub and computers.
 * Addresses are local or example names. Ids that a call returns are passed on to the calls after
 * it, so records that belong together point to the same computer or device.
 */
function addConnections(w: Workspace, botId: string, threadId: string): void {
  saveProvider(w, 'own', {
    name: 'Own',
    url: 'http://127.0.0.1:9',
    models: [{ id: 'one', label: 'One', contextWindow: 1000, price: [1, 1, 2], lacks: ['tools'] }],
    chosen: ['one'],
    headers: { enabled: true, rows: [{ name: 'x-team', value: 'garden', secret: false }] },
    listedAt: 1,
    measured: { one: { scale: 1, until: 1 } },
  });
  // The name `wiki` is a key for later steps: the next call updates the state of this server, and
  // `addContents` gives the server to the bot and allows its tool `find`. Rename it in all of
  // these places together.
  addServer(w, 'wiki', { type: 'http', url: 'http://127.0.0.1:9/mcp', headers: { a: 'b' } });
  const tool = { name: 'find', description: 'Finds', inputSchema: {}, isReading: true };
  updateServerState(w, 'wiki', { enabled: true, tools: [tool], askedAt: 1 });
  const server = { host: 'mail.example.org', port: 993 };
  const servers = { imap: server, smtp: server };
  saveMailAccount(w, { address: 'ada@example.org', state: 'failed', error: 'Away', servers });
  // The row is written with SQL directly, with the record as JSON text. The spread array fills the
  // two placeholders in order: first the account id, then the record.
  w.db.run(
    'INSERT INTO githubSignIns (accountId, record) VALUES (?, ?)',
    ...[w.accountId, JSON.stringify({ state: 'signed-in', login: 'ada', endsAt: 1 })],
  );
  const request = { serviceId: 's', endpointId: 'e', method: 'POST', url: 'https://s.example/' };
  addMutation(w, threadId, newMutationId(), { ...request, riskTier: 'standard', params: {} });
  const address = { host: 'host.example.org', port: 22, username: 'ada' };
  // The returned id ties the next two records to this computer: the bot's work place and the
  // logged step.
  const { id } = addSshServer(w, { ...address, label: 'Shed', authType: 'ssh_agent' });
  saveWorkPlace(w, botId, { mode: 'cloud_computer', computerId: id, accessLevel: 'ask' });
  logComputerStep(w, id, { actor: 'bot', action: 'run', summary: 'ls' });
  const { deviceId } = linkMac(w, { label: 'Mac', appVersion: '1' });
  saveSurfaceGate(w, botId, { surface: 'mac', deviceId });
}

/**
 * Creates a routine for each schedule type in the list, then an app trigger and a webhook with one
 * delivery, all for the same bot.
 */
function addAutomations(w: Workspace, botId: string): void {
  const fields = { botId, name: 'Tea', prompt: 'Brew tea', isEnabled: true };
  // The single run lies 3600_000 * 24 * 365 ms ahead, which is 365 days, so it does not come due
  // while a test runs. The interval of 1440 minutes is one day, counted from now, and the cron
  // expression means 9:00 on 1 January in Berlin.
  for (const schedule of [
    { type: 'once', at: w.clock.now() + 3600_000 * 24 * 365 },
    { type: 'weekly', time: '08:30', weekdays: [1, 2] },
    { type: 'interval', everyMinutes: 1440, anchorAt: w.clock.now() },
    { type: 'cron', expression: '0 9 1 1 *', timeZone: 'Europe/Berlin' },
  ]) {
    // The returned routine is not kept. `fillWorkspace` later reads the list from the API and runs
    // the first one, so at least one routine has to be created here.
    createRoutine(w, { ...fields, schedule });
  }
  const event = { botId, name: 'Mail', prompt: 'Read it' };
  const trigger = { ...event, app: 'email', event: 'message' };
  addTrigger(w, trigger, { events: [], known: null, problem: '' });
  const hook = createWebhook(w, { ...event, enabled: true, eventTypes: ['order.created'] });
  saveDelivery(w, hook.webhook.id, 'one');
}

/**
 * Stores what the bot and its thread hold: settings, memory, skills, secrets, files, limits and
 * traces of imports. Only the file and the page are awaited; the other calls run in order without
 * a pause. It has to run after `addConnections`, whose server `wiki` it refers to.
 */
async function addContents(w: Workspace, botId: string, threadId: string): Promise<void> {
  const projects = [{ id: 'folder', name: 'Garden', emoji: '🌱' }];
  const instructions = 'Answer like a gardener.';
  changeBot(w, botId, { projects, instructions, fallback: [selection], mcpServers: ['wiki'] });
  // The project `folder` was stored with the bot one line earlier, so the thread joins a project
  // that exists.
  changeThread(w, threadId, { projectId: 'folder', modelSelection: selection, pinned: true });
  saveModelGroup(w, { id: 'g', name: 'All', botIds: [botId], fallback: [selection] });
  changeNote(w, botId, { path: 'memory/apples.md', text: 'Boskoop keeps.', actor: 'bot' });
  addTeamEntry(w, { kind: 'person', name: 'Bea', detail: 'Waters the roses' }, 'accepted');
  addSkill(w, botId, { name: 'tea', text: 'Steep for three minutes.', source: 'kova' });
  assignSkills(w, botId, ['clear-letter']);
  setLibrarySkillEnabled(w, 'weekly-plan', false);
  // The action is put together from the server name and the tool name that `addConnections`
  // stored.
  allowAction(w, botId, 'mcp:wiki:find', threadId);
  addSecret(w, { kind: 'secret', name: 'Key', value: 'sk-12345', facts: { bots: [botId] } });
  const login = { username: 'ada', password: 'rain-4711', totp: '' };
  const facts = { bots: 'all' as const, site: 'example.org', exactHost: true, lastUsedAt: 1 };
  // A login has several parts, so its value is a JSON string, unlike the plain value of the secret
  // above. It is open to all bots, while that secret is limited to this one.
  addSecret(w, { kind: 'login', name: 'example.org', value: JSON.stringify(login), facts });
  const content = new TextEncoder().encode('white;march');
  await addFile(w, { name: 'roses.csv', mime: 'text/csv', content, botId, uploadId: 'one' });
  const page = { title: 'Roses', html: '<p>March</p>', brandMode: 'tolva' as const };
  await publishPage(w, { ...page, lifetimeMs: 3600_000, pin: undefined });
  saveLimits(w, { maxBots: 400, excludeArchivedBots: true });
  const caps = { dailyUsd: 100, monthlyTokens: 1e9 };
  saveSpendRules(w, { stops: 'unattended', server: caps, bots: { [botId]: caps } });
  recordCost({ id: 't', w, botId, threadId }, selection, 0.01);
  // The inner call runs first: the item is queued and then closed as sent, so the queue gets a row
  // without keeping `Later` as an open item.
  closeQueueItem(w, enqueue(w, { botId, threadId, text: 'Later', sendId: 'later' }), 'sent');
  // The deed and the annotation below both belong to the thread's current leaf message, so it is
  // read once, before either is written.
  const { leafId } = requireThread(w, threadId);
  addDeed(w, threadId, leafId ?? '');
  const told = { [botId]: { upTo: 'd', before: '[Tea is ready]', after: '[It was undone]' } };
  annotateMessage(w, threadId, leafId ?? '', { told, heardBy: 't' });
  const agent = { platform: 'grok_bot' as const, owner: 'ada', agentId: 'p1' };
  saveImportedAgent(w, agent, botId);
  // The hash is taken from the exact text of the skill `tea` added above. If one text changes, the
  // other has to change too, or the noted part no longer matches the skill.
  notePart(w, botId, hashText('skill', 'Steep for three minutes.'));
  noteToldAddresses(w, ['https://example.org/roses']);
  const answer = JSON.stringify({ bots: [] });
  w.db.run(
    'INSERT INTO imports (accountId, id, answer) VALUES (?, ?, ?)',
    w.accountId,
    'i',
    answer,
  );
  // The three spread objects have no key in common, so they add up to one plain record and their
  // order has no effect.
  saveMovedBot(w, botId, {
    ...{ folder: '/kova', folderId: 'f', sourceId: 's', stage: 'synced_delta', hasDays: true },
    ...{ waiting: ['w'], syncedAt: 1 },
    ...{ lastMove: { id: 'm', savedCards: 1 }, links: ['s → t'], vaultItems: ['v'] },
  });
}

/** Fills the owner's workspace with at least one row in every table, and every kind of card. */
export async function fillWorkspace(tolva: TestEngine, w: Workspace): Promise<void> {
  const { id: botId, threadId } = await tolva.mainBot();
  const threads: string[] = [];
  for (const { word } of keywords) {
    // These take long, or need a browser.
    if (['slow', 'long', 'browser'].includes(word)) continue;
    const thread = createThread(w, { botId, title: word });
    threads.push(thread.id);
    // `send` spreads these fields last, so this thread id replaces the main thread that it would
    // use otherwise.
    await tolva.send(word, { threadId: thread.id });
  }
  // Waiting begins only after every message is sent. The helpers below change the bot, its limits
  // and its tools, so the keyword turns have to be over before that.
  for (const id of threads) await tolva.waitUntilIdle(id);
  // Nobody reads this response, so a failure does not show here. `TestEngine` remembers it and
  // throws when the engine is removed.
  await tolva.call('PATCH', '/api/config', { features: { browser: true }, live: { voice: 'a' } });
  addConnections(w, botId, threadId);
  addAutomations(w, botId);
  await addContents(w, botId, threadId);
  const { body } = await tolva.call<{ routines: { id: string }[] }>('GET', '/api/routines');
  const run = await tolva.call<{ run: { threadId: string } }>(
    'POST',
    `/api/routines/${body.routines[0]?.id}/run`,
  );
  // The run has a thread of its own, so waiting for the main thread would not cover it.
  await tolva.waitUntilIdle(run.body.run.threadId);
}
