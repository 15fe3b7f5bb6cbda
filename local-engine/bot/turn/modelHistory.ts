import type { ModelMessage, UserContent } from 'ai';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { createPacer } from '../../base/letOthersPass';
import { languageOf } from '../../base/texts/language';
import { timeZoneOf } from '../../base/texts/timeZone';
import type { Workspace } from '../../context';
import type { AttachmentRecord, MessageRecord } from '../../wire';
import { translateSeedMessage } from '../../workspaces/seed/translateSeedTexts';
import { parseAttachments, withoutAttachmentTags } from '../../workspaces/threads/attachments';
import { findMessage, getAuthorName, isByOtherPerson } from '../../workspaces/threads/messages';
import { isEngineNotice, isModelMessage } from '../../workspaces/threads/modelMessages';
import { listStoppedAnswers } from '../../workspaces/threads/stoppedAnswers';
import { findApprovedCalls, orderInterruptedAnswers } from '../../workspaces/threads/threadContext';
import { requireThread } from '../../workspaces/threads/threads';
import { formatCalledSkill } from '../tools/skills';
import { describeDecision } from './describeDecision';
import { formatFile, makeOmittedPicture, type SupportedInputs, type UserPart } from './formatFile';
import type { ReasoningMode } from './learnedLimits';
import { makeNewsMessage } from './news';
import { formatNote, makeNote, wrapInTag } from './notes';
import { findOmittedPictures, getPictures } from './omittedPictures';
import { findPendingCalls, makeSkippedCall } from './pendingCalls';
import { shorten } from './shorten';
import { takeFirstTokens } from './tokens';
import { buildToolMessages, formatResult, type ToolStep } from './toolCallMessages';

/** The model for which the conversation is converted. */
export interface HistoryReader {
  inputs: SupportedInputs;
  /** The context window, in tokens. */
  window: number;
  /** The bot that answers. Needed in rooms, whose threads belong to no single bot. */
  botId?: string;
  /** The key under which the reasoning of the model is stored. */
  model: string;
  thoughts: ReasoningMode;
}

/** A stored message and the messages that the model receives for it. */
export interface HistoryEntry {
  message: MessageRecord;
  modelMessages: ModelMessage[];
}

const MAX_QUOTE_LENGTH = 500;
const MAX_PRACTICE_LENGTH = 300;
const MINUTE = 60_000;
/**
 * Matches the message that the "Continue" button below a stopped answer sends, in English and
 * Russian.
 */
const continuePattern = /continue from where you stopped|с того места, где остановил/i;
/** The largest share of the context window for each part of a single message. */
const MAX_SHARE = { message: 1 / 2, files: 1 / 3, result: 1 / 8 };

interface TimeFormats {
  day: Intl.DateTimeFormat;
  time: Intl.DateTimeFormat;
}

/** By time zone. Creating a format takes longer than all that it does for one request. */
const timeFormats = new Map<string, TimeFormats>();

function getTimeFormats(timeZone: string): TimeFormats {
  const formats = timeFormats.get(timeZone) ?? {
    day: new Intl.DateTimeFormat('en-GB', { timeZone, dateStyle: 'full' }),
    time: new Intl.DateTimeFormat('en-GB', { timeZone, timeStyle: 'short' }),
  };
  timeFormats.set(timeZone, formats);
  return formats;
}

/**
 * Converts the messages of a branch for a model. The result for a message never changes later,
 * because providers only cache a request up to the first difference.
 */
class HistoryBuilder {
  private readonly done: Set<MessageRecord>;
  private readonly stopped: Map<string, string>;
  private readonly omittedPictures: Set<AttachmentRecord>;
  /**
   * Tool calls that never ran, because the user was asked first. The key is the message with the
   * question.
   */
  private readonly skippedCalls = new Map<MessageRecord, MessageRecord[]>();
  /** All steps that belong to one response of a model. They are sent together. */
  private readonly answers = new Map<string, MessageRecord[]>();
  private readonly botId: string;
  private readonly formats: TimeFormats;
  private lastTime = { at: 0, day: '' };
  private lastStopped: { text: string; afterId: string } | null = null;

  constructor(
    private readonly w: Workspace,
    private readonly threadId: string,
    private readonly branch: MessageRecord[],
    private readonly reader: HistoryReader,
  ) {
    this.botId = reader.botId ?? requireThread(w, threadId).botId;
    this.formats = getTimeFormats(timeZoneOf(w));
    this.done = findApprovedCalls(branch.filter(({ card, heardBy }) => !card || heardBy)).done;
    this.stopped = new Map(
      listStoppedAnswers(w, threadId, branch)
        .filter(({ botId }) => botId === this.botId)
        .map(({ afterId, text }) => [afterId, text]),
    );
    this.omittedPictures = findOmittedPictures(w, branch, reader.window, reader.inputs.maxPictures);
    for (const [question, calls] of findPendingCalls(branch)) {
      this.skippedCalls.set(
        question,
        calls.map((call) => makeSkippedCall(question, call)),
      );
    }
    for (const message of branch.flatMap((one) => [one, ...this.getSkippedCalls(one)])) {
      const { call } = message;
      if (!call || this.done.has(message)) continue;
      const answer = call.thought?.answer ?? message.id;
      this.answers.set(answer, [...(this.answers.get(answer) ?? []), message]);
    }
  }

  async build(): Promise<HistoryEntry[]> {
    const entries: HistoryEntry[] = [];
    const pace = createPacer();
    for (const message of this.branch) {
      await pace();
      const modelMessages =
        message.role === 'user'
          ? await this.formatUserMessage(message)
          : await this.formatBotMessage(message);
      for (const one of this.getSkippedCalls(message))
        modelMessages.push(...(await this.formatBotMessage(one)));
      const unfinished = this.stopped.get(message.id);
      if (unfinished) {
        this.lastStopped = { text: unfinished, afterId: message.id };
        modelMessages.push({ role: 'assistant', content: unfinished });
        modelMessages.push(makeNote('The user stopped this answer here'));
      }
      const { before, after } = message.told?.[this.botId] ?? {};
      if (before) modelMessages.unshift(makeNewsMessage(before, this.reader.window));
      if (after) modelMessages.push(makeNewsMessage(after, this.reader.window));
      entries.push({ message, modelMessages });
    }
    return entries;
  }

  private getSkippedCalls = (question: MessageRecord) => this.skippedCalls.get(question) ?? [];

  /**
   * Returns the time of a message, or an empty string if it is impossible, or shortly after a
   * message that already shows it. The current time is never sent, because it would change earlier
   * messages.
   */
  private formatTime({ at }: MessageRecord, pause: number): string {
    if (!isUsableTime(at) || at - this.lastTime.at < pause) return '';
    const day = this.formats.day.format(at);
    const isNew = day !== this.lastTime.day;
    this.lastTime = { at, day };
    return `[It is ${isNew ? `${day}, ` : ''}${this.formats.time.format(at)}]\n`;
  }

  private async formatUserMessage(message: MessageRecord): Promise<ModelMessage[]> {
    const { w, reader } = this;
    const words = withoutAttachmentTags(message.text);
    const shown = takeFirstTokens(words, reader.window * MAX_SHARE.message);
    const omitted = words.length - shown.length;
    const cut = omitted > 0 ? `\n[… ${omitted} more characters do not fit: tell the user]` : '';
    const skill = formatCalledSkill({ w, botId: this.botId, threadId: this.threadId }, words);
    const isOthers = isByOtherPerson(w, message);
    const said = isOthers ? wrapInTag('message', shown) : shown;
    const text =
      `${this.formatTime(message, MINUTE)}${said}${cut}${skill && `\n\n${skill}`}`.trim();
    // `attachments` still lists files that were deleted later. Messages in rooms have no such
    // list, but their text names the files.
    const files = await this.formatFiles(message.attachments ?? parseAttachments(w, message.text));
    const content: UserContent =
      files.length === 0 ? text : [...(text ? [{ type: 'text' as const, text }] : []), ...files];
    const others = isOthers
      ? [
          makeNote(
            `${getAuthorName(w, message)}, who lends you, said this before you came to the user`,
          ),
        ]
      : [];
    const references = [
      ...this.formatQuotedMessage(message),
      ...this.formatContinuedAnswer(message),
    ];
    return [...references, ...others, { role: 'user', content }];
  }

  /**
   * Names the stopped answer that the user wants to continue, if other messages were written
   * since.
   */
  private formatContinuedAnswer({ text, parentId }: MessageRecord): ModelMessage[] {
    const { lastStopped } = this;
    if (!lastStopped || lastStopped.afterId === parentId || !continuePattern.test(text)) return [];
    const end = lastStopped.text.slice(-MAX_QUOTE_LENGTH).trim();
    return [makeNote(`The user means your answer that was stopped and that ended with: ${end}`)];
  }

  private async formatFiles(attachments: AttachmentRecord[]): Promise<UserPart[]> {
    const { w, reader } = this;
    const maxTokens = (reader.window * MAX_SHARE.files) / Math.max(1, attachments.length);
    const show = async (one: AttachmentRecord): Promise<UserPart> =>
      this.omittedPictures.has(one)
        ? makeOmittedPicture(one.name)
        : formatFile(w, one, { inputs: reader.inputs, maxTokens });
    return Promise.all(attachments.map(show));
  }

  /** Quotes the message to which the user replies, unless it is the one directly above. */
  private formatQuotedMessage({ replyToId, parentId }: MessageRecord): ModelMessage[] {
    if (!replyToId || replyToId === parentId) return [];
    const answered = findMessage(this.w, this.threadId, replyToId);
    const words = withoutAttachmentTags(answered?.text ?? '').trim();
    if (!answered || !words) return [];
    const whose = answered.role === 'user' ? 'their own earlier message' : 'this message of yours';
    return [makeNote(`The user refers to ${whose}: ${shorten(words, MAX_QUOTE_LENGTH)}`)];
  }

  private async formatBotMessage(message: MessageRecord): Promise<ModelMessage[]> {
    const { kind, call, from, text } = message;
    if (from && text) {
      return [makeNote(`The bot ${from.name} asks you:`, wrapInTag('request', text))];
    }
    const said = kind === 'activity' ? [] : this.formatBotText(message);
    const steps = call && this.answers.get(call.thought?.answer ?? message.id);
    if (steps?.[0] === message) {
      said.push(
        ...buildToolMessages(
          steps.map((step) => this.step(step)),
          this.reader,
        ),
      );
    }
    const outcome = call ? null : describeDecision(message);
    if (outcome) said.push(makeNote(outcome));
    return [...said, ...(await this.pictures(message))];
  }

  /**
   * Returns the text of a bot message. Only text of a model has the role of the assistant:
   * otherwise the model would imitate the style of the practice bot and of the engine's notices.
   */
  private formatBotText(stored: MessageRecord): ModelMessage[] {
    // The introduction mentions the practice bot only if no model is connected.
    const message = translateSeedMessage(languageOf(this.w), stored, () => false);
    const { text, notice = '', isPractice } = message;
    const words = text.slice(notice.length).trim();
    // Messages with a link to a confirmation are left out, because models imitate such links.
    if (!words || isEngineNotice(message)) return [];
    if (isModelMessage(message)) return [{ role: 'assistant', content: words }];
    if (message.automation) {
      const shown = takeFirstTokens(words, this.reader.window * MAX_SHARE.message);
      return [makeNote('At the planned time you reminded the user:', wrapInTag('reminder', shown))];
    }
    const who = isPractice ? 'A practice bot without a model answered' : 'The user was shown';
    return [makeNote(`${who}: ${shorten(words, MAX_PRACTICE_LENGTH)}`)];
  }

  private step(message: MessageRecord): ToolStep {
    const call = message.call as NonNullable<MessageRecord['call']>;
    const { id, kind, tool } = message;
    if (kind !== 'activity') return { id, call, result: describeDecision(message) ?? 'Done.' };
    const result = formatResult(message, this.reader.window * MAX_SHARE.result);
    return { id, call, part: tool?.part, result: this.formatTime(message, 10 * MINUTE) + result };
  }

  /** Tool results cannot contain pictures, so the pictures follow in a message of their own. */
  private async pictures(message: MessageRecord): Promise<ModelMessage[]> {
    const pictures = getPictures(message);
    const parts = pictures.map(async (picture): Promise<UserPart[]> => {
      const text = formatNote(`The picture ${picture.name} that came from the tool`);
      const shown = await this.formatFiles([picture]);
      return this.omittedPictures.has(picture) ? shown : [{ type: 'text', text }, ...shown];
    });
    const content = (await Promise.all(parts)).flat();
    return content.length > 0 ? [{ role: 'user', content }] : [];
  }
}

/** Converts a branch into messages for a model. */
export const buildHistory = (
  w: Workspace,
  threadId: string,
  branch: MessageRecord[],
  reader: HistoryReader,
): Promise<HistoryEntry[]> =>
  new HistoryBuilder(w, threadId, orderInterruptedAnswers(branch), reader).build();
