/*
 * Gets a bot's answer from its chosen model or, when that fails, from the backups in turn. For
 * each choice `modelAnswer` finds who gives and who pays, opens the model and starts a new
 * `Conversation`. That one alternates between a request and the calls it brought, until the model
 * writes text without calls or something ends the turn. A refused request is written anew with
 * less in it; what cannot be mended is thrown back to `modelAnswer`, which moves on to the next
 * choice.
 */
import { APICallError, generateText, type LanguageModel, streamText } from 'ai';
import { asFields } from '../../base/http/input';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { isLentModel } from '../../homes/bots/lentModel';
import { readBranch } from '../../homes/threads/history';
import { BrokeOff } from '../../reach/models/brokeOff';
import { isKeyRefused, isTooLong, ModelFailure } from '../../reach/models/failures';
import { readWishes } from '../../reach/models/levels';
import type { ModelOption } from '../../reach/models/modelServer';
import { type Protocol, wishFor } from '../../reach/models/protocols';
import { findModel } from '../../reach/models/providers';
import { noteKey } from '../../reach/models/refusedKeys';
import { selectionOf } from '../../reach/models/selection';
import { LentPurse } from '../../sharing/lentPurse';
import type { ModelSelection } from '../../wire';
import { reportModel } from '../runs/reports';
import { askForHeld } from '../tools/heldRequests';
import { Toolbox } from '../tools/toolbox';
import { type Beside, Briefing } from './briefing';
import { findNext } from './callsBehind';
import { openChosen } from './chosenModel';
import { Circles } from './circles';
import { countMessages } from './countMessage';
import { Heard } from './heard';
import { modelFor } from './means';
import { measuredOf } from './measured';
import { pickEffort } from './pickEffort';
import { type Occasion, OwnPurse, type Purse, payFor } from './purse';
import { Refused } from './refused';
import { runCalls } from './runCalls';
import { sayFailure, sayHandover } from './sayFailure';
import { sayLeftOut } from './sayLeftOut';
import { sayOnce } from './sayOnce';
import { countTokens } from './tokens';
import type { Answer, Turn } from './turn';
import { PATIENCE, WaitForModel } from './waitForModel';

/** More calls than this in one answer are a bot that runs in circles. */
const MAX_CALLS = 250;
/** How often a model is told that its call could not be read. */
const MAX_FAULTS = 3;

const LENT_IS_SILENT =
  'The model that is lent with this bot does not answer. Try again later, or ask its owner.';

/** Lets the chosen model answer; when it cannot, its backups in their order. */
export async function modelAnswer(turn: Turn, occasion: Occasion = {}): Promise<Answer> {
  const own = new OwnPurse(turn, occasion);
  const chosen = selectionOf(turn);
  const isLent = isLentModel(chosen);
  // This stands before the loop, so an error here goes to the caller and no backup is tried.
  if (!isLent) own.needMoney();
  // What a lent bot was told is not for any other model.
  const backups = isLent ? [] : (findBot(turn.w, turn.botId).settings.fallback ?? []);
  const choices = [await pickEffort(turn, chosen), ...backups];
  // Empty until a choice has failed. After that it explains the handover to the next model, and in
  // the end the failure of the turn.
  let reason = '';
  for (const wanted of choices) {
    const { w, botId, choice, loan, isHosted } = modelFor(turn, wanted);
    const lent = loan && new LentPurse(turn, loan);
    // The host's model is paid through the host's purse, which gets the lent one if there is a
    // loan. Otherwise the lent purse goes before the bot's own.
    const purse = isHosted ? w.upstairs.openHostPurse(turn, { w, botId }, lent) : (lent ?? own);
    try {
      const { model, option, ...server } = await openChosen(w, choice);
      // The message that the failed model may have begun is ended first, so the remark and the new
      // answer do not continue it.
      if (reason) {
        turn.endMessage();
        turn.draft.remark(sayHandover(turn.w, reason, option.label));
      }
      const tools = await Toolbox.open(turn, server.contextWindow);
      const known = { ...option, ...server, home: w };
      // The last choice has nobody to hand over to, so it gets the other patience, and only it is
      // told that the occasion is unattended.
      const isLast = wanted === choices.at(-1);
      const patience = isLast ? PATIENCE.alone : PATIENCE.withBackup;
      const wait = new WaitForModel(turn, patience, isLast && occasion.isUnattended === true);
      const talk = new Conversation(turn, model, choice, known, tools, purse, wait);
      const answer = await talk.answer(occasion.questionId);
      noteKey(w, choice.instanceId, false);
      return answer;
    } catch (error) {
      if (isKeyRefused(error)) noteKey(w, choice.instanceId, true);
      // A turn that was stopped must not go on with a backup. `BrokeOff` also passes straight
      // through, as it ends the turn and not just this choice.
      turn.signal.throwIfAborted();
      if (error instanceof BrokeOff) throw error;
      reportModel({ w, botId }, choice, error);
      // What the maker says concerns whoever has the account.
      if (loan) reason = phrase(turn.w, LENT_IS_SILENT);
      // Of a backup that is gone too nobody needs to hear.
      else if (!reason || findModel(w, choice)) reason = sayFailure(w, choice, error);
    }
  }
  // If the chosen model is busy and its backup no longer exists, the reason is still that of the
  // chosen one.
  throw new BrokeOff(reason);
}

/**
 * Tells by its wording whether a refusal is about the model's thoughts: "missing
 * thought_signature" matches, in whatever case it is written.
 */
const aboutThoughts =
  /reasoning_content|thought.?signature|`thinking`|encrypted.?content|'reasoning'/i;

/** Some models forget that the user has not seen what came of their last step. */
const SILENT = 'You have written nothing since your last step. Answer the user now.';

interface Known extends ModelOption {
  /** Whose server it is. */
  home: Workspace;
  contextWindow: number;
  protocol: Protocol;
  takesPdfs: boolean;
}

/**
 * Serves one choice within one turn. A backup gets its own, so its circles are counted from the
 * start.
 */
class Conversation {
  private readonly refused: Refused;
  private readonly circles = new Circles();
  private readonly briefing: Briefing;

  constructor(
    private readonly turn: Turn,
    private readonly model: LanguageModel,
    private readonly choice: ModelSelection,
    private readonly option: Known,
    private readonly tools: Toolbox,
    private readonly purse: Purse,
    private readonly wait: WaitForModel,
  ) {
    // The briefing and `Refused` are handed the same object. Refusals in it whose time has run out
    // are already dropped by `measuredOf`, while the scale and the refused tools remain.
    const measured = measuredOf(option.home, choice);
    const ask = (prompt: string) => this.sumUp(prompt);
    this.briefing = new Briefing(turn, { ...option, choice, measured, ask });
    this.refused = new Refused(measured, () => turn.w.clock.now(), option.lacks);
  }

  async answer(questionId?: string): Promise<Answer> {
    const { turn, tools, circles, refused, option, choice } = this;
    // Calls that waited for the answer to a question run before the first request. If they end the
    // turn, the model is not asked at all.
    const waiting = questionId ? findNext(turn, questionId) : [];
    const next = waiting.length > 0 && (await runCalls({ turn, tools, circles }, waiting));
    if (next) return next;
    const { effort } = readWishes(option, choice);
    for (const notice of refused.remind(effort, tools.describe())) sayOnce(turn, notice);
    // `faulty` adds up over the whole answer and is not reset by a good call. The reminder, too,
    // is given only once.
    let [done, faulty, isReminded] = [0, 0, false];
    let notes: string[] = [];
    // Checked between requests: with 249 calls done, another five still run, and then the loop
    // ends. A round with faults alone does not raise `done`; the limit on faults ends such a
    // series.
    while (done < MAX_CALLS) {
      const { text, calls, faults } = await this.speak(notes);
      if (calls.length === 0 && faults.length === 0) {
        // Held requests come first, so they end the turn even if the model wrote nothing.
        const held = askForHeld(turn);
        if (held) return held;
        if (text.trim()) return { text: '' };
        const last = readBranch(turn.w, turn.threadId).at(-1);
        // Silence is forgiven once, and only right after a step. In any other case it is a
        // failure, so that a backup can take over.
        if (isReminded || !last?.call) throw new ModelFailure('The model gave no answer.');
        isReminded = true;
        notes = [SILENT];
        continue;
      }
      turn.endMessage();
      faulty += faults.length;
      if (faulty > MAX_FAULTS) {
        throw new ModelFailure('The model does not get its tools right. Try a larger one.');
      }
      done += calls.length;
      const end = await runCalls({ turn, tools, circles }, calls);
      if (end) return end;
      // Replaces the earlier notes, so each is given to one round only.
      notes = [...faults, ...circles.warn()];
    }
    throw new ModelFailure('The bot ran in circles with its tools, so I stopped it.');
  }

  /** One request, sent again while its server is busy, and with less when that refuses something. */
  private async speak(notes: string[]): Promise<Heard> {
    const { turn, refused } = this;
    while (true) {
      // All of this is repeated for each attempt: a refusal may have changed what goes along, and
      // a new `Heard` keeps the remains of a failed attempt out of the next.
      turn.takeUpAdded();
      const heard = new Heard(turn, this.tools, this.choice);
      const beside = this.beside(notes);
      const { system, messages } = await this.briefing.write(beside);
      sayLeftOut(turn);
      const sent = { system, messages: refused.withoutPictures(messages), ...beside };
      try {
        await this.request(sent, heard);
        this.wait.end();
        return heard;
      } catch (error) {
        turn.signal.throwIfAborted();
        // The order matters: first a smaller or differently written conversation, then leaving out
        // what was refused, and only then waiting. Once text has arrived, the request is not
        // repeated after a wait; the error goes on to `modelAnswer`.
        if (await this.canTellLess(error, beside)) continue;
        const notice = refused.learn(error, sent);
        if (notice) sayOnce(turn, notice);
        else if (heard.text || !(await this.wait.pause(error))) throw error;
      }
    }
  }

  /** What goes along with the conversation, without what its server has refused. */
  private beside(notes: string[]) {
    const { refused, tools, option, choice } = this;
    const { effort } = readWishes(option, choice);
    // PDFs need both: the server must be able to take them and must not have refused them. A
    // refused effort becomes undefined, so the request is sent without it.
    return {
      tools: refused.withoutTools(tools.describe()),
      silent: tools.note,
      notes,
      eyes: {
        seesPictures: refused.takes('pictures'),
        opensPdfs: refused.takes('pdfs') && option.takesPdfs,
        protocol: option.protocol,
      },
      effort: refused.takes('effort') ? effort : undefined,
    };
  }

  private async request({ system, messages, tools, effort }: Sent, heard: Heard): Promise<void> {
    const { turn, model, choice, purse } = this;
    const input = countTokens(system.content + JSON.stringify(tools)) + countMessages(messages);
    // Asked before anything is sent. If it throws, the block below that pays or keeps is not
    // reached.
    await purse.needMoney(choice, input);
    // The library must not retry by itself, since `speak` decides whether to wait or to change the
    // request. An empty set of tools is left out altogether.
    const { fullStream } = streamText({
      model,
      messages,
      system,
      tools: Object.keys(tools).length > 0 ? tools : undefined,
      providerOptions: wishFor(effort),
      abortSignal: turn.signal,
      maxRetries: 0,
      // Each failure comes through the stream as well.
      onError: () => {},
    });
    try {
      await heard.listen(fullStream);
      // Reached only when the stream was heard to its end, so a broken one teaches the briefing no
      // count.
      this.briefing.hear(heard.usage.inputTokens);
    } finally {
      // A maker counts what it was sent, also when nobody waits for the end.
      if (heard.hasBegun || turn.signal.aborted) {
        purse.pay(choice, heard.usage, { input, output: countTokens(heard.written) });
      } else purse.keep();
    }
  }

  /** A server may count more than we do, or refuse the thoughts of its own model. */
  private async canTellLess(error: unknown, beside: Beside): Promise<boolean> {
    // An error without a message becomes the string "undefined", which matches none of the
    // patterns.
    const said = APICallError.isInstance(error) ? error.responseBody : asFields(error).message;
    const reason = String(said);
    // A conversation that is too long is settled here, even if the refusal mentions thoughts as
    // well.
    if (isTooLong(error)) return this.briefing.makeSmaller(reason, beside);
    return aboutThoughts.test(reason) && this.briefing.heedThoughts(reason);
  }

  /**
   * Lets the same model sum up text for the briefing, from the same purse. The request is not
   * streamed and holds the prompt alone, without system text or tools.
   */
  private async sumUp(prompt: string): Promise<string> {
    const { turn, model, choice, purse } = this;
    return payFor(purse, choice, prompt, () =>
      generateText({ model, prompt, abortSignal: turn.signal }),
    );
  }
}

/**
 * Derived from both sources, so a field added to either reaches `request` with its type.
 */
type Sent = Awaited<ReturnType<Briefing['write']>> & ReturnType<Conversation['beside']>;
