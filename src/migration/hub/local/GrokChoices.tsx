/*
 * Lets the user pair a detected agent with a bot and then opens one of two panels: a form that
 * creates a bot, or a confirmation that transfers one part of the data. The pair and the open
 * panels are local state, while the bots and the assets come from the stores. A bot created in the
 * form becomes the target at once, which unlocks the transfer buttons. While the shared action
 * runs, both selects and all three buttons are disabled, so the pair cannot change under a running
 * task.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { SelectField } from '../../../shell/kit/SelectField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { GrokAgentForm } from './GrokAgentForm';
import { type GrokPart, GrokTransfer } from './GrokTransfer';
import type { LocalAction } from './useLocalAction';

interface GrokChoicesProps {
  /** The names of the agents that were found. */
  names: string[];
  action: LocalAction;
}

/** Selects a Grok Bot agent, the bot that continues it, and what to transfer. */
export function GrokChoices({ names, action }: GrokChoicesProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Stays undefined until there is a connector; the assets button then counts as having nothing to
  // move and is disabled.
  const assets = useStore(settingsStore, ({ connector }) => connector?.assets);
  const bots = useStore(engine, (state) => state.bots);
  const [chosen, setChosen] = useState('');
  const [targetId, setTargetId] = useState('');
  const [isCreating, setCreating] = useState(false);
  // Null means that no confirmation is open.
  const [part, setPart] = useState<GrokPart | null>(null);
  // Derived on each render so that it cannot point to an agent that is gone. With the names Ara
  // and Rex, an empty choice gives Ara and the choice Rex gives Rex; if Rex later drops out of the
  // list, it is Ara again. An empty list gives an empty string, which disables the buttons.
  const source = names.includes(chosen) ? chosen : (names[0] ?? '');
  const isBusy = action.running !== null;
  const cannotMove = isBusy || !source || !targetId;
  return (
    <>
      <div className="local-found">
        <SelectField
          label={t('Источник')}
          disabled={isBusy}
          value={source}
          options={names.map((name) => [name, name])}
          onChange={(name) => {
            setChosen(name);
            // Both panels were opened for the previous agent, so they close rather than silently
            // apply to another one.
            setCreating(false);
            setPart(null);
          }}
        />
        <SelectField
          label={t('Агент Tolva для импорта')}
          disabled={isBusy}
          value={targetId}
          options={[['', t('Выберите агента')], ...bots.map(({ id, name }) => [id, name] as const)]}
          onChange={(id) => {
            setTargetId(id);
            // A confirmation holds for one target. The creation form may stay open, since it does
            // not depend on the target.
            setPart(null);
          }}
        />
      </div>
      <div className="settings-card__actions">
        <Button disabled={isBusy || !source} onClick={() => setCreating(true)}>
          {t('Подготовить агента Tolva')}
        </Button>
        <Button disabled={cannotMove} onClick={() => setPart('history')}>
          {t('Перенести историю')}
        </Button>
        <Button
          disabled={cannotMove || !assets?.some(({ bot }) => bot === source)}
          onClick={() => setPart('assets')}
        >
          {t('Перенести материалы')}
        </Button>
      </div>
      {isCreating && (
        <GrokAgentForm
          key={source}
          source={source}
          action={action}
          onClose={() => setCreating(false)}
          onCreated={setTargetId}
        />
      )}
      {part && (
        <GrokTransfer
          part={part}
          source={source}
          targetId={targetId}
          action={action}
          onClose={() => setPart(null)}
        />
      )}
    </>
  );
}
