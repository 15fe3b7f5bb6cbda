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
import { useOnDemand } from './useOnDemand';
import { readRatio } from './useSplitRatio';
import { useWindowWidth } from './useWindowWidth';
import './SplitStage.css';

const openKey = 'tolva.split70.open';
const loadColumns = () => import('./StageColumns');

export const LIBRARY_EVENT = 'tolva:canvas-library-seq78';

/** What the chat wants to see beside it: a window event as it came. */
export type StageRequest = CustomEvent<Record<string, unknown> | null>;

export interface ChatColumn {
  mode: 'single' | 'split' | 'canvas';
  isHidden: boolean;
  isDragging: boolean;
  /** In percent of the stage; null takes what the others leave. */
  share: number | null;
}
const wholeStage: ChatColumn = { mode: 'single', isHidden: false, isDragging: false, share: null };

/** Whether the user wants a second chat. The wish outlives a window that is too narrow for it. */
function useSplitWish() {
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

function useRequest() {
  const [request, setRequest] = useState<StageRequest | null>(null);
  // Whoever finds the stage in the page may ask it at once.
  useLayoutEffect(() => {
    const take = (_: unknown, event: StageRequest) => setRequest(event);
    return onPageEvents({
      [CANVAS_OPEN_EVENT]: take,
      [SECOND_OPINION_EVENT]: take,
      [LIBRARY_EVENT]: take,
    });
  }, []);
  return [request, setRequest] as const;
}

function tellState(open: boolean): () => void {
  const root = document.documentElement;
  root.toggleAttribute('data-split-seq70', open);
  emitPageEvent(SPLIT_STATE_EVENT, { open });
  return () => root.removeAttribute('data-split-seq70');
}

interface SplitStageProps {
  /** The chat. */
  children: ReactNode;
}

/**
 * The place of the chat, and of a second chat or the canvas beside it. Everything but the chat is
 * loaded when it is first wanted.
 */
export function SplitStage({ children }: SplitStageProps) {
  const { engine } = useWorkspace();
  const stage = useRef<HTMLDivElement>(null);
  const [isWanted, setIsWanted] = useSplitWish();
  const [request, setRequest] = useRequest();
  const isSplit = useWindowWidth() >= SPLIT_MIN_VIEWPORT && isWanted;
  // From the start the chat leaves its room to the second one, which comes later.
  const [chat, setChat] = useState<ChatColumn>(() =>
    isSplit ? { ...wholeStage, mode: 'split', share: 100 * readRatio() } : wholeStage,
  );
  useEffect(() => tellState(isSplit), [isSplit]);

  const tellFailure = () =>
    engine.setNotice(translate('Не открылось. Проверьте связь и повторите.'));
  const columns = useOnDemand(loadColumns, request ?? isSplit, () => {
    setRequest(null);
    tellFailure();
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
          onFailure={tellFailure}
        />
      )}
    </div>
  );
}
