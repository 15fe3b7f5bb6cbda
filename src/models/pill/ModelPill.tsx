/*
 * Resolves the effective model of a thread into short texts for a button, and opens the panel on a
 * click. The same selection feeds the texts, the readiness check and the panel, so the three
 * agree. The panel saves by itself; the pill changes when the store delivers the new bot.
 */
import { ChevronDown, Cpu } from 'lucide-react';
import { Suspense, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { useSharedBotFor } from '../../sharing/useSharedBotFor';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ConnectStatus, findUnreadyInstance } from './ConnectStatus';
import { getPillTexts } from './pillTexts';
import { getEffectiveModel, getThreadModel } from './threadModel';
import './ModelPill.css';

/**
 * Loaded when the panel is first opened. Until it arrives, the Suspense boundary shows nothing in
 * its place and the pill stays visible.
 */
const ModelPanel = lazyNamed(() => import('./ModelPanel'), 'ModelPanel');

interface ModelPillProps {
  botId: string;
  threadId: string;
  onConnect?: () => void;
}

/**
 * Shows the account, the model and the effort of a thread, and opens the panel that changes them.
 */
export function ModelPill({ botId, threadId, onConnect }: ModelPillProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bot = useStore(engine, (state) => state.bots.find(({ id }) => id === botId));
  const instances = useStore(engine, (state) => state.instances);
  const [isOpen, setOpen] = useState(false);
  // Handed to the panel as its anchor.
  const trigger = useRef<HTMLButtonElement>(null);
  // Falls back to the model of the bot when the thread has none, so the pill shows what the thread
  // really uses.
  const selection = getEffectiveModel(bot, threadId);
  const shared = useSharedBotFor(bot, instances, selection?.instanceId);
  // The account and the level can be empty, and the markup below leaves out the separators that
  // belong to them.
  const { account, name, level } = getPillTexts(instances, selection, shared);
  // Used for the tooltip and the accessible name, for example 'gpt · High'. The account is left
  // out of both.
  const label = level ? `${name} · ${level}` : name;
  // Marks a chat with its own model. The main chat is excluded because its choice counts for the
  // whole bot, and getThreadModel is used because the effective model would also be set for chats
  // that merely follow the bot.
  const hasThreadModel = bot && threadId !== getMainThreadId(bot) && getThreadModel(bot, threadId);
  // The account of a shared bot belongs to the sponsor, so there is nothing for the user to
  // connect.
  const unready = shared ? undefined : findUnreadyInstance(instances, selection);
  return (
    <span className={unready ? 'model-pill needs-connection' : 'model-pill'}>
      <button
        ref={trigger}
        type="button"
        className="model-pill__trigger"
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        aria-label={t('Модель: {value0}. Изменить', { value0: label })}
        title={label}
        disabled={!bot}
        onClick={() => setOpen(!isOpen)}
      >
        <Cpu aria-hidden="true" />
        <span className="model-pill__text">
          {account && <span>{account} · </span>}
          <span>{name}</span>
          {level && <span data-model-level=""> · {level}</span>}
        </span>
        <ChevronDown aria-hidden="true" />
      </button>
      {hasThreadModel && <small className="model-pill__scope">{t('этот чат')}</small>}
      {unready && <ConnectStatus instance={unready} onConnect={onConnect} />}
      {isOpen && bot && (
        <Suspense fallback={null}>
          <ModelPanel
            bot={bot}
            threadId={threadId}
            current={selection}
            trigger={trigger}
            onClose={() => setOpen(false)}
            onConnect={onConnect}
          />
        </Suspense>
      )}
    </span>
  );
}
