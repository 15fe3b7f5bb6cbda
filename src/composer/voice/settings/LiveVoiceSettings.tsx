/*
 * Shows the dialog with the settings for live calls and saves them. The config lives in the call
 * store. The form is derived from it and from the selected bot, so a load or a save that updates
 * the store also updates the form's saved values. Loading and saving share one action, whose
 * running state locks the fields and whose error takes precedence over that of the last call. An
 * API key that was typed but not saved is kept in the parent's ref when the dialog is closed with
 * the footer button.
 */
import { type FormEvent, useLayoutEffect, useMemo } from 'react';
import { createPortal } from 'react-dom';
import { getConfig } from '../../../engine/endpoints/config';
import { normalizeConfig } from '../../../engine/records/config';
import { useI18n } from '../../../i18n/I18nProvider';
import { isLiveVoiceReady } from '../../../models/voice/liveVoice';
import { openVoiceSettings } from '../../../models/voice/openVoiceSettings';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useSyncedForm } from '../../../shell/kit/useSyncedForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { callMode } from '../callMode';
import type { CallStore } from '../callStore';
import { CallModeSwitch } from '../turnsCall/CallModeSwitch';
import { LiveVoiceFields } from './LiveVoiceFields';
import {
  fillLiveVoiceForm,
  getUnsavedKey,
  liveVoiceFormRules,
  type UnsavedKey,
} from './liveVoiceForm';
import { formatSaveError, saveLiveVoice } from './saveLiveVoice';
import './LiveVoiceSettings.css';

interface LiveVoiceSettingsProps {
  calls: CallStore;
  /**
   * Whether to reload the settings when the dialog opens. False after a failed call, because the
   * settings are current then and a reload would hide the error.
   */
  isFresh: boolean;
  /**
   * Belongs to the parent, so it outlives the dialog. This component reads it on opening and
   * overwrites it on every close.
   */
  unsavedKey: { current: UnsavedKey | null };
  onStartTurnsCall: () => void;
  onClose: () => void;
}

export function LiveVoiceSettings({
  calls,
  isFresh,
  unsavedKey,
  onStartTurnsCall,
  onClose,
}: LiveVoiceSettingsProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const bot = useStore(engine, (state) => state.selectedBot);
  const config = useStore(calls, (state) => state.config);
  const callError = useStore(calls, (state) => state.error);
  // Until a config has loaded, the form is filled from the defaults of an empty one. The memo
  // keeps the same object between renders, so that the form gets new saved values just when the
  // config or the bot changes.
  const saved = useMemo(() => fillLiveVoiceForm(config ?? normalizeConfig({}), bot), [config, bot]);
  const { form, change, isSaved, save: saveForm } = useSyncedForm(saved, liveVoiceFormRules);
  const { running, run, error } = useAction(formatSaveError);
  const isReady = isLiveVoiceReady(config);
  const botName = bot?.name ?? 'Tolva';
  // The dialog's own error comes first. While there is any message, the note that the settings
  // were saved stays hidden.
  const message = error ?? callError;

  // biome-ignore lint/correctness/useExhaustiveDependencies: restores the key once, when the settings open
  useLayoutEffect(() => {
    // Puts back the key that was typed before the dialog was last closed, as an unsaved change to
    // the form.
    if (unsavedKey.current) change(unsavedKey.current);
  }, []);
  // A layout effect, because the fields and the offer to set up a service must not be usable for a
  // moment before the settings load.
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads once, when the settings open
  useLayoutEffect(() => {
    // While this runs, the fieldset and the save button are disabled, and the card that offers to
    // set up a service is hidden. Otherwise the card would appear briefly even for users who
    // already have a key.
    if (isFresh) void run('load', async () => calls.setConfig(await getConfig(engine.api)));
  }, []);

  // The ref is written before onClose, so the parent already finds the new value when it is told.
  // Null forgets an earlier key.
  const closeWithKey = (key: UnsavedKey | null) => {
    unsavedKey.current = key;
    onClose();
  };
  // Used by the modal itself and by the two shortcuts below. It drops the typed key and the call's
  // error, whereas the footer button calls closeWithKey directly and passes on what getUnsavedKey
  // finds in the form.
  const close = () => {
    calls.clearError();
    closeWithKey(null);
  };
  // Gives the form the engine's current values. The selected bot is read after both requests have
  // finished, because refreshBots may have replaced it.
  const loadSaved = async () => {
    const [latest] = await Promise.all([getConfig(engine.api), engine.refreshBots()]);
    return fillLiveVoiceForm(latest, engine.get().selectedBot);
  };
  const save = async (event: FormEvent) => {
    // Stops the browser from submitting the form itself, which would reload the page.
    event.preventDefault();
    // React events also reach the parents of a portal. Without this, saving the settings would
    // submit the composer's form and send the message.
    event.stopPropagation();
    // Removes the error of an earlier call, which would otherwise stay visible after a successful
    // save and hide the confirmation.
    calls.clearError();
    await run('save', async () => {
      await saveForm(loadSaved, (values) =>
        saveLiveVoice(engine, values, (stored) => {
          // Runs during the save, as soon as saveLiveVoice passes on a config. Emptying the key
          // field then means that closing the dialog does not carry the key over as unsaved.
          calls.setConfig(stored);
          change({ key: '' });
        }),
      );
      // Also refreshes the workspace's own settings store. If that gives nothing, the config set
      // during the save stays in place.
      const fresh = await settingsStore.loadConfig();
      if (fresh) calls.setConfig(fresh);
    });
  };
  const setUpVoice = () => {
    close();
    openVoiceSettings('openai');
  };
  // The mode is set before the parent is told to start, so that code reading callMode from then on
  // finds 'turns'.
  const startTurnsCall = () => {
    callMode.set('turns');
    close();
    onStartTurnsCall();
  };

  // The portal places the dialog in the body. HTML does not allow a form inside another form, and
  // this component is rendered within the composer's.
  return createPortal(
    <AppModal
      title={t('Голос и живой звонок')}
      eyebrow={botName}
      className="decision460-modal voice-settings-modal"
      onClose={close}
    >
      <form noValidate onSubmit={save}>
        <div className="voice-settings-hero">
          <strong>
            {isReady ? t('Голосовой сервис настроен') : t('Подключите голосовой сервис')}
          </strong>
          <p>
            {t(
              'Для живого разговора нужен ключ. Он хранится в движке и никогда не показывается в интерфейсе.',
            )}
          </p>
        </div>
        <CallModeSwitch />
        {!running && !isReady && (
          <div className="r13-voice-card" data-r13-voice-card="" role="status">
            <p>
              {t('Добавьте API-ключ OpenAI — диктовка, озвучка ответов и звонки заработают сразу.')}
            </p>
            <Button className="r13-voice-setup" data-r13-voice-setup="" onClick={setUpVoice}>
              {t('Настроить голос')}
            </Button>
            <Button
              className="r13-voice-setup r19k-turns-free"
              data-r19k-turns-free=""
              onClick={startTurnsCall}
            >
              {t('Звонок «По очереди» без ключа ($0)')}
            </Button>
          </div>
        )}
        <fieldset disabled={running !== null}>
          <LiveVoiceFields form={form} onChange={change} botName={botName} isReady={isReady} />
        </fieldset>
        <footer className="decision460-actions dialog-actions">
          {message && (
            <p className="form-error" role="alert">
              {message}
            </p>
          )}
          {!message && isSaved && (
            <p className="save-success" role="status">
              {t('Настройки голоса сохранены')}
            </p>
          )}
          <Button variant="ghost" onClick={() => closeWithKey(getUnsavedKey(form))}>
            {t('Закрыть')}
          </Button>
          <Button variant="primary" type="submit" disabled={running !== null || !bot}>
            {running && <Spinner />}
            {t('Сохранить настройки')}
          </Button>
        </footer>
      </form>
    </AppModal>,
    document.body,
  );
}
