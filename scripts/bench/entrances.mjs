import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { cpus, loadavg } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { startEngine } from './engine.mjs';
import { entrances } from './entranceInputs.mjs';
import { listRoutes } from './everyRoute.mjs';
import { startOutsideServices } from './outsideServices.mjs';

const LIMIT_MS = 250;

async function sendRequest(url, { method, headers, body }) {
  const response = await fetch(url, { method, headers, body });
  const text = await response.text();
  const isJson = response.headers.get('content-type')?.includes('json');
  return { isOk: response.ok, text, answer: isJson ? JSON.parse(text) : text };
}

/** The connection breaks if the engine does not answer for a minute. The wait is measured anyway. */
function ignoreBrokenConnection(error) {
  if (error.message !== 'fetch failed') throw error;
}

/** The account of the computer's owner, who sends all inputs. */
class Sender {
  isRefused = false;

  constructor({ url, ownerCookie }, services) {
    this.url = url;
    this.ownerCookie = ownerCookie;
    this.services = services;
  }

  trySending(method, path, content, headers = {}) {
    const isBinary = content instanceof Uint8Array;
    return sendRequest(this.url + path, {
      method,
      headers: {
        cookie: this.ownerCookie,
        ...(!isBinary && { 'content-type': 'application/json' }),
        ...headers,
      },
      body: isBinary || content === undefined ? content : JSON.stringify(content),
    });
  }

  /** Throws unless the engine accepts the input, or refuses it if `isRefused` is set. */
  async send(...request) {
    const { isOk, text, answer } = await this.trySending(...request);
    if (isOk !== this.isRefused) return answer;
    throw new Error(`${request.slice(0, 2).join(' ')}: ${text.slice(0, 300)}`);
  }

  /** Connects the outside model server and returns the selection of its first model. */
  async connectModel() {
    const server = { displayName: 'Outside', url: `${this.services.url}/v1`, key: 'key' };
    const { instanceId } = await this.send('POST', '/api/instances/openai-compat', server);
    return { instanceId, model: 'large' };
  }

  /** Each input gets a bot of its own, so that it is not part of later conversations. */
  async createBot(modelSelection) {
    this.model ??= await this.connectModel();
    const bot = { name: 'Bot', modelSelection: modelSelection ?? this.model };
    return this.send('POST', '/api/bots', bot);
  }

  /** Uploads a file and returns the tag by which a message refers to it. */
  async upload(name, type, content) {
    const headers = { 'content-type': type };
    const { path } = await this.send('POST', `/api/files?name=${name}`, content, headers);
    const kind = type.startsWith('image/') ? 'image' : 'file';
    return `<attached-${kind} path="${path}" name="${name}" />`;
  }

  /** Sends a message and waits until the bot has answered. */
  async ask(text, bot) {
    const { id, threadId } = bot ?? (await this.createBot());
    await this.send('POST', `/api/bots/${id}/messages`, { text, threadId, sendId: randomUUID() });
    const isBusy = async () => {
      const { bots } = await this.send('GET', '/api/bots?messages=1');
      return bots.find((one) => one.id === id).busy;
    };
    while (await isBusy()) await wait(200);
  }
}

/** Signs another person in and returns the headers of their requests. */
async function signUp({ url, data }) {
  const sendCode = async (path, body) => {
    const headers = { 'content-type': 'application/json', 'x-tolva-app': '1' };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    return (await sendRequest(`${url}/api/auth/email/${path}`, request)).answer;
  };
  const email = 'ada@example.org';
  await sendCode('start', { email });
  const [code] = readFileSync(join(data, 'outbox.jsonl'), 'utf8').match(/\b\d{6}\b/g);
  const { token } = await sendCode('verify', { email, code });
  return { authorization: `Bearer ${token}` };
}

/** Rows without a limit are only reported, so they come last. */
const byWait = (one, other) =>
  Number(one.limit === undefined) - Number(other.limit === undefined) || other.value - one.value;

/**
 * Sends the largest inputs that the engine accepts, and measures how long the small requests of
 * another person wait meanwhile. The first row is the worst entrance.
 */
export async function measureEntrances() {
  const services = await startOutsideServices();
  const engine = await startEngine({ TOLVA_OPEN_SIGN_UP: '1', TOLVA_GITHUB: services.url });
  const poller = new Worker(new URL('./pollEngine.mjs', import.meta.url), {
    workerData: { url: `${engine.url}/api/bots?messages=1`, headers: await signUp(engine) },
  });
  const readLongestWait = () =>
    new Promise((resolve) => {
      poller.once('message', resolve).postMessage('');
    });
  const measureWait = async (work) => {
    await readLongestWait();
    await work();
    return readLongestWait();
  };
  const account = new Sender(engine, services);
  const rows = [];
  try {
    const bot = await account.createBot();
    for (const { name, input, isRefused = false, hasNoLimit, send } of entrances) {
      account.isRefused = isRefused;
      const value = await measureWait(() => send(account).catch(ignoreBrokenConnection));
      rows.push({ name, value, limit: hasNoLimit ? undefined : LIMIT_MS, reference: input });
    }
    const routes = listRoutes(bot);
    const waits = [];
    for (const { name, method, path, body } of routes) {
      const send = () => account.trySending(method, path, body);
      // The first request may load a library.
      await send();
      const reference = `the slowest of ${routes.length}: ${method} ${name}`;
      waits.push({ value: await measureWait(send), limit: LIMIT_MS, reference });
    }
    rows.push({ name: 'any other request', ...waits.toSorted(byWait)[0] });
  } finally {
    await poller.terminate();
    services.stop();
    await engine.stop();
  }
  const isBusy = loadavg()[0] > cpus().length;
  return rows.toSorted(byWait).map((row, index) => ({
    ...row,
    name: `${index === 0 ? 'Others wait longest' : 'Others wait'}: ${row.name}`,
    unit: 'ms',
    isBusy,
  }));
}
