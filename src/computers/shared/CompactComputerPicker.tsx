/*
 * Shows the computers that fit the place chosen in the surrounding picker, with buttons that lead
 * to the full views. The list is polled for one bot and loaded again when the place changes. A
 * change made in the rows refreshes both this list and the engine's surface status.
 */
import { useEffect } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ComputerRows } from './ComputerRows';
import { filterComputersByMode } from './computerBinding';
import { openComputersView } from './openComputersView';
import { useComputerListPoll } from './useComputerListPoll';
import './computers.css';

interface CompactComputerPickerProps {
  botId: string;
  /** The place that is selected in the surrounding picker. */
  surface: string;
  /** Closes the surrounding picker before a computer view opens. */
  onNavigate?: () => void;
}

/** The computers of the selected place, with links to more options. */
export function CompactComputerPicker({ botId, surface, onNavigate }: CompactComputerPickerProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { data, refresh } = useComputerListPoll(botId, 8000);
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads the list again when `surface` changes
  useEffect(refresh, [surface]);
  // Renders nothing until the list has loaded, or if there are neither computers nor an active
  // binding. With a binding but no computers, the buttons still appear.
  if (!data || (data.computers.length === 0 && !data.activeBinding)) return null;
  // Translates the place into a binding mode for the filter. Any place other than 'browser' and
  // 'local' is treated as a cloud computer.
  const mode =
    surface === 'browser'
      ? 'cloud_browser'
      : surface === 'local'
        ? 'personal_bridge'
        : 'cloud_computer';
  // Calls `onNavigate` first, so the picker is told to close before the new view is requested.
  const open = (view: string, computerId?: string) => {
    onNavigate?.();
    openComputersView(view, computerId);
  };
  return (
    <div className="t21-part" data-t21-picker="">
      <ComputerRows
        compact
        list={filterComputersByMode(mode, data.computers)}
        onChanged={() => {
          refresh();
          void engine.refreshSurfaceStatus();
        }}
        onOpenScreen={({ computerId }) => open('live', computerId)}
      />
      <div className="t21-actions">
        <Button size="sm" variant="ghost" data-t21-picker-add="" onClick={() => open('vps')}>
          {t('Подключить свой сервер')}
        </Button>
        <Button size="sm" variant="ghost" data-t21-picker-all="" onClick={() => open('where')}>
          {t('Все места работы')}
        </Button>
      </div>
    </div>
  );
}
