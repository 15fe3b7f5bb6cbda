/*
 * Renders the controls for drawing on a picture: a button per tool, a button per palette color and
 * an undo button. It keeps no state of its own. The parent passes in the current tool and color, a
 * click goes back through a callback, and a button looks pressed only once the parent has passed
 * the new value down.
 */
import { Highlighter, type LucideIcon, MoveUpRight, Square, Undo2 } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import type { MarkupTool } from './shapes';

/**
 * The strings are React keys and are compared with the `color` prop by strict equality, so they
 * must stay unique and the parent must use the same spelling. '#FF3B30' would leave no button
 * pressed.
 */
export const palette = ['#ff3b30', '#ffcc00', '#34c759', '#0a84ff'] as const;

/**
 * The names are translation keys. They go through t() during rendering, not here, so the labels
 * can follow the language of the provider.
 */
const markupTools: { tool: MarkupTool; name: string; Icon: LucideIcon }[] = [
  { tool: 'marker', name: 'Маркер', Icon: Highlighter },
  { tool: 'arrow', name: 'Стрелка', Icon: MoveUpRight },
  { tool: 'rect', name: 'Рамка', Icon: Square },
];

interface MarkupToolsProps {
  tool: MarkupTool;
  color: string;
  canUndo: boolean;
  onTool: (tool: MarkupTool) => void;
  onColor: (color: string) => void;
  onUndo: () => void;
}

export function MarkupTools({ tool, color, canUndo, onTool, onColor, onUndo }: MarkupToolsProps) {
  const { t } = useI18n();
  return (
    <div className="markup-seq69__choice">
      <div className="markup-seq69__tools">
        {markupTools.map(({ tool: one, name, Icon }) => (
          <button
            key={one}
            type="button"
            aria-pressed={one === tool}
            title={t(name)}
            data-markup-tool-seq69={one}
            onClick={() => onTool(one)}
          >
            <Icon aria-hidden="true" />
            <span>{t(name)}</span>
          </button>
        ))}
      </div>
      <fieldset className="markup-seq69__colors" aria-label={t('Цвет')}>
        {palette.map((one) => (
          <button
            key={one}
            type="button"
            aria-pressed={one === color}
            aria-label={`${t('Цвет')} ${one}`}
            onClick={() => onColor(one)}
          >
            <span style={{ background: one }} />
          </button>
        ))}
      </fieldset>
      <button
        type="button"
        className="markup-seq69__undo"
        aria-label={t('Шаг назад')}
        title={t('Шаг назад')}
        disabled={!canUndo}
        data-markup-undo-seq69=""
        onClick={onUndo}
      >
        <Undo2 aria-hidden="true" />
      </button>
    </div>
  );
}
