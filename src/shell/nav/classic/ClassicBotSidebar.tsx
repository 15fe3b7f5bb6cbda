/*
 * Lays out the sidebar from top to bottom and holds the filter text that two of its children
 * share. ClassicTop changes the text through setFilter and ClassicBots narrows its list by it, so
 * the state has to live here, in their common parent. The navigation mode is read here just for
 * the class name of the aside.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useStore } from '../../kit/useStore';
import { useWorkspace } from '../../screens/useWorkspace';
import { ClassicBots } from './ClassicBots';
import { AutomationsEntry, UpdatesEntry, WaitingEntry } from './ClassicEntries';
import { ClassicFooter } from './ClassicFooter';
import { ClassicTop } from './ClassicTop';
import { ModeSwitch } from './ModeSwitch';
import '../../kit/roundButtons.css';
import './ClassicBotSidebar.css';

/** The bot list of the classic interface in wide windows. */
export function ClassicBotSidebar() {
  const { t } = useI18n();
  const { navigation, callbacks } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  // An empty string means no filter. The text is lost when the sidebar unmounts.
  const [filter, setFilter] = useState('');
  return (
    <aside
      className={`bot-sidebar bot-sidebar--${mode} classic-sidebar`}
      aria-label={t('Боты и диалоги')}
    >
      <ClassicTop filter={filter} onFilter={setFilter} />
      <ModeSwitch place="sidebar" />
      <WaitingEntry onClick={callbacks.onOpenInbox} />
      <AutomationsEntry onClick={callbacks.onOpenAutomations} />
      <ClassicBots filter={filter} />
      <UpdatesEntry onClick={callbacks.onOpenUpdates} />
      <ClassicFooter />
    </aside>
  );
}
