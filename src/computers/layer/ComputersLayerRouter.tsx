/*
 * Holds a stack of view entries and draws the topmost in a sheet, or nothing while the stack is
 * empty. An entry gets in through a page event, through a handover link in the address, or from a
 * view that opens the next one. Each change of the top entry loads the computers anew, and the
 * computer that the entry means is looked up in that list and handed to the view. Going back drops
 * the last entry, and closing empties the stack.
 */
import { X } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { ToolButton } from '../../shell/kit/ToolButton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type ComputerRecord, computerRowTitle } from '../shared/computerRecord';
import { listComputers } from '../shared/computersApi';
import { LayerView } from './LayerView';
import {
  findComputer,
  type LayerEntry,
  parseHandoverLink,
  parseLayerEntry,
  removeHandoverLink,
  type ViewName,
} from './layerEntry';
import './ComputersLayerRouter.css';

/**
 * The layer with the computer views, which any screen can open. Views stack on top of each other.
 */
export function ComputersLayerRouter() {
  const [stack, setStack] = useState<LayerEntry[]>([]);
  useEffect(
    () =>
      onPageEvent('tolva:t21', (detail) => {
        const entry = parseLayerEntry(detail);
        // Replaces the whole stack, so a view opened by an event has nothing to go back to.
        if (entry) setStack([entry]);
      }),
    [],
  );
  useEffect(() => {
    const link = parseHandoverLink(window.location.search);
    if (!link) return;
    // Cleans the address in place, without a new history entry, and keeps the state stored with
    // the current one.
    history.replaceState(history.state, '', removeHandoverLink(window.location.href));
    setStack([{ view: 'live', ...link }]);
  }, []);

  const top = stack.at(-1);
  return top ? <OpenLayer top={top} stack={stack} setStack={setStack} /> : null;
}

/**
 * Loads the list of computers again for each view. A view can pass a computer on to the next view
 * with `add`, before the list has loaded.
 */
function useLayerComputers(botId: string | undefined, entry: LayerEntry) {
  const [computers, setComputers] = useState<ComputerRecord[]>([]);
  // Never returns to false while the layer is open: later views work with the earlier list until
  // theirs arrives.
  const [isLoaded, setIsLoaded] = useState(false);
  useEffect(() => {
    // These two views get no computer from the layer, so they need no request.
    if (entry.view === 'where' || entry.view === 'vps') return;
    let isCurrent = true;
    const show = (list: ComputerRecord[]) => {
      if (!isCurrent) return;
      setComputers(list);
      setIsLoaded(true);
    };
    // A failure counts as loaded with an empty list; otherwise the view would wait behind its
    // skeleton forever.
    listComputers(botId).then(
      (list) => show(list.computers),
      () => show([]),
    );
    return () => {
      isCurrent = false;
    };
  }, [botId, entry]);
  const add = useCallback((computer: ComputerRecord) => {
    // Removes an older record with the same id first, so that the lookup by id can't find the
    // outdated one.
    setComputers((known) => [
      ...known.filter(({ computerId }) => computerId !== computer.computerId),
      computer,
    ]);
  }, []);
  return { computers, isLoaded, add };
}

interface OpenLayerProps {
  top: LayerEntry;
  stack: LayerEntry[];
  setStack: (next: LayerEntry[]) => void;
}

function OpenLayer({ top, stack, setStack }: OpenLayerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const botId = useStore(engine, (state) => state.selectedBot?.id);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const { computers, isLoaded, add } = useLayerComputers(botId, top);
  // Stays undefined until the list has the computer, and also when a live or audit entry carries
  // no id.
  const computer = findComputer(computers, top);
  const titles: Record<ViewName, string> = {
    where: t('Где работает бот'),
    vps: t('Подключить свой сервер'),
    live: t('Экран компьютера'),
    package: t('Готовый набор'),
    manage: t('Управление компьютером'),
    audit: t('Что делал бот'),
  };
  const title = titles[top.view];

  // biome-ignore lint/correctness/useExhaustiveDependencies: the pressed button disappears with its view, and the focus is lost
  useEffect(() => {
    // Leaves the focus alone if it is still on an element, such as one that the new view focused
    // itself.
    if (document.activeElement !== document.body) return;
    document.querySelector<HTMLElement>('.t21-layer .r18-sheet button')?.focus();
  }, [top]);

  const close = () => setStack([]);
  const previous = stack.slice(0, -1);
  // With one entry there is no way back, so the top bar gets its own close action. With two or
  // more it gets the back action, and closing moves to the button on the right.
  const back = previous.length > 0 ? () => setStack(previous) : undefined;
  const push = (entry: LayerEntry) => setStack([...stack, entry]);

  return (
    <SheetLayer
      label={title}
      onClose={close}
      className={`t21-layer t21-layer--${top.view}`}
      testId={`t21-${top.view}`}
    >
      <SheetTopBar
        title={top.view === 'live' && computer ? computerRowTitle(computer) : title}
        onBack={back}
        onClose={back ? undefined : close}
        right={
          back && <ToolButton className="r18-round" icon={X} label={t('Закрыть')} onClick={close} />
        }
      />
      <LayerView
        entry={top}
        {...{ computer, isLoaded, botId, threadId, push, close }}
        show={(view, shown, files = false) => {
          // Adds the record together with the push, so that the next view finds its computer at
          // once instead of waiting for the list.
          add(shown);
          push({ view, computerId: shown.computerId, files });
        }}
        goBack={back ?? close}
        finish={back ?? (() => setStack([{ view: 'where' }]))}
      />
    </SheetLayer>
  );
}
