/*
 * Gives tests an owner who lends a bot and a guest who uses it, on one engine with a scripted
 * model server. `start` connects that server and selects its model for the main bot, `lend`
 * creates an invite and redeems it, and `ask` queues replies, sends the guest's message and waits
 * for the answer. `send` and `readMessages` find the bot by its `shared` field, so an invite must
 * be redeemed before them. Invites and messages take the HTTP API, while `letWrite` changes the
 * grant in the engine directly.
 */
import { realpathSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { workspaceOf } from '../context';
import { type Reply, TestModel } from '../integrations/models/testModel';
import { findOrCreateAccount } from '../people/accounts';
import { ALL_SCOPES, openSession } from '../people/sessions';
import type { Settings } from '../settings';
import { TestEngine } from '../testEngine';
import { allowForGood, listGrantsOfGuest } from './grants';
import { findServerId } from './lentFolders';
import { findLoan } from './loan';

type Json = Record<string, unknown>;

/** A person who is signed in to another person's engine. */
export class Guest {
  readonly accountId: string;
  readonly headers: Record<string, string>;

  constructor(
    public tolva: TestEngine,
    email: string,
  ) {
    // The account is looked up by email, so two guests with the same address share one account.
    this.accountId = findOrCreateAccount(tolva.engine, email);
    const wanted = { accountId: this.accountId, scopes: ALL_SCOPES, label: email, agent: '' };
    // The session is opened in the engine itself, without a sign-in over HTTP, and its token goes
    // with each call of this guest.
    this.headers = { authorization: `Bearer ${openSession(tolva.engine, wanted).token}` };
  }

  call<Body = Json>(method: string, path: string, body?: unknown) {
    return this.tolva.call<Body>(method, path, body, this.headers);
  }

  async bots() {
    const { body } = await this.call<{ bots: (Json & { id: string; threadId: string })[] }>(
      'GET',
      '/api/bots',
    );
    return body.bots;
  }

  /**
   * Gives an empty object if there is no lease, so a test can compare fields without a check
   * first.
   */
  async lease(): Promise<Json> {
    const { body } = await this.call<{ items: Json[] }>('GET', '/api/leases?role=renter');
    return body.items[0] ?? {};
  }
}

/** An owner with a bot on a test model server, and a guest. */
export class Lending {
  /**
   * Private because the parts need asynchronous work first; `start` does it and passes the results
   * in.
   */
  private constructor(
    private engine: TestEngine,
    readonly model: TestModel,
    readonly botId: string,
    readonly instanceId: string,
    readonly guest: Guest,
  ) {}

  static async start(settings: Partial<Settings> = {}): Promise<Lending> {
    const [tolva, model] = await Promise.all([TestEngine.start(settings), TestModel.start()]);
    const pricing = { prompt: '0.001', completion: '0.01' };
    // Invites lend only `priced` by default, so `other` can serve as a model that the server has
    // but the guest was not given.
    model.models = [
      { id: 'priced', pricing },
      { id: 'other', pricing },
    ];
    // Set before the engine connects, because the same key is sent with the registration below.
    model.key = 'sesame-opens-it';
    const botId = (await tolva.mainBot()).id;
    const server = { displayName: 'Maker', url: model.url, key: model.key };
    const { body } = await tolva.call('POST', '/api/instances/openai-compat', server);
    const instanceId = String(body.instanceId);
    const modelSelection = { instanceId, model: 'priced' };
    await tolva.call('PATCH', `/api/bots/${botId}`, { modelSelection });
    return new Lending(tolva, model, botId, instanceId, new Guest(tolva, 'ada@example.test'));
  }

  get tolva(): TestEngine {
    return this.engine;
  }

  /**
   * A restart yields a new engine object, and the guest holds a reference of its own, so both are
   * replaced. A guest that a test created separately keeps the old one.
   */
  async restart(): Promise<void> {
    this.engine = await this.engine.restart();
    this.guest.tolva = this.engine;
  }

  async remove(): Promise<void> {
    await Promise.all([this.tolva.remove(), this.model.stop()]);
  }

  /** Creates an invite with the default fields of the client and these changes. */
  async invite(changes: Json = {}, owner: Pick<Guest, 'call'> = this.tolva): Promise<Json> {
    const body = {
      sponsor_bot_id: this.botId,
      invite_type: 'sponsored_bot',
      trust_tier: 'family_full',
      history_scope: 'fresh_only',
      routing_mode: 'sponsor_subscription',
      sponsor_instance_id: this.instanceId,
      allowed_model_id: 'priced',
      allowed_models: ['priced'],
      provider_label: 'Maker',
      model_label: 'Priced',
      cap_unit: 'tokens',
      cap_amount: 1_000_000,
      cap_period: 'total',
      max_redemptions: 1,
      expires_at: null,
      ...changes,
    };
    const answer = await owner.call('POST', '/api/bot-invites', body);
    // Stops at the cause: a refused invite would otherwise show up later as a missing code.
    if (answer.status !== 201) throw new Error(JSON.stringify(answer.body));
    return answer.body;
  }

  /**
   * Returns the body whatever the status is, so that tests can read a refusal. The default claim
   * depends only on the account, so redeeming again repeats the same `claim_id`.
   */
  async redeem(invite: Json, guest = this.guest, claim = `clm_${guest.accountId}`): Promise<Json> {
    const body = { code: invite.code, claim_id: claim };
    return (await guest.call('POST', '/api/bot-invites/redeem', body)).body;
  }

  async lend(changes: Json = {}): Promise<{ invite: Json; taken: Json }> {
    const invite = await this.invite(changes);
    return { invite, taken: await this.redeem(invite) };
  }

  /** Lets the guest write in a folder, as after a yes of the owner. */
  letWrite(folder: string): void {
    const { engine } = this.tolva;
    const guest = workspaceOf(engine, this.guest.accountId);
    // Takes the first grant only, which suits a guest with one lent bot.
    const [grant] = listGrantsOfGuest(guest);
    const loan = grant && findLoan(guest, grant.botId);
    if (!loan) throw new Error('The guest has no bot.');
    const serverId = findServerId(loan);
    // Without a server id the folder is on this disk and its links are resolved, which throws if
    // it does not exist. With one, the path is passed on unchanged.
    const path = serverId ? folder : realpathSync(folder);
    allowForGood(engine, loan.grant.id, { codeFolder: { path, serverId } });
  }

  async send(text: string, guest = this.guest) {
    const [bot] = (await guest.bots()).filter(({ shared }) => shared !== undefined);
    // A new id for each message, so that the same text sent twice is not the same sending.
    const sendId = `send ${Math.random()}`;
    const body = { text, threadId: bot?.threadId, sendId };
    return guest.call('POST', `/api/bots/${bot?.id}/messages`, body);
  }

  async readMessages(guest = this.guest) {
    const [bot] = (await guest.bots()).filter(({ shared }) => shared !== undefined);
    const threadId = String(bot?.threadId);
    const { turns } = this.tolva.engine;
    // Another turn may start in the thread when one is done, so the map is asked again until it
    // has none.
    for (let turn = turns.get(threadId); turn; turn = turns.get(threadId)) await turn.done;
    const path = `/api/threads/${threadId}/messages?limit=500`;
    return (await guest.call<{ messages: (Json & { text: string })[] }>('GET', path)).body.messages;
  }

  /**
   * Counts all requests in the list, not just new ones, and has no time limit of its own: if they
   * never come, the test's timeout ends the wait.
   */
  async waitForRequests(count: number): Promise<void> {
    while (this.model.requests.length < count) await wait(5);
  }

  async ask(text: string, ...replies: Reply[]) {
    // The replies must be queued before the message is sent, because the model can be asked before
    // `send` returns.
    this.model.replies.push(...replies);
    const sent = await this.send(text);
    if (sent.status !== 200) throw new Error(JSON.stringify(sent.body));
    return (await this.readMessages()).at(-1);
  }
}
