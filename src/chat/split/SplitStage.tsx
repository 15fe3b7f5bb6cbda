import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import {
  CANVAS_OPEN_EVENT,
  SECOND_OPINION_EVENT,
  SPLIT_MIN_VIEWPORT,
  SPLIT_STATE_EVENT,
  SPLIT_TOGGLE_EVENT,
} from '../../content/canvas/openCanvas';
import { deviceStorage } from '../../engine/deviceStorage';
import { emitPageEvent, onPageEvent, onPageEvents } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useLazyModule } from './useLazyModule';
import { readSplitRatio } from './useSplitRatio';
import { useWindowWidth } from './useWindowWidth';
import './SplitStage.css';

const openKey = 'tolva.split70.open';
const loadColumns = () => import('./StageColumns');

export const LIBRARY_EVENT = 'tolva:canvas-library-seq78';

/** A page event that opens something next to the chat. */
export type StageRequest = CustomEvent<Record<string, unknown> | null>;

export interface ChatColumn {
  mode: 'single' | 'split' | 'canvas';
  isHidden: boolean;
  isDragging: boolean;
  /**
   * Width in percent of the area that the main chat shares with the second chat or the canvas.
   * Null takes the remaining width.
   */
  share: number | null;
}
const singleColumn: ChatColumn = {
  mode: 'single',
  isHidden: false,
  isDragging: false,
  share: null,
};

/**
 * Whether the user wants a second chat. The preference is kept while the window is too narrow for
 * it.
 */
function useSplitPreference() {
  const [isWanted, setIsWanted] = useState(() => deviceStorage.read(openKey) === '1');
  useEffect(() => {
    if (isWanted) deviceStorage.write(openKey, '1');
    else deviceStorage.remove(openKey);
  }, [isWanted]);
  useEffect(
    () =>
      onPageEvent(SPLIT_TOGGLE_EVENT, (detail) => {
        const { open } = asRecord(detail);
        setIsWanted((was) => (typeof open === 'boolean' ? open : !was));
      }),
    [],
  );
  return [isWanted, setIsWanted] as const;
}

function useStageRequest() {
  const [request, setRequest] = useState<StageRequest | null>(null);
  // A layout effect, so that requests can arrive as soon as the stage is in the page.
  useLayoutEffect(() => {
    const handleEvent = (_: unknown, event: StageRequest) => setRequest(event);
    return onPageEvents({
      [CANVAS_OPEN_EVENT]: handleEvent,
      [SECOND_OPINION_EVENT]: handleEvent,
      [LIBRARY_EVENT]: handleEvent,
    });
  }, []);
  return [request, setRequest] as const;
}

function publishSplitState(open: boolean): () => void {
  const root = document.documentElement;
  root.toggleAttribute('data-split-seq70', open);
  emitPageEvent(SPLIT_STATE_EVENT, { open });
  return () => root.removeAttribute('data-split-seq70');
}

interface SplitStageProps {
  /** The main chat. */
  children: ReactNode;
}

/**
 * Shows the main chat, and next to it a second chat or the canvas. Everything except the main
 * chat loads on demand.
 */
export function SplitStage({ children }: SplitStageProps) {
  const { engine } = useWorkspace();
  const stage = useRef<HTMLDivElement>(null);
  const [isWanted, setIsWanted] = useSplitPreference();
  const [request, setRequest] = useStageRequest();
  const isSplit = useWindowWidth() >= SPLIT_MIN_VIEWPORT && isWanted;
  // Reserves the space of the second chat from the start, although it loads later.
  const [chat, setChat] = useState<ChatColumn>(() =>
    isSplit ? { ...singleColumn, mode: 'split', share: 100 * readSplitRatio() } : singleColumn,
  );
  useEffect(() => publishSplitState(isSplit), [isSplit]);

  const showLoadError = () =>
    engine.setNotice(translate('Не открылось. Проверьте связь и повторите.'));
  const columns = useLazyModule(loadColumns, request ?? isSplit, () => {
    setRequest(null);
    showLoadError();
  });

  const className = [
    'split-stage-seq70',
    chat.mode !== 'single' && `split-stage-seq70--${chat.mode}`,
    chat.isDragging && 'split-stage-seq70--dragging',
  ];
  return (
    <div
      ref={stage}
      className={className.filter(Boolean).join(' ')}
      data-split-stage-seq70={chat.mode}
    >
      <div
        className="split-stage-seq70__main"
        hidden={chat.isHidden}
        style={chat.share === null ? undefined : { flex: `0 0 ${chat.share}%` }}
      >
        {children}
      </div>
      {columns && (
        <columns.StageColumns
          stage={stage}
          isSplit={isSplit}
          request={request}
          onSplit={setIsWanted}
          onChatColumn={setChat}
          onFailure={showLoadError}
        />
      )}
    </div>
  );
}
