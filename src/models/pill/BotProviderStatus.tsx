/*
 * Follows the bot to the effective model of its main chat and from there to the account, then
 * shows the account's name with a dot and a readiness text. Models set for other chats of the bot
 * have no influence here.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { instanceReadiness } from '../instances';
import { getEffectiveModel } from './threadModel';
import './BotProviderStatus.css';

/**
 * The values are the strings that t looks up, so they have to match its keys exactly.
 */
const readinessTexts = {
  ready: 'Готово',
  signin: 'Нужен вход',
  setup: 'Нужна настройка',
} as const;

interface BotProviderStatusProps {
  botId: string;
  onConnect?: () => void;
}

/** Shows whether the account of the bot's main chat can answer. A click opens the accounts. */
export function BotProviderStatus({ botId, onConnect }: BotProviderStatusProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // A missing bot or selection leads to an undefined id, which matches no account.
  const instance = useStore(engine, ({ bots, instances }) => {
    const bot = bots.find(({ id }) => id === botId);
    const selection = bot && getEffectiveModel(bot, getMainThreadId(bot));
    return instances.find(({ instanceId }) => instanceId === selection?.instanceId);
  });
  // Remains undefined without an account; the button then has an idle dot and offers to set one
  // up.
  const readiness = instance && instanceReadiness(instance);
  return (
    <Button variant="ghost" size="sm" className="bot-provider-status" onClick={onConnect}>
      <span
        className={readiness === 'ready' ? 'status-dot' : 'status-dot status-dot--idle'}
        aria-hidden="true"
      />
      {instance ? instance.displayName : t('Модель не выбрана')} ·{' '}
      {t(readiness ? readinessTexts[readiness] : 'Настроить')}
    </Button>
  );
}
