import { ChevronLeft, Laptop } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { sidePanel } from '../../shell/stores/sidePanel';
import { botDisplayName } from '../browser/browserNotice';
import { useBrowserStream } from '../browser/useBrowserStream';
import { BrowserView } from './BrowserView';
import { ComputerOverview } from './ComputerOverview';
import './ComputerTab.css';

/** Shows the screen of the selected bot and the places where it can work. */
export function ComputerTab() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const selected = useStore(engine, (state) => state.selection?.threadId);
  if (!bot) return <EmptyState icon={<Laptop />} title={t('Выберите бота')} />;
  const threadId = selected || bot.mainThreadId || bot.threadId || '';
  // The key resets all state, so that an action for one bot cannot continue in the view of
  // another.
  return <BotComputer key={`${bot.id} ${threadId}`} bot={bot} threadId={threadId} />;
}

function BotComputer({ bot, threadId }: { bot: Bot; threadId: string }) {
  const { t } = useI18n();
  const view = useStore(sidePanel.state, (state) => state.computerView);
  // Both views share one stream, so that the picture stays when the user switches between them.
  const stream = useBrowserStream(bot.id, threadId, bot.browser !== false);
  const isBrowser = view === 'browser';
  return (
    <section className="comp589" data-comp589-view={view}>
      <header className="comp589-head">
        <IconButton
          label={isBrowser ? t('Назад к компьютеру') : t('Закрыть панель')}
          onClick={() =>
            isBrowser ? sidePanel.setSidePanelComputerView('overview') : sidePanel.closeSidePanel()
          }
        >
          <ChevronLeft aria-hidden="true" />
        </IconButton>
        <h2>
          {isBrowser ? t('Браузер') : t('Компьютер {value0}', { value0: botDisplayName(bot.name) })}
        </h2>
      </header>
      {isBrowser ? (
        <BrowserView bot={bot} stream={stream} />
      ) : (
        <ComputerOverview bot={bot} threadId={threadId} stream={stream} />
      )}
    </section>
  );
}
