import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { ScreenProps } from '../../root/slotProps';
import { ClassicBots } from './ClassicBots';
import { AutomationsEntry, WaitingEntry } from './ClassicEntries';
import { ClassicFooter } from './ClassicFooter';
import { ClassicTop } from './ClassicTop';
import { ModeSwitch } from './ModeSwitch';
import { UpdatesEntry } from './UpdatesEntry';
import './ClassicBotSidebar.css';

/** The column of a wide window in which bots are found and opened in the classic interface. */
export function ClassicBotSidebar(props: ScreenProps['ClassicBotSidebar']) {
  const { t } = useI18n();
  const { engine, wave, wave2B, mode } = props;
  const [filter, setFilter] = useState('');
  return (
    <aside
      className={`bot-sidebar bot-sidebar--${mode} classic-sidebar`}
      aria-label={t('Боты и диалоги')}
    >
      <ClassicTop
        engine={engine}
        wave2B={wave2B}
        onOpenSearch={props.onOpenSearch}
        onOpenInbox={props.onOpenInbox}
        onCreate={props.onCreate}
        filter={filter}
        onFilter={setFilter}
      />
      <ModeSwitch mode={mode} onModeChange={props.onModeChange} place="sidebar" />
      {props.onOpenInbox && <WaitingEntry wave2B={wave2B} onClick={props.onOpenInbox} />}
      {props.onOpenAutomations && (
        <AutomationsEntry
          engine={engine}
          isOpen={props.automationsOpen}
          onClick={props.onOpenAutomations}
        />
      )}
      <ClassicBots
        engine={engine}
        mode={mode}
        showMainBot={props.showMainBot}
        canCreate={props.onCreate !== undefined}
        filter={filter}
      />
      {props.onOpenUpdates && (
        <UpdatesEntry
          isAvailable={props.updateAvailable}
          severity={props.updateSeverity}
          onClick={props.onOpenUpdates}
        />
      )}
      <ClassicFooter
        engine={engine}
        wave={wave}
        onOpenSettings={props.onOpenSettings}
        onOpenProfile={props.onOpenProfile}
        onOpenApps={props.onOpenApps}
        onOpenMemory={props.onOpenMemory}
      />
    </aside>
  );
}
