import { useEffect, useState } from 'react';
import { getSecretCardChoices, type SavedChoice } from '../../engine/endpoints/cards';
import { useI18n } from '../../i18n/I18nProvider';
import { SavedList } from './SavedList';
import type { SecretPlace } from './useSecretCard';

interface SavedSecretsProps {
  place: SecretPlace;
  running: string | null;
  onUse: (action: 'use', given: { itemId: string }) => void;
}

/** What lies in the vault already and would do. It shows itself when there is something. */
export function SavedSecrets({ place, running, onUse }: SavedSecretsProps) {
  const { t } = useI18n();
  const { engine, botId, threadId, messageId } = place;
  const [choices, setChoices] = useState<SavedChoice[] | null>(null);
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    let isWanted = true;
    const show = (found: SavedChoice[]) => {
      if (!isWanted) return;
      setChoices(found);
      if (found.length > 0) setIsOpen(true);
    };
    getSecretCardChoices(engine.api, botId, messageId, threadId).then(
      (result) => show(result.ok ? result.value : []),
      () => show([]),
    );
    return () => {
      isWanted = false;
    };
  }, [engine, botId, threadId, messageId]);

  return (
    <SavedList
      name={t('Сохранённый секрет')}
      emptyText={t('Подходящих сохранённых секретов нет.')}
      items={choices}
      isOpen={isOpen}
      running={running}
      onToggle={() => setIsOpen(!isOpen)}
      onUse={(itemId) => onUse('use', { itemId })}
      toggleMark={{ 'data-vault-r12-saved-toggle': '' }}
      listMark={{ 'data-vault-r12-saved': '' }}
      itemMark="data-vault-r12-use"
    />
  );
}
