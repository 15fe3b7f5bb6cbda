import { X } from 'lucide-react';
import { type ReactNode, type RefObject, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import type { PopoverPlacement } from '../../shell/device/placePopover';
import { useFocusDialogRetry } from '../../shell/device/useFocusDialogRetry';
import { usePopoverPlacement } from '../../shell/device/usePopoverPlacement';
import { findShown } from '../../shell/kit/findShown';
import { IconButton } from '../../shell/kit/IconButton';
import { Layer } from '../../shell/kit/Layer';
import { useOutsideClick } from '../../shell/kit/useOutsideClick';
import { hasSettingsPage } from '../../shell/screens/settingsPages';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ModelChooser } from '../chooser/ModelChooser';
import { ChoiceScope } from './ChoiceScope';
import '../../shell/kit/MenuPanel.css';
import '../../shell/kit/SheetLayer.css';
import './ModelSheet.css';

const WIDTH = 380;

const findFirst = (panel: HTMLElement) =>
  panel.querySelector<HTMLElement>('[role="radio"][aria-checked="true"]');

interface PopoverProps {
  label: string;
  trigger: RefObject<HTMLElement | null>;
  placement: PopoverPlacement | null;
  onClose: () => void;
  children: ReactNode;
}

/** Stands under its trigger. The page around it stays in reach. */
function Popover({ label, trigger, placement, onClose, children }: PopoverProps) {
  const panel = useRef<HTMLDivElement>(null);
  useOutsideClick(true, [panel, trigger], onClose);
  useFocusDialogRetry(true, () => panel.current && (findFirst(panel.current) ?? panel.current));
  useLayoutEffect(() => {
    const [element, opener] = [panel.current, trigger.current];
    return () => {
      if (element?.contains(document.activeElement)) opener?.focus({ preventScroll: true });
    };
  }, [trigger]);
  return (
    <div
      ref={panel}
      className="menu model-popover"
      role="dialog"
      aria-label={label}
      tabIndex={-1}
      style={placement ?? undefined}
    >
      {children}
    </div>
  );
}

interface ModelPanelProps {
  bot: Bot;
  threadId: string;
  current: ModelSelection | undefined;
  trigger: RefObject<HTMLElement | null>;
  onClose: () => void;
  onConnect?: () => void;
}

/** The choice of a thread's model: under the pill, or as a sheet where there is no room for that. */
export function ModelPanel({
  bot,
  threadId,
  current,
  trigger,
  onClose,
  onConnect,
}: ModelPanelProps) {
  const { t } = useI18n();
  const { ways } = useWorkspace();
  const { sheet, placement } = usePopoverPlacement(
    true,
    { current: findShown(trigger.current) },
    WIDTH,
  );
  const label = t('Выбор модели: {value0}', { value0: bot.name });
  const leaveFor = (go: (() => void) | undefined) =>
    go &&
    (() => {
      onClose();
      go();
    });
  const content = (
    <>
      <header className="model-panel__head">
        <div>
          <span className="eyebrow">{bot.name}</span>
          <h2>{t('Модель')}</h2>
        </div>
        <IconButton label={t('Закрыть выбор модели')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <div className="model-panel__body">
        <ChoiceScope bot={bot} threadId={threadId} />
        <ModelChooser
          bot={bot}
          threadId={threadId}
          current={current}
          onConnect={leaveFor(onConnect)}
          onOpenLimits={leaveFor(
            hasSettingsPage('usage') ? () => ways.onOpenSettings('usage') : undefined,
          )}
        />
      </div>
    </>
  );
  return createPortal(
    sheet ? (
      <Layer
        label={label}
        onClose={onClose}
        className="r18-layer r18-layer--filled"
        scrimClass="r18-layer__scrim"
        scrimMarks={{ 'data-model-backdrop': '' }}
        windowClass="r18-sheet"
        findFirst={findFirst}
      >
        {content}
      </Layer>
    ) : (
      <Popover label={label} trigger={trigger} placement={placement} onClose={onClose}>
        {content}
      </Popover>
    ),
    trigger.current?.closest('.app-shell') ?? document.body,
  );
}
