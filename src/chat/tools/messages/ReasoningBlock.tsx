/*
 * Shows the model's reasoning in a section that can be folded, with the time it took in the
 * heading. While thinking goes on, the section is open and the time counts up. When an end time
 * arrives, the section closes itself once and the user can open it again.
 */
import { Brain, ChevronRight } from 'lucide-react';
import { useId, useState } from 'react';
import { MessageMarkdown } from '../../../content/markdown/MessageMarkdown';
import { useI18n } from '../../../i18n/I18nProvider';
import { reasoningSeconds } from '../../../shell/engineState/live/updateReasoning';
import type { ReasoningEntry } from '../../../shell/engineState/types';
import { useNow } from '../../../shell/kit/useNow';
import './ReasoningBlock.css';

export interface ReasoningBlockProps {
  entry: ReasoningEntry;
  live?: boolean;
}

/**
 * A component of its own, so that the tick every second renders only this text again and not the
 * Markdown of the reasoning.
 */
function ThinkingTime({ entry, isThinking }: { entry: ReasoningEntry; isThinking: boolean }) {
  const { t } = useI18n();
  // Null stops the ticking once the thinking has ended, as the time no longer changes.
  const now = useNow(isThinking ? 1000 : null);
  const seconds = { value0: reasoningSeconds(entry, now) };
  return (
    <span className="reasoning-seq65__time" data-reasoning-time-seq65="">
      {isThinking ? t('Думает… {value0} с', seconds) : t('Думал {value0} с', seconds)}
    </span>
  );
}

/** The reasoning of the model before its answer. */
export function ReasoningBlock({ entry, live = false }: ReasoningBlockProps) {
  const { t } = useI18n();
  const bodyId = useId();
  // Both conditions are needed. An entry without an end time that is not live counts as finished.
  const isThinking = live && entry.endedAt === undefined;
  // Used for the first render only: live reasoning starts open and stored reasoning starts closed.
  // Later changes of live do not open it.
  const [isOpen, setIsOpen] = useState(live);
  const [wasThinking, setWasThinking] = useState(isThinking);
  // Compares with the previous render and sets state while rendering, so React renders again
  // before the open text of a finished block is shown. Updating wasThinking first ends the loop,
  // and later clicks on the heading are kept.
  if (isThinking !== wasThinking) {
    setWasThinking(isThinking);
    if (!isThinking) setIsOpen(false);
  }
  const className = ['reasoning-seq65', isThinking && 'is-thinking', isOpen && 'is-open'];
  return (
    <div
      className={className.filter(Boolean).join(' ')}
      data-reasoning-seq65={isThinking ? 'live' : 'done'}
    >
      <button
        type="button"
        className="reasoning-seq65__toggle"
        aria-expanded={isOpen}
        aria-controls={bodyId}
        title={isOpen ? t('Скрыть мысли') : t('Показать мысли')}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Brain aria-hidden="true" />
        {t('Мысли')}
        <ThinkingTime entry={entry} isThinking={isThinking} />
        {isThinking ? (
          <span className="reasoning-seq65__dots" aria-hidden="true">
            <i />
            <i />
            <i />
          </span>
        ) : (
          <ChevronRight className="reasoning-seq65__chevron" aria-hidden="true" />
        )}
      </button>
      <div
        id={bodyId}
        className="reasoning-seq65__body"
        data-reasoning-body-seq65=""
        hidden={!isOpen}
      >
        {isOpen && <MessageMarkdown text={entry.text} streamingSeq58={isThinking} />}
      </div>
    </div>
  );
}
