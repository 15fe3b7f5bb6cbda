import { useMemo, useState } from 'react';
import { newId } from '../../../engine/client/core';
import { submitWidget } from '../../../engine/endpoints/sending';
import { engineErrorText } from '../../../engine/errorTexts';
import type { Message, WidgetEnvelope, WidgetNode } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { Selection } from '../../../shell/engineState/types';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { CardState } from '../CardFrame';
import { runClientAction } from './clientAction';
import { type WidgetForm, WidgetFormContext } from './WidgetForm';
import { WidgetNodeView } from './WidgetNodeView';
import { actionRef, readInitialValues, type WidgetValues } from './widgetProps';
import './widgets.css';

export interface InteractiveWidgetProps {
  message: Message;
  /** Where the message stands, unless that is the open thread. */
  thread?: Selection;
}

export function InteractiveWidget({ message, thread }: InteractiveWidgetProps) {
  const { id, widget } = message;
  return widget ? <Widget widget={widget} messageId={id} thread={thread} /> : null;
}

interface WidgetProps extends Omit<InteractiveWidgetProps, 'message'> {
  widget: WidgetEnvelope;
  messageId: string;
}

function Widget({ widget, messageId, thread }: WidgetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { root, rev = 0, settled: isSettled = false } = widget;
  const [values, setValues] = useState<WidgetValues>(() => readInitialValues(root));
  const [isSending, setIsSending] = useState(false);
  const [failure, setFailure] = useState<WidgetForm['failure']>(null);
  const isDisabled = isSending || isSettled;

  const form = useMemo<WidgetForm>(() => {
    const submit = async (ref: string): Promise<string | null> => {
      const place = thread ?? engine.get().selection;
      if (!place) return null;
      const { botId, threadId } = place;
      setIsSending(true);
      try {
        const action = { messageId, ref, rev, values, other: {} };
        await submitWidget(engine.api, botId, threadId, newId(), action);
        await engine.loadThread(botId, threadId);
        return null;
      } catch (error) {
        // It may have been answered in another window.
        void engine.loadThread(botId, threadId);
        return engineErrorText(error);
      } finally {
        setIsSending(false);
      }
    };
    return {
      values,
      isDisabled,
      failure,
      setFailure,
      setValue: (name, value) => setValues((all) => ({ ...all, [name]: value })),
      async activate(node: WidgetNode, control) {
        if (isDisabled || (!control && runClientAction(node, engine))) return null;
        const ref = control ?? actionRef(node);
        return ref ? submit(ref) : t('У этой кнопки нет действия в движке');
      },
    };
  }, [engine, messageId, thread, rev, values, isDisabled, failure, t]);

  return (
    <div className="server-card interactive-card widget" aria-busy={isSending}>
      <WidgetFormContext value={form}>
        <WidgetNodeView node={root} isRoot />
      </WidgetFormContext>
      {isSettled && <CardState tone="muted">{t('Ответ отправлен')}</CardState>}
    </div>
  );
}
