/*
 * Wraps the model chooser in a panel tied to the pill's button and adds a heading and the note on
 * scope. The chooser gets no save function from here, unlike in the phone sheet. Links that lead
 * to the accounts or to the usage settings close the panel on their way.
 */
import { X } from 'lucide-react';
import type { RefObject } from 'react';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { AnchoredPanel } from '../../shell/kit/AnchoredPanel';
import { IconButton } from '../../shell/kit/IconButton';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ModelChooser } from '../chooser/ModelChooser';
import { ModelScopeNote } from './ModelScopeNote';
import './ModelSheet.css';

const WIDTH = 380;

/**
 * Looks for the radio of the current choice; the result is null while none is checked.
 */
const findFirst = (panel: HTMLElement) =>
  panel.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]');

interface ModelPanelProps {
  bot: Bot;
  threadId: string;
  current: ModelSelection | undefined;
  /**
   * The pill passes its own button here, and the panel uses it as its anchor.
   */
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  onConnect?: () => void;
}

/** Selects the model of a thread: in a panel below the pill, or in a sheet on narrow screens. */
export function ModelPanel({
  bot,
  threadId,
  current,
  trigger,
  onClose,
  onConnect,
}: ModelPanelProps) {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  const label = t('Выбор модели: {value0}', { value0: bot.name });
  // Passes undefined through, so that without onConnect the chooser receives no handler instead of
  // one that would merely close the panel.
  const closeAndRun = (callback: (() => void) | undefined) =>
    callback &&
    (() => {
      // Closing comes first, so the panel is on its way out before the callback opens something
      // else.
      onClose();
      callback();
    });
  return (
    <AnchoredPanel
      label={label}
      trigger={trigger}
      width={WIDTH}
      className="model-popover"
      onClose={onClose}
      findFirst={findFirst}
      scrimDataAttributes={{ 'data-model-backdrop': '' }}
    >
      <header className="anchored-panel__head">
        <div>
          <span className="eyebrow">{bot.name}</span>
          <h2>{t('Модель')}</h2>
        </div>
        <IconButton label={t('Закрыть выбор модели')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <div className="anchored-panel__body">
        <ModelScopeNote bot={bot} threadId={threadId} />
        <ModelChooser
          bot={bot}
          threadId={threadId}
          current={current}
          onConnect={closeAndRun(onConnect)}
          onOpenLimits={closeAndRun(() => callbacks.onOpenSettings('usage'))}
        />
      </div>
    </AnchoredPanel>
  );
}
