import { useState } from 'react';
import { newId } from '../../../engine/client/requestCore';
import { submitWidget } from '../../../engine/endpoints/sendMessage';
import type { Message, WidgetEnvelope } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { Selection } from '../../../shell/engineState/types';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { CardState } from '../CardFrame';
import { runClientAction } from './clientAction';
import { type WidgetForm, WidgetFormContext } from './WidgetForm';
import { WidgetNodeView } from './WidgetNodeView';
import { getActionRef, readInitialValues, type WidgetValues } from './widgetProps';
import './widgets.css';

export interface InteractiveWidgetProps {
  message: Message;
  /** The thread of the message if it is not the selected thread. */
  messageThread?: Selection;
}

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
  const { root, rev = 0, settled: isSettled = false } = widget;
  const [values, setValues] = useState<WidgetValues>(() => readInitialValues(root));
  const { running, run, error, setError, clear } = useAction();
  const [pressedId, setPressedId] = useState('');
  const isDisabled = running !== null || isSettled;

  const submit = async (ref: string) => {
    const target = messageThread ?? engine.get().selection;
    if (!target) return;
    const { botId, threadId } = target;
    try {
      const action = { messageId, ref, rev, values, other: {} };
      await submitWidget(engine.api, botId, threadId, newId(), action);
      await engine.loadThread(botId, threadId);
    } catch (failure) {
      // Reloads the thread, because the widget may have been answered in another window.
      void engine.loadThread(botId, threadId);
      throw failure;
    }
  };

  const form: WidgetForm = {
    values,
    isDisabled,
    lastActivation: { id: pressedId, running, error },
    setValue: (name, value) => setValues((all) => ({ ...all, [name]: value })),
    async activate(id, node, control) {
      if (isDisabled) return;
      setPressedId(id);
      clear();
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
