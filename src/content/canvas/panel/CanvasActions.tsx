/*
 * Draws the action buttons at the end of the canvas header. The element picker appears only for
 * HTML artifacts, the export menu sits between the two button groups that `getPanelActions`
 * returns, and the corner buttons come last. The buttons do no work themselves: a click goes to
 * the session, to the `onClick` of an action or to `dispatch`. Whether picking or an export is
 * under way is read from the session's view store.
 */
import { Maximize2, Minimize2, SquareDashedMousePointer, X } from 'lucide-react';
import type { Ref } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { useStore } from '../../../shell/kit/useStore';
import { ExportMenu } from './ExportMenu';
import { getPanelActions, type PanelAction } from './panelActions';
import type { PanelProps } from './panelContext';

function PickButton({ session }: PanelProps) {
  const { t } = useI18n();
  // Read from the store and not kept as local state, because picking also ends without this
  // button, for example when an element has been picked or the user cancels in the pick bar.
  const isPicking = useStore(session.view, (view) => view.isPicking);
  const name = t('Выбрать элемент для правки');
  // `isTrusted` is false for a click that a script dispatches, so the session can tell it from a
  // click of the user. The label stays the same in both states, since `aria-pressed` already tells
  // assistive technology whether picking is on.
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

/**
 * `dataAttribute` is both the React key and the name of an attribute, so it must be unique within
 * one list. The tooltip falls back to the label only if it is undefined.
 */
const renderButtons = (actions: PanelAction[]) =>
  actions.map(({ dataAttribute, label, tooltip = label, Icon, onClick }) => (
    <IconButton
      key={dataAttribute}
      {...{ [dataAttribute]: '' }}
      className="canvas-seq70__icon"
      label={label}
      title={tooltip}
      onClick={onClick}
    >
      <Icon aria-hidden />
    </IconButton>
  ));

/** The buttons that expand and close the panel. */
function CornerButtons({ panelProps, closeButton }: CanvasActionsProps) {
  const { t } = useI18n();
  // A sheet gets no expand button, only the one that closes it.
  const { dispatch, isSheet } = panelProps.context;
  const { expanded } = panelProps.state;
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
  panelProps: PanelProps;
  /**
   * Handed down from `OpenCanvas`, which focuses the close button when the canvas is a sheet.
   */
  closeButton: Ref<HTMLButtonElement>;
}

export function CanvasActions({ panelProps, closeButton }: CanvasActionsProps) {
  const { session, context } = panelProps;
  const isExporting = useStore(session.view, (view) => view.exporting !== null);
  const { beforeExport, afterExport } = getPanelActions(panelProps);
  return (
    <>
      {context.artifact.kind === 'html' && <PickButton {...panelProps} />}
      {renderButtons(beforeExport)}
      <ExportMenu onExport={session.runCanvasExport} busy={isExporting} />
      {renderButtons(afterExport)}
      <CornerButtons panelProps={panelProps} closeButton={closeButton} />
    </>
  );
}
