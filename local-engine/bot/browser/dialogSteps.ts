import type { Dialog } from 'playwright-core';
import type { Fields } from '../../base/http/input';
import { newId } from '../../base/ids';
import { getDialogText } from '../../integrations/browser/browserEvents';
import { isSensitiveLabel } from '../../integrations/browser/sensitiveLabels';
import type { Tab } from '../../integrations/browser/tab';
import type { Turn } from '../turn/turn';
import { isAlreadyAgreed } from './agreedQuestion';
import type { PageStep } from './browserApprovals';
import { look } from './pageSteps';
import { listReceivers } from './pressDetails';
import { isLeaveQuestion } from './runOnPage';

/** Whether a page only asks once more about what the user has just agreed to. */
export const isAgreedQuestion = (
  { agreed }: Tab,
  { id }: Turn,
  question: Parameters<typeof isAlreadyAgreed>[0],
): boolean => agreed?.isDone === true && agreed.turnId === id && isAlreadyAgreed(question, agreed);

const ids = new WeakMap<Dialog, string>();

/** Tells a question from a later one in the same words. */
function getId(dialog: Dialog): string {
  const id = ids.get(dialog) ?? newId();
  ids.set(dialog, id);
  return id;
}

export async function readAnswer(
  turn: Turn,
  tab: Tab,
  { accept, text }: Fields,
): Promise<PageStep> {
  const { dialog } = tab;
  if (!dialog) throw new Error('The page is not asking anything.');
  const question = dialog.message();
  const common = {
    // A page that asks while it loads has no address in the list of tabs yet.
    receivers: listReceivers(tab, [{ receivers: [tab.page.url()] }]),
    text:
      accept === true ? 'Say yes to a question from {site}?' : 'Say no to a question from {site}?',
    isPress: true,
    readDetails: async () => ({
      lines: [getDialogText(dialog), text ? '' : dialog.defaultValue()].filter(Boolean),
      chosen: tab.pressed,
      around: [],
      compared: getId(dialog),
    }),
  };
  // Where the user is known, a person may have typed the text that is lost.
  if (isLeaveQuestion(dialog))
    return accept === true
      ? { ...common, deed: 'press', length: 1, about: [dialog.type()] }
      : look(tab);
  if (text) return { ...common, deed: 'write', fields: [['', String(text)]] };
  if (isAgreedQuestion(tab, turn, { question, answer: 'OK' })) return { ...common, deed: 'repeat' };
  const isMore = accept === true && isSensitiveLabel(question, 'button');
  return { ...common, deed: isMore ? 'serious' : 'press', length: 1, values: { label: question } };
}
