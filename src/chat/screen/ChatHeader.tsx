import { Menu } from 'lucide-react';
import { Suspense } from 'react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { useMobileV4 } from '../../shell/device/useMobileV4';
import { IconButton } from '../../shell/kit/IconButton';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { loadScreen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { BotPill } from './BotPill';
import './ChatHeader.css';

/** This much of a long name stays visible, in pixels. */
const MIN_NAME_WIDTH = 160;

/**
 * Moves the header's tools step by step to the conversation menu until the bot's name is
 * readable. How much space is needed depends on the language, the model's name and the badges.
 */
function collapseHeaderTools(header: HTMLElement): () => void {
  const heading = header.querySelector('h1') as HTMLElement;
  const tools = header.querySelector('.chat-heading__actions') as HTMLElement;
  const isCut = (name: Element) => name.clientWidth < Math.min(name.scrollWidth, MIN_NAME_WIDTH);
  const needsSpace = () =>
    [...header.querySelectorAll('h1, .r18-head-pill__name')].some(isCut) ||
    tools.getBoundingClientRect().right > header.getBoundingClientRect().right;
  const update = () => {
    header.dataset.folded = '';
    for (const step of ['1', '2', '3', '4', '5', '6']) {
      if (!needsSpace()) return;
      header.dataset.folded += ` ${step}`;
    }
  };
  const observer = new ResizeObserver(update);
  for (const element of [header, heading, tools]) observer.observe(element);
  return () => observer.disconnect();
}

/**
 * Loads the tools together with the pickers between them. Otherwise each one would move the
 * others when it appears.
 */
async function loadTools() {
  const [tools] = await Promise.all([
    import('./HeaderTools'),
    loadScreen('SurfacePicker'),
    loadScreen('ModelPill'),
  ]);
  return tools;
}

const HeaderTools = lazyNamed(loadTools, 'HeaderTools');
const MobileChatHead = lazyNamed(() => import('../threads/MobileChatHead'), 'MobileChatHead');

function DrawerButton() {
  const { t } = useI18n();
  const { workspaceStore } = useChat();
  const { reports } = useWorkspace();
  const hasInbox = useStore(workspaceStore, (state) => state.inboxCount > 0);
  const hasNews = useStore(reports, (state) => state.hasRoomNews) || hasInbox;
  return (
    <IconButton
      className="chat-mobile-tools chat-mobile-menu566"
      data-mobile-menu566
      data-seq61-menu-dot={hasInbox || undefined}
      label={t('Боты и диалоги')}
      onClick={() => emitPageEvent('tolva:open-mobile-drawer566')}
    >
      <Menu aria-hidden="true" />
      {hasNews && (
        <span
          className="chat-menu-dot"
          role="img"
          aria-label={t(hasInbox ? 'Меню · есть новое во Входящих' : 'r20a.unread_dot')}
        />
      )}
    </IconButton>
  );
}

export function ChatHeader() {
  const { t } = useI18n();
  const { engine } = useChat();
  const { callbacks } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const isMobileV4 = useMobileV4();
  const { onOpenBot } = callbacks;

  return (
    <header
      ref={collapseHeaderTools}
      className="chat-heading chat-heading--floating chat-heading--566 chat-heading--r17e"
      data-chat-head-r17e="flat"
    >
      <DrawerButton />
      {bot && (
        <button
          type="button"
          className="chat-bot-profile-trigger-463"
          aria-label={t('Открыть профиль {value0}', { value0: bot.name })}
          title={t('Профиль бота')}
          disabled={!onOpenBot}
          onClick={onOpenBot}
        >
          <ChatMascot bot={bot} size={28} />
        </button>
      )}
      <BotPill />
      <div className="chat-heading__actions">
        {/* All tools appear at once, so that a late one does not move the others under the user's finger. */}
        <Suspense fallback={null}>
          <HeaderTools />
          {isMobileV4 && (
            <MobileChatHead
              onOpenProfile={onOpenBot}
              onOpenFiles={() => emitPageEvent('tolva:open-workspace-files-590')}
            />
          )}
        </Suspense>
      </div>
    </header>
  );
}
