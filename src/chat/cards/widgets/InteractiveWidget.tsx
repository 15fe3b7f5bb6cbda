/*
 * Shows the widget tree of a message as a card and sends back what the user enters. Widget merges
 * the values and shares them with the nodes through WidgetFormContext, and a node reports a press
 * through activate. That tries an action in the browser first and otherwise submits a ref together
 * with all values, after which the thread is reloaded. Ordinary fields go to a draft stored on the
 * device and passwords only to component state, so a password must never go through setValue.
 */
import { useMemo, useState } from 'react';
import { submitWidget } from '../../../engine/endpoints/sendMessage';
import { newUuid } from '../../../engine/newUuid';
import { emitPageEvent } from '../../../engine/pageEvents';
import { asRecord } from '../../../engine/records/coerce';
import type { Message, WidgetEnvelope, WidgetNode } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { CardState } from '../CardFrame';
import { useCardDraft, useDraftRemoval } from '../useCardDraft';
import { type WidgetForm, WidgetFormContext } from './WidgetForm';
import { WidgetNodeView } from './WidgetNodeView';
import {
  getActionRef,
  readInitialValues,
  type WidgetValues,
  widgetObjectProp,
} from './widgetProps';
import './widgets.css';

const isWebUrl = (url: unknown): url is string =>
  typeof url === 'string' && /^https?:\/\//i.test(url);

/**
 * Runs the action of a widget in the browser, for example opening a link. Returns false if the
 * engine has to run the action.
 */
function runClientAction(node: WidgetNode, engine: Pick<EngineState, 'selectThread'>): boolean {
  const { type, payload } = widgetObjectProp(node, 'onClickAction');
  const { url, botId, threadId } = asRecord(payload);
  switch (type) {
    case 'open_url':
      if (isWebUrl(url)) window.open(url, '_blank', 'noopener,noreferrer');
      // Returns true even if the address was refused, so that the press is not passed on to the
      // engine.
      return true;
    case 'open_phone_pairing':
      emitPageEvent('tolva:open-phone-pairing');
      return true;
    case 'open_thread':
      // The payload has no checked types, so both ids must prove to be strings before a thread is
      // selected.
      if (typeof botId === 'string' && typeof threadId === 'string') {
        engine.selectThread(botId, threadId);
      }
      return true;
    default:
      return false;
  }
}

export interface InteractiveWidgetProps {
  message: Message;
  /** The thread of the message if it is not the selected thread. */
  messageThread?: Selection;
}

/**
 * The hooks are in a separate component because they need a widget, and hooks must not be called
 * conditionally.
 */
export function InteractiveWidget({ message, messageThread }: InteractiveWidgetProps) {
  const { id, widget } = message;
  return widget ? <Widget widget={widget} messageId={id} messageThread={messageThread} /> : null;
}

interface WidgetProps extends Omit<InteractiveWidgetProps, 'message'> {
  widget: WidgetEnvelope;
  messageId: string;
}

function Widget({ widget, messageId, messageThread }: WidgetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { root, rev = 0, settled: isSettled = false, answers } = widget;
  const defaults = useMemo(() => readInitialValues(root), [root]);
  const { fields, change } = useCardDraft(messageId);
  /** The values of password fields, which are never stored. */
  const [secrets, setSecrets] = useState<WidgetValues>({});
  // Later spreads win. With the default "Nobody", the draft "Ada" and the answer "Grace", an open
  // widget shows "Ada" and a settled one "Grace". A settled widget ignores drafts and secrets
  // altogether.
  const values = { ...defaults, ...(isSettled ? asRecord(answers) : { ...fields, ...secrets }) };
  useDraftRemoval(messageId, isSettled);
  const { running, run, error, setError, clear } = useAction();
  const [pressedId, setPressedId] = useState('');
  const isDisabled = running !== null || isSettled;

  const submit = async (ref: string) => {
    // A message outside the selected thread must be answered in its own thread. Otherwise the
    // selection is read at the time of the press, and without one nothing is sent.
    const target = messageThread ?? engine.get().selection;
    if (!target) return;
    const { botId, threadId } = target;
    try {
      const action = { messageId, ref, rev, values, other: {} };
      await submitWidget(engine.api, botId, threadId, newUuid(), action);
      await engine.loadThread(botId, threadId);
    } catch (failure) {
      // Reloads the thread, because the widget may have been answered in another window.
      void engine.loadThread(botId, threadId);
      // Passed on so that run can report it. Swallowed here, the failure would look like a
      // success.
      throw failure;
    }
  };

  const form: WidgetForm = {
    values,
    isDisabled,
    lastActivation: { id: pressedId, running, error },
    setValue: (name, value) => change({ [name]: value }),
    // The update builds on the latest state, so that two changes in a row do not overwrite each
    // other.
    setSecret: (name, value) => setSecrets((all) => ({ ...all, [name]: value })),
    async activate(id, node, control) {
      // Stops a second press during a run or after the widget is settled, also for a node that is
      // not disabled itself.
      if (isDisabled) return;
      // The id is kept so that lastActivation links the running state and the error to the node
      // that was pressed.
      setPressedId(id);
      clear();
      // With 'self' the node's own action or ref is used. Any other control is itself the ref to
      // submit and skips the browser actions.
      const isNodeAction = control === 'self';
      if (isNodeAction && runClientAction(node, engine)) return;
      const ref = isNodeAction ? getActionRef(node) : control;
      if (ref) await run(control, () => submit(ref));
      else setError(t('Эта кнопка ничего не делает'));
    },
  };

  return (
    <div className="server-card interactive-card widget" aria-busy={running !== null}>
      <WidgetFormContext value={form}>
        <WidgetNodeView node={root} isRoot />
      </WidgetFormContext>
      {isSettled && <CardState tone="muted">{t('Ответ отправлен')}</CardState>}
    </div>
  );
}
