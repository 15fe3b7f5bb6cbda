/*
 * Asks for an API key, stores it in the engine's configuration and then tries to move bots to the
 * provider that the key belongs to. Saving and moving run as one action, but they count
 * differently: a failed save keeps the dialog open, while a failed move only changes the notice.
 * The engine state is read before the save, so the move can compare with how things were without
 * the new key.
 */
import { useState } from 'react';
import { engineErrorText } from '../../../engine/errorTexts';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineValues } from '../../../shell/engineState/types';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import { applyConnectedProvider } from '../applyConnectedProvider';
import { hasSavedKey, instanceIdOfKeySection, providerKeyPayload } from '../keySections';
import { FormDialog } from './FormDialog';
import { KeyField } from './KeyField';

interface ProviderKeyDialogProps {
  section: string;
  label: string;
  onClose: () => void;
}

/** Saves the API key of one provider. */
export function ProviderKeyDialog({ section, label, onClose }: ProviderKeyDialogProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Decides the shape of the saved change as well as the look of the field: a first Anthropic key
  // also sends everyClaudeBot as false, a replacement sends the key alone.
  const isReplacing = useStore(settingsStore, ({ config }) => hasSavedKey(config, section));
  const [typedKey, setKey] = useState('');
  const action = useAction();
  // The field keeps the raw text while the trimmed one is saved, so input made only of spaces
  // can't be submitted.
  const key = typedKey.trim();

  /**
   * Switches bots to the provider whose key was saved. The key itself is already stored, so an
   * error only appears as a notice.
   */
  const applyProvider = async ({ bots, instances }: Pick<EngineValues, 'bots' | 'instances'>) => {
    // A section may map to an instance with a different id; without a mapping the section name
    // itself is used. If no id matches exactly, the second search ignores case.
    const expectedId = instanceIdOfKeySection(section);
    const instance =
      instances.find(({ instanceId }) => instanceId === expectedId) ??
      instances.find(({ instanceId }) => instanceId.toLowerCase() === section.toLowerCase());
    // No instance to move bots to is not a failure: the list is refreshed, the user learns that
    // the key is stored, and the dialog can close.
    if (!instance) {
      await engine.refreshInstances();
      return engine.setNotice(t('{value0}: ключ сохранён', { value0: label }));
    }
    try {
      await applyConnectedProvider(
        engine,
        instance.instanceId,
        label,
        !isInstanceReady(instance),
        bots,
      );
    } catch (failure) {
      const values = { value0: label, value1: engineErrorText(failure) };
      engine.setNotice(t('{value0}: ключ сохранён. {value1}', values));
    }
  };
  const save = async () => {
    // Must be read before saving. Afterwards the provider might already be ready, and it would no
    // longer count as newly connected.
    const before = engine.get();
    const isSaved = await action.run('save', async () => {
      await settingsStore.saveProviderConfig(providerKeyPayload({ section, key, isReplacing }));
      // Clears the key as soon as it is stored, so it doesn't stay in the field while bots are
      // being moved. The two loads after it are not awaited and don't delay the dialog.
      setKey('');
      void settingsStore.loadVoices();
      void settingsStore.loadMediaModels();
      await applyProvider(before);
    });
    // Covers a failed save too, where the line inside the action is never reached. The user then
    // has to type the key again.
    setKey('');
    if (isSaved) onClose();
  };

  return (
    <FormDialog
      eyebrow={t('API-ключ')}
      title={label}
      action={action}
      submitText={t('Сохранить ключ')}
      isComplete={key !== ''}
      onSubmit={save}
      onClose={onClose}
    >
      <p>
        {t(
          'Ключ уходит прямо в ваш движок и не возвращается в браузер. После сохранения виден только статус «Ключ сохранён».',
        )}
      </p>
      <KeyField
        label={t('Новый API-ключ')}
        value={typedKey}
        isReplacing={isReplacing}
        onChange={setKey}
      />
    </FormDialog>
  );
}
