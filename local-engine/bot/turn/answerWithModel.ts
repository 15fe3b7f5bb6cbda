/*
 * Produces the answer of one turn by asking the selected model and, if it fails, its fallback
 * models in order. Each attempt opens a model with its tools and budget and gives them to a
 * conversation object. That object asks for a response, runs the tool calls in it and asks again,
 * until a text comes without calls or a tool run ends the turn. A rejected request is rebuilt with
 * less content or repeated after a wait, as long as one of these can help. Errors beyond that lead
 * to the next model, unless the turn itself was aborted.
 */
import { APICallError, generateText, type LanguageModel, streamText } from 'ai';
import { createPacer } from '../../base/letOthersPass';
import { shareThread } from '../../base/shareThread';
import type { Workspace } from '../../context';
import { saveKeyState } from '../../integrations/models/keyChecks';
import { resolveModelSelection } from '../../integrations/models/modelEfforts';
import {
  isContextTooLong,
  isKeyRejected,
  isRequestTooLarge,
  ModelError,
  readReason,
} from '../../integrations/models/modelErrors';
import { modelSelectionOf } from '../../integrations/models/modelSelection';
import type { ModelOption } from '../../integrations/models/modelServer';
import { effortOption, type Protocol } from '../../integrations/models/protocols';
import { findModel } from '../../integrations/models/providers';
import { TurnAborted } from '../../integrations/models/turnErrors';
import { LentBudget } from '../../sharing/lentBudget';
import type { ModelSelection } from '../../wire';
import { requireBot } from '../../workspaces/bots/bots';
import { isLentModel } from '../../workspaces/bots/lentModelId';
import { readBranch } from '../../workspaces/threads/threadContext';
import { reportModelFailure } from '../routineRuns/reportModelProblems';
import { Toolbox } from '../tools/toolbox';
import { addNoticeOnce } from './addNoticeOnce';
import { generateWithBudget, type TurnBudget, type TurnCause, WorkspaceBudget } from './budget';
import {
  formatFallbackNotice,
  formatForeignModelFailure,
  formatModelFailure,
} from './formatModelFailure';
import { readLearnedLimits } from './learnedLimits';
import { LoopGuard } from './loopGuard';
import { mergeMessages } from './mergeMessages';
import { countAllTokens } from './messageTokens';
import { ModelResponse } from './modelResponse';
import { MAX_WAIT_SECONDS, ModelRetry } from './modelRetry';
import { noticeSkippedFiles } from './noticeSkippedFiles';
import { findCallsToResume, isSaid } from './pendingCalls';
import { pickEffort } from './pickEffort';
import { PromptBuilder, type PromptExtras } from './promptBuilder';
import { runToolCalls } from './runToolCalls';
import { openSelectedModel } from './selectedModel';
import { countTokens } from './tokens';
import type { Answer, Turn } from './turn';
import { resolveModel } from './turnResources';
import { UnsupportedFeatures } from './unsupportedFeatures';

/**
 * A safety limit for a single answer: a bot with more tool calls is most likely stuck in a loop.
 */
const MAX_CALLS = 250;
/** The number of responses in a row whose tool calls are all invalid, before the answer fails. */
const MAX_FAULTY_RESPONSES = 4;

/** Answers with the selected model, or with its fallback models in order if it fails. */
export async function answerWithModel(turn: Turn, cause: TurnCause = {}): Promise<Answer> {
  // One budget object serves all models of the turn that are neither lent nor hosted.
  const ownBudget = new WorkspaceBudget(turn, cause);
  const chosen = modelSelectionOf(turn);
  const isLent = isLentModel(chosen);
  // This stands before the loop, so an error thrown here ends the turn and does not lead to a
  // fallback model.
  if (!isLent) ownBudget.requireBudget();
  // The instructions of a lent bot must not be sent to another model.
  const backups = isLent ? [] : (requireBot(turn.w, turn.botId).settings.fallback ?? []);
  // Only the chosen model gets an effort picked for this turn. The fallback models are used as
  // they are configured.
  const choices = [await pickEffort(turn, chosen), ...backups];
  // Empty as long as no model has failed. Later it holds the explanation for the user, both for
  // the notice before a fallback answer and for the final failure.
  let reason = '';
  for (const selection of choices) {
    const { w, botId, choice, loan, isHosted } = resolveModel(turn, selection);
    const lentBudget = loan && new LentBudget(turn, loan);
    // A hosted model is paid from a budget of the host, which also receives the budget of the loan
    // if there is one. Otherwise a loan comes before the workspace's own budget.
    const budget = isHosted
      ? w.callbacks.openHostBudget(turn, { w, botId }, lentBudget)
      : (lentBudget ?? ownBudget);
    try {
      const { model, option, ...server } = await openSelectedModel(w, choice);
      // The notice waits until the next model could be opened, so it does not announce one that is
      // unavailable. Storing the draft first keeps the notice apart from what the failed model has
      // written.
      if (reason) {
        turn.storeDraft();
        turn.draft.addNotice(formatFallbackNotice(turn.w, reason, option.label));
      }
      // What follows, up to the request, takes much longer than storing a message.
      await shareThread();
      const tools = await Toolbox.open(turn, server.contextWindow);
      const selected = { ...option, ...server, workspace: w, selection };
      // Compares the objects themselves. Without fallback models the chosen one is the last, so it
      // gets the longer wait that applies when nobody else can answer.
      const isLast = selection === choices.at(-1);
      const maxWait = isLast ? MAX_WAIT_SECONDS.alone : MAX_WAIT_SECONDS.withBackup;
      const retry = new ModelRetry(turn, maxWait, isLast && cause.isUnattended === true);
      const conversation = new ModelConversation(
        turn,
        model,
        choice,
        selected,
        tools,
        budget,
        retry,
      );
      const answer = await conversation.answer(cause.questionId);
      saveKeyState(w, choice.instanceId, false);
      return answer;
    } catch (error) {
      // Recorded before the check for an abort, so a rejected key is remembered even if the user
      // stops the turn at that moment.
      if (isKeyRejected(error)) saveKeyState(w, choice.instanceId, true);
      // A stopped turn also makes the request fail. Without this check the stop would be reported
      // as a failure of the model, and the next model would start to answer.
      turn.signal.throwIfAborted();
      if (error instanceof TurnAborted) throw error;
      reportModelFailure({ w, botId }, choice, error);
      // For a lent or hosted model the user gets a general text, which is built without the error
      // itself.
      if (loan || isHosted) reason = formatForeignModelFailure(turn.w, isHosted);
      // If a fallback model is no longer connected, the first error is more useful to the user.
      else if (!reason || findModel(w, choice)) reason = formatModelFailure(w, choice, error);
    }
  }
  // Reached when each choice has failed. There is at least one choice, so the loop has run and
  // left its reason.
  throw new TurnAborted(reason);
}

/**
 * Matches complaints about the reasoning parts of a prompt, in any case of letters. The dot
 * accepts a separator or none, as in thought_signature and thoughtSignature. The words thinking
 * and reasoning count only in the given quotes, because alone they would match too many other
 * errors.
 */
const reasoningErrorPattern =
  /reasoning_content|thought.?signature|`thinking`|encrypted.?content|'reasoning'/i;

/** Some models forget that the user does not see tool results. */
const NO_TEXT_NOTE = 'You have written nothing since your last step. Answer the user now.';

interface SelectedModel extends ModelOption {
  /** The workspace that has connected the model. */
  workspace: Workspace;
  /** The model as it was selected for this turn. */
  selection: ModelSelection;
  contextWindow: number;
  protocol: Protocol;
  takesPdfs: boolean;
}

/**
 * Lives for one model within one turn. A fallback model gets a new object, so warnings about
 * repeated calls start from nothing.
 */
class ModelConversation {
  private readonly unsupported: UnsupportedFeatures;
  private readonly loopGuard = new LoopGuard();
  private readonly promptBuilder: PromptBuilder;

  constructor(
    private readonly turn: Turn,
    private readonly model: LanguageModel,
    private readonly choice: ModelSelection,
    private readonly option: SelectedModel,
    private readonly tools: Toolbox,
    private readonly budget: TurnBudget,
    private readonly retry: ModelRetry,
  ) {
    // The same limits go to the prompt builder and to the record of unsupported features, so both
    // start from what is known about this server.
    const limits = readLearnedLimits(option.workspace, choice);
    // Lets the prompt builder ask this same model for a summary, which is charged to the same
    // budget.
    const ask = (prompt: string) => this.summarize(prompt);
    this.promptBuilder = new PromptBuilder(turn, { ...option, choice, limits, ask });
    this.unsupported = new UnsupportedFeatures(limits, () => turn.w.clock.now(), option.lacks);
  }

  /**
   * With the id of a question, the turn continues after a decision of the user: the calls that
   * waited for it run first, and the model is asked afterwards. If running them ends the turn, no
   * request is sent.
   */
  async answer(questionId?: string): Promise<Answer> {
    const { turn, tools, loopGuard, unsupported, option, choice } = this;
    const waiting = questionId ? findCallsToResume(turn, questionId) : [];
    const next = waiting.length > 0 && (await runToolCalls({ turn, tools, loopGuard }, waiting));
    if (next) return next;
    const { effort } = resolveModelSelection(option, choice);
    for (const notice of unsupported.getNotices(effort, tools.describe()))
      addNoticeOnce(turn, notice);
    // The reminder is given once per answer, as its flag is not set back. The notes are replaced
    // after each response, so a warning does not stay in later requests.
    let [done, faulty, isReminded] = [0, 0, false];
    let notes: string[] = [];
    // The limit is checked between responses, not within one. With 249 calls done, a response with
    // three more is still carried out and brings the count to 252.
    while (done < MAX_CALLS) {
      turn.w.browsers.find(turn.botId)?.findTab(turn.threadId)?.markSeen();
      const { text, calls, callErrors } = await this.requestResponse(notes);
      if (calls.length === 0 && callErrors.length === 0) {
        // White space alone is no answer. The returned text is empty because the response was
        // already read into the turn while it arrived.
        if (text.trim()) return { text: '' };
        const branch = readBranch(turn.w, turn.threadId);
        // A turn that continues after a decision may have no message of its own yet.
        const last = branch.findLast(({ turnId }) => turnId === turn.id) ?? branch.findLast(isSaid);
        // An empty response fails at once, unless the last step was a tool call. Then the model
        // gets one reminder, and a second empty response fails.
        if (isReminded || !last?.call) throw new ModelError('The model gave no answer.');
        isReminded = true;
        notes = [NO_TEXT_NOTE];
        continue;
      }
      // Stores the text before the tools run, so that it comes before their activity in the
      // thread.
      turn.storeDraft();
      // A single valid call sets the count back to 0, even beside invalid ones. Several invalid
      // calls in one response add only 1.
      faulty = calls.length > 0 ? 0 : faulty + 1;
      if (faulty === MAX_FAULTY_RESPONSES) {
        throw new ModelError("The model can't handle its tools. Try a larger one.");
      }
      done += calls.length;
      const end = await runToolCalls({ turn, tools, loopGuard }, calls);
      if (end) return end;
      // The set removes duplicates, so five calls with the same error give the model one note.
      notes = [...new Set([...callErrors, ...loopGuard.getWarnings()])];
    }
    const text = 'The bot was not finished after {count} steps, so I stopped it.';
    throw new ModelError(text, { count: MAX_CALLS });
  }

  /**
   * Sends one request. It is repeated while the server is busy, and with less content if the
   * server rejects a part of it.
   */
  private async requestResponse(notes: string[]): Promise<ModelResponse> {
    const { turn, unsupported } = this;
    while (true) {
      // Each attempt gets a new response object, so nothing from a rejected attempt is mixed into
      // the next one.
      const response = new ModelResponse(turn, this.tools, this.choice);
      const pace = createPacer();
      // Computed again for each attempt, because the last error may have shown that the server
      // does not take some of it.
      const beside = this.extras(notes);
      await pace();
      const { system, messages } = await this.promptBuilder.build(beside);
      await pace();
      const sent = { system, messages, ...beside };
      try {
        await this.streamResponse(sent, response);
        this.retry.reset();
        return response;
      } catch (error) {
        turn.signal.throwIfAborted();
        // What the user has read would be written a second time.
        if (response.text) throw error;
        // The remedies go from specific to general: drop files, reduce the prompt, leave out a
        // feature. Each of them changes the request, so it is sent again at once.
        if (unsupported.limitFiles(error, messages)) continue;
        if (await this.canReducePrompt(error, beside)) continue;
        const notices = unsupported.learnFromError(error, sent);
        for (const notice of notices ?? []) addNoticeOnce(turn, notice);
        // An empty list also means that something was learned, only without a notice for the user.
        // Undefined means that the error explained nothing.
        if (notices) continue;
        // Nothing in the request could be improved, so it is repeated unchanged after a wait. If
        // waiting is not worthwhile either, the error goes up and the next model gets its turn.
        if (!(await this.retry.waitToRetry(error))) throw error;
      }
    }
  }

  /**
   * Returns the parts of the request besides the conversation, without those that the server has
   * rejected.
   */
  private extras(notes: string[]) {
    const { unsupported, tools, option, choice } = this;
    const { effort } = resolveModelSelection(option, choice);
    return {
      tools: unsupported.withoutTools(tools.describe()),
      unavailableServices: tools.note,
      notes,
      inputs: {
        seesPictures: unsupported.supports('pictures'),
        opensPdfs: unsupported.supports('pdfs') && option.takesPdfs,
        protocol: option.protocol,
        refused: unsupported.files.list(),
        maxPictures: unsupported.maxPictures,
      },
      effort: unsupported.supports('effort') ? effort : undefined,
    };
  }

  private async streamResponse(
    { system, messages, tools, effort }: Sent,
    response: ModelResponse,
  ): Promise<void> {
    const { turn, model, choice, budget } = this;
    // An estimate, needed before the request because the server reports its own count only
    // afterwards. The descriptions of the tools count as well, since they are sent each time.
    const input = countTokens(system.content + JSON.stringify(tools)) + countAllTokens(messages);
    await budget.requireBudget(choice, input);
    // If the server refuses a system prompt, its text is sent as the first user message. The
    // library must not retry by itself, because requestResponse decides whether and in which form
    // a request is repeated. An empty set of tools is left out altogether.
    const { fullStream } = streamText({
      model,
      ...(this.unsupported.supports('system')
        ? { system, messages }
        : { messages: mergeMessages([{ role: 'user', content: system.content }, ...messages]) }),
      tools: Object.keys(tools).length > 0 ? tools : undefined,
      providerOptions: effortOption(effort),
      abortSignal: turn.signal,
      maxRetries: 0,
      // Errors also arrive through the stream, where they are handled.
      onError: () => {},
    });
    try {
      await response.readStream(fullStream, () => {
        this.unsupported.learnFromResponse();
        noticeSkippedFiles(turn, messages, this.unsupported.files);
      });
      // Reached only if the stream was read without an error, so an incomplete response teaches
      // nothing about the size of the prompt.
      this.promptBuilder.learnFromUsage(response.usage.inputTokens);
    } finally {
      // Providers also charge for requests that were stopped early.
      if (response.hasStarted || turn.signal.aborted) {
        // The estimates go along with the reported usage, which can be missing after an early
        // stop. A request that was refused before it started is released instead of charged.
        budget.charge(choice, response.usage, { input, output: countTokens(response.rawText) });
      } else budget.release();
    }
  }

  /**
   * Reduces the prompt if the server has rejected its length or its reasoning parts. Returns
   * whether to try again.
   */
  private async canReducePrompt(error: unknown, beside: PromptExtras): Promise<boolean> {
    // Errors that did not come from the server's answer give an empty reason, which the pattern
    // below does not match.
    const reason = APICallError.isInstance(error) ? readReason(error) : '';
    // For a prompt that is too long, the result of shrinking decides alone. If it cannot get
    // shorter, the same request is not tried again for this reason.
    if (isContextTooLong(error) || isRequestTooLarge(error))
      return this.promptBuilder.shrink(reason, beside);
    return reasoningErrorPattern.test(reason) && this.promptBuilder.adaptReasoning(reason);
  }

  /**
   * Stops with the turn, as it uses the same signal. It goes through the budget too, so a summary
   * cannot be made at no cost.
   */
  private async summarize(prompt: string): Promise<string> {
    const { turn, model, choice, budget } = this;
    return generateWithBudget(budget, choice, prompt, () =>
      generateText({ model, prompt, abortSignal: turn.signal }),
    );
  }
}

/**
 * Derived from the two methods that produce the parts, so a field added to either of them is
 * available here without a second declaration.
 */
type Sent = Awaited<ReturnType<PromptBuilder['build']>> & ReturnType<ModelConversation['extras']>;
