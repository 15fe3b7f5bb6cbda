/*
 * Renders the form for one model group: its name, a checkbox for each bot, the main model with its
 * backups, and the buttons to save and to apply. The group itself is held by the parent. Every
 * edit goes up through onChange as a partial group and comes back in the group prop. The bots and
 * instances are read from the engine state, and they decide which checkboxes are locked.
 */
import type { Ref } from 'react';
import { ChatMascot } from '../../bots';
import type { ModelGroup } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';
import { sharedBots } from '../../engine/sharedBots';
import { useI18n } from '../../i18n/I18nProvider';
import { sharedBotFor } from '../../sharing/sharedBots';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useStore } from '../../shell/kit/useStore';
import { BotMark } from '../../shell/screens/BotMark';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { FailoverFields } from '../failover/FailoverFields';
import { SaveOutcome } from '../failover/SaveOutcome';

interface BotCheckboxProps {
  bot: Bot;
  /**
   * Can be true for a locked bot. The box is then shown unticked, but the id stays in the group.
   */
  isSelected: boolean;
  /** True for a lent bot, because its sponsor chooses its models. */
  isLocked: boolean;
  onSelect: (isTicked: boolean) => void;
}

function BotCheckbox({ bot, isSelected, isLocked, onSelect }: BotCheckboxProps) {
  const { t } = useI18n();
  return (
    <label className="group-bot" title={isLocked ? t('iux.group_locked') : undefined}>
      <input
        type="checkbox"
        checked={isSelected && !isLocked}
        disabled={isLocked}
        onChange={(event) => onSelect(event.target.checked)}
      />
      <ChatMascot bot={bot} size={24} />
      <span>
        {bot.name} <BotMark bot={bot} />
        {isLocked && <small>{t('iux.group_locked')}</small>}
      </span>
    </label>
  );
}

interface GroupEditorProps {
  /**
   * Lets the parent move the focus to the name field.
   */
  nameField: Ref<HTMLInputElement>;
  group: ModelGroup;
  /**
   * False for a group that is not in the list yet. Its fields then get the id prefix "group-new".
   */
  isExisting: boolean;
  /**
   * The name of the action in progress, or null. Any action disables both buttons, but a spinner
   * appears just for "save" and "apply".
   */
  running: string | null;
  error: string | null;
  done: string | null;
  /**
   * Receives only the changed fields, so the parent has to merge them into the group.
   */
  onChange: (change: Partial<ModelGroup>) => void;
  onSave: () => void;
  onApply: () => void;
}

/** Edits the name, the bots and the models of one group. */
export function GroupEditor({
  nameField,
  group,
  isExisting,
  running,
  error,
  done,
  onChange,
  onSave,
  onApply,
}: GroupEditorProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  const instances = useStore(engine, (state) => state.instances);
  // The result is dropped because the call is needed for its subscription: a change of the shared
  // bot records renders the editor again, which repeats the isLocked checks below.
  useStore(sharedBots, (records) => records);
  const { name, botIds, modelSelection, fallback } = group;
  // Shared condition of both buttons. Saving also needs a name that is not blank, and applying
  // needs a main model, so a group without a main model can be saved but not applied.
  const isReady = running === null && botIds.length > 0;
  const selectBot = (id: string, isTicked: boolean) => {
    // Removing the id first prevents duplicates when a bot is ticked. Ids without a bot in the
    // list are kept: with ann, bob and gone, unticking ann leaves bob and gone.
    const others = botIds.filter((other) => other !== id);
    onChange({ botIds: isTicked ? [...others, id] : others });
  };
  return (
    <section className="settings-card group-editor">
      <TextField
        ref={nameField}
        label={t('Название группы')}
        placeholder={t('Например: исследователи')}
        maxLength={80}
        value={name}
        onChange={(event) => onChange({ name: event.target.value })}
      />
      <fieldset className="group-bots">
        <legend className="field__label">{t('Боты в группе')}</legend>
        {bots.map((bot) => (
          <BotCheckbox
            key={bot.id}
            bot={bot}
            isSelected={botIds.includes(bot.id)}
            isLocked={sharedBotFor(bot, instances, bot.modelSelection?.instanceId) !== null}
            onSelect={(isTicked) => selectBot(bot.id, isTicked)}
          />
        ))}
      </fieldset>
      <FailoverFields
        idPrefix={`group-${isExisting ? group.id : 'new'}`}
        primary={modelSelection}
        fallback={fallback}
        onPrimary={(selection) => onChange({ modelSelection: selection ?? undefined })}
        onFallback={(chain) => onChange({ fallback: chain })}
      />
      <SaveOutcome error={error} saved={done} />
      <div className="settings-card__actions">
        <Button disabled={!isReady || !name.trim()} onClick={onSave}>
          {running === 'save' && <Spinner />}
          {t('Сохранить группу')}
        </Button>
        <Button variant="primary" disabled={!isReady || !modelSelection} onClick={onApply}>
          {running === 'apply' && <Spinner />}
          {t('Применить к группе')}
        </Button>
      </div>
    </section>
  );
}
