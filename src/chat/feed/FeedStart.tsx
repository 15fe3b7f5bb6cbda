import { Suspense } from 'react';
import { BotFace } from '../../bots/avatar/BotFace';
import { type ComposerState, focusComposer } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { BrandMark } from '../../shell/kit/BrandMark';
import { Button } from '../../shell/kit/Button';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Skeleton } from '../../shell/kit/Skeleton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { ModelOnboarding } from '../readiness/ModelOnboarding';
import { useHasWaiting } from './useHasWaiting';
import { useIsMainBot } from './useIsMainBot';

const QuickActions = lazyNamed(() => import('./Offers'), 'QuickActions');
const NotHere = lazyNamed(() => import('./NotHere'), 'NotHere');

/** Nothing was written here yet, and nothing is on its way. */
export function useIsEmptyThread(): boolean {
  const { engine } = useChat();
  const hasWaiting = useHasWaiting();
  const isEmpty = useStore(
    engine,
    (state) =>
      state.selectedMessages.length === 0 && state.selectedStream.length === 0 && !state.busy,
  );
  return isEmpty && !hasWaiting;
}

/** The field may have the focus already: its words and its light show what the press meant. */
function startWriting(composer: ComposerState): void {
  composer.set({ isAwaited: true });
  focusComposer();
  const light = ['0 0 0 6px var(--chat-accent-line)', '0 0 0 3px var(--chat-accent-soft)'];
  document.querySelector('.composer')?.animate?.({ boxShadow: light }, 900);
}

function StartWriting() {
  const { t } = useI18n();
  // Nobody writes any more to a bot that was lent for a time.
  const { view, composer } = useChat();
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  if (isReadOnly) return null;
  return <Button onClick={() => startWriting(composer)}>{t('Начать сообщение')}</Button>;
}

function Greeting() {
  const { t } = useI18n();
  const bot = useStore(useChat().engine, (state) => state.selectedBot);
  if (bot && !bot.isDefault) {
    return (
      <div className="chat-empty">
        <BotFace bot={bot} size={64} />
        <h1>{t('Здравствуйте. Я {value0}.', { value0: bot.name })}</h1>
        {bot.description && <p>{bot.description}</p>}
        <StartWriting />
      </div>
    );
  }
  return (
    <div className="chat-empty">
      <BrandMark />
      <span className="eyebrow">{t('Ваш личный консьерж')}</span>
      <h1>{t('Здравствуйте. Я Tolva.')}</h1>
      <p>
        {t(
          'Помогу разобраться в задачах, отвечу на вопросы и спокойно проведу к следующему шагу. Расскажите, что нужно сделать.',
        )}
      </p>
      <StartWriting />
    </div>
  );
}

/** What stands in the feed before the first message. */
export function FeedStart({ isLoading }: { isLoading: boolean }) {
  const { t } = useI18n();
  const { engine, readiness } = useChat();
  const { ways } = useWorkspace();
  const isOffline = useStore(engine, (state) => state.authPhase === 'offline');
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const isMainBot = useIsMainBot();

  if (isLoading) return <Skeleton label={t('Загружаем ваш диалог…')} lines={5} />;
  if (isOffline) {
    return (
      <Suspense fallback={null}>
        <NotHere />
      </Suspense>
    );
  }
  if (hasNoModel) return <ModelOnboarding onConnectAI={ways.onConnectAI} />;
  if (!isMainBot) return <Greeting />;
  return (
    <Suspense fallback={null}>
      <QuickActions intro />
    </Suspense>
  );
}
