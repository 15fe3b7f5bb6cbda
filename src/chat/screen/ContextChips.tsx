/*
 * Shows what the composer holds for the next message of one thread, and lets the user take it
 * back. Both chips read from maps in the composer store that are keyed by thread id, so changing
 * the thread changes the chips without clearing anything. Removing a chip deletes that thread's
 * entry, and the chip disappears with it.
 */
import { LayoutTemplate, SquareMousePointer, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { pickedChipLabel } from '../../content/sandbox/pickedElement';
import { useI18n } from '../../i18n/I18nProvider';
import { omitKey } from '../../shell/engineState/maps';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

interface ChipProps {
  className: string;
  icon: ReactNode;
  label: string;
  removeLabel: string;
  onRemove: () => void;
}

/**
 * `rest` carries the `data-` attributes of the callers to the outer element. They are not in
 * `ChipProps`, since TypeScript accepts hyphenated JSX attributes without a declaration. Dropping
 * the spread would lose them without a type error.
 */
function Chip({ className, icon, label, removeLabel, onRemove, ...rest }: ChipProps) {
  const { t } = useI18n();
  return (
    <div className={className} title={t('Уйдёт со следующим сообщением')} {...rest}>
      {icon}
      <span>{label}</span>
      <button type="button" aria-label={removeLabel} onClick={onRemove}>
        <X aria-hidden="true" />
      </button>
    </div>
  );
}

/** Data and elements from the canvas that will be sent with the next message. */
export function ContextChips({ threadId }: { threadId: string }) {
  const { t } = useI18n();
  const { composer } = useChat();
  // A thread without an entry gives `undefined`, and its chip is left out. The two maps are
  // independent, so a thread can show both chips, one or none. The updates use the function form
  // to start from the latest map and keep the entries of other threads.
  const context = useStore(composer, (state) => state.canvasContexts[threadId]);
  const element = useStore(composer, (state) => state.pickedElements[threadId]);
  return (
    <>
      {context && (
        <Chip
          className="canvas-seq77__ctxchip"
          data-canvas-ctxchip-seq77
          icon={<LayoutTemplate aria-hidden="true" />}
          label={t('Контекст Canvas: {value0}', {
            value0: context.summary || context.artifactTitle,
          })}
          removeLabel={t('Убрать контекст Canvas')}
          onRemove={() =>
            composer.set((state) => ({
              canvasContexts: omitKey(state.canvasContexts, threadId),
            }))
          }
        />
      )}
      {element && (
        <Chip
          className="canvas-seq77__ctxchip canvas-seq78__pickchip"
          data-canvas-picked-chip-seq78
          icon={<SquareMousePointer aria-hidden="true" />}
          label={t('Выбрано: {value0}', { value0: pickedChipLabel(element.picked) })}
          removeLabel={t('Убрать выбранный элемент')}
          onRemove={() =>
            composer.set((state) => ({
              pickedElements: omitKey(state.pickedElements, threadId),
            }))
          }
        />
      )}
    </>
  );
}
