/*
 * Loads the saved secrets that can answer one request and shows them in a SavedItemList. The
 * choices and the open flag live here, while the running action and the handling of a pick belong
 * to the parent. A pick is passed up as the action "use" with the id of the entry.
 */
import { useEffect, useState } from 'react';
import { getSecretCardChoices, type SavedChoice } from '../../engine/endpoints/cards';
import { useI18n } from '../../i18n/I18nProvider';
import { SavedItemList } from './SavedItemList';
import type { SecretCardContext } from './useSecretCard';

interface SavedSecretsProps {
  place: SecretCardContext;
  running: string | null;
  onUse: (action: 'use', given: { itemId: string }) => void;
}

/** Secrets in the vault that fit the request. The list opens by itself if there are any. */
export function SavedSecrets({ place, running, onUse }: SavedSecretsProps) {
  const { t } = useI18n();
  const { engine, botId, threadId, messageId } = place;
  // Null until the first answer arrives, which SavedItemList shows as a spinner.
  const [choices, setChoices] = useState<SavedChoice[] | null>(null);
  const [isOpen, setIsOpen] = useState(false);

  useEffect(() => {
    // Each run of the effect has its own flag. After an unmount or a change of place, a late
    // answer from the old run is dropped instead of overwriting newer choices.
    let isMounted = true;
    const show = (found: SavedChoice[]) => {
      if (!isMounted) return;
      setChoices(found);
      if (found.length > 0) setIsOpen(true);
    };
    // A refused result and a rejected promise both end as an empty list, so the spinner gives way
    // to the empty text.
    getSecretCardChoices(engine.api, botId, messageId, threadId).then(
      (result) => show(result.ok ? result.value : []),
      () => show([]),
    );
    return () => {
      isMounted = false;
    };
  }, [engine, botId, threadId, messageId]);

  return (
    <SavedItemList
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
