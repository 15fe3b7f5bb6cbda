import { Maximize2, Minimize2, SquareDashedMousePointer, X } from 'lucide-react';
import type { Ref } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { useStore } from '../../../shell/kit/useStore';
import { ExportMenu } from './ExportMenu';
import { type PanelAction, panelActions } from './panelActions';
import type { PanelParts } from './panelParts';

function PickButton({ session }: PanelParts) {
  const { t } = useI18n();
  const isPicking = useStore(session.view, (view) => view.isPicking);
  const name = t('Выбрать элемент для правки');
  return (
    <IconButton
      className={`canvas-seq70__icon${isPicking ? ' is-active-seq78' : ''}`}
      data-canvas-pick-seq78=""
      label={name}
      title={isPicking ? t('Нажмите на элемент в превью · ещё раз — отмена') : name}
      aria-pressed={isPicking}
      onClick={({ nativeEvent }) => session.togglePicking(nativeEvent.isTrusted)}
    >
      <SquareDashedMousePointer aria-hidden />
    </IconButton>
  );
}

const buttonsOf = (actions: PanelAction[]) =>
  actions.map(({ mark, label, hint = label, Icon, onClick }) => (
    <IconButton
      key={mark}
      {...{ [mark]: '' }}
      className="canvas-seq70__icon"
      label={label}
      title={hint}
      onClick={onClick}
    >
      <Icon aria-hidden />
    </IconButton>
  ));

/** Expands and closes the panel. */
function CornerButtons({ parts, closeButton }: CanvasActionsProps) {
  const { t } = useI18n();
  const { dispatch, isSheet } = parts.facts;
  const { expanded } = parts.state;
  return (
    <div className="canvas-seq70__corner">
      {!isSheet && (
        <IconButton
          className="canvas-seq70__icon"
          data-canvas-expand-seq70=""
          label={expanded ? t('Вернуть ширину') : t('Развернуть')}
          aria-pressed={expanded}
          onClick={() => dispatch({ type: 'expand' })}
        >
          {expanded ? <Minimize2 aria-hidden /> : <Maximize2 aria-hidden />}
        </IconButton>
      )}
      <IconButton
        ref={closeButton}
        className="canvas-seq70__icon"
        data-canvas-close-seq70=""
        label={t('Закрыть холст')}
        onClick={() => dispatch({ type: 'close' })}
      >
        <X aria-hidden />
      </IconButton>
    </div>
  );
}

interface CanvasActionsProps {
  parts: PanelParts;
  closeButton: Ref<HTMLButtonElement>;
}

export function CanvasActions({ parts, closeButton }: CanvasActionsProps) {
  const { session, facts } = parts;
  const isExporting = useStore(session.view, (view) => view.exporting !== null);
  const { keep, take } = panelActions(parts);
  return (
    <>
      {facts.artifact.kind === 'html' && <PickButton {...parts} />}
      {buttonsOf(keep)}
      <ExportMenu onExport={session.runCanvasExport} busy={isExporting} />
      {buttonsOf(take)}
      <CornerButtons parts={parts} closeButton={closeButton} />
    </>
  );
}
