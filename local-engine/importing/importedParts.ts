import type { ImportContents } from '../../src/engine/migration/importContents';
import { noteReceived } from '../base/database/importedTexts';
import type { Workspace } from '../context';
import { findBot } from '../workspaces/bots/bots';

/** The bot that receives the texts of an agent. */
export interface PartReceiver {
  botId: string;
  /** The name of the other assistant, as it appears in the names of notes. */
  maker: string;
  contents: ImportContents;
}

/** Whether the bot has received a text before, whatever has become of it since. */
export const hasReceived = ({ db, accountId }: Workspace, botId: string, hash: string): boolean =>
  db.first(
    'SELECT 1 FROM importedParts WHERE accountId = ? AND botId = ? AND hash = ?',
    ...[accountId, botId, hash],
  ) !== undefined;

/** Call this in the step that stores the text, so that an interrupted import can be continued. */
export const notePart = ({ db, accountId }: Workspace, botId: string, hash: string): void =>
  noteReceived(db, { accountId, botId }, hash);

/** Does the work in its steps, and ends it early if the user deletes the bot. */
export function* whileBotExists<Result>(
  w: Workspace,
  botId: string,
  work: Generator<void, Result>,
): Generator<void, Result | undefined> {
  while (findBot(w, botId)) {
    const { done, value } = work.next();
    if (done) return value;
    yield;
  }
  return undefined;
}
