/*
 * Shows the voice switches of one bot out of the visible ones and saves each change as it is made.
 * A change goes through one helper, which patches the bot and then reloads the bots, so the
 * controls follow the store and keep no draft of their own. The chosen bot id is the sole local
 * choice. Two of the settings have a third state, null, which the selects show as an empty value
 * labelled as following the general settings.
 */
import { useState } from 'react';
import { patchBot } from '../../engine/endpoints/bots';
import type { BotVoice } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { SelectField } from '../../shell/kit/SelectField';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CheckField } from '../formFields';
import { speedOptions } from './voiceProviders';

/**
 * Select values are strings, so the three states of the setting need string names here. The empty
 * string stands for null, which is sent to the engine as null and not left out.
 */
const noteChoices = { '': null, yes: true, no: false } as const;
type NoteChoice = keyof typeof noteChoices;

/**
 * The way back from the stored value to the select: null gives '', true gives 'yes' and false
 * gives 'no'. Null must be tested first, because it is falsy and would otherwise read as 'no'.
 */
const getNoteChoice = (every: boolean | null): NoteChoice =>
  every === null ? '' : every ? 'yes' : 'no';

/**
 * The voice settings of one bot. Each change is saved at once, and the card shows the engine's
 * values.
 */
export function BotVoiceCard() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const all = useStore(engine, (state) => state.bots);
  // Empty until the user picks a bot. No id matches it then, so the lookup below takes the first
  // visible bot.
  const [chosen, setChosen] = useState('');
  const { running, run, error } = useAction();
  const fields = useFocusAfterBusy<HTMLFieldSetElement>(running !== null);
  const bots = all.filter(({ hidden }) => !hidden);
  // The fallback also covers a chosen bot that has since been hidden or removed from the list.
  const bot = bots.find(({ id }) => id === chosen) ?? bots[0];
  // This return has to stay below the hooks, since React needs the same hooks on every render.
  if (!bot) return null;
  const { speakReplies, voiceNotes, voiceNoteEveryReply, voicePlaybackRate } = bot.voice656;
  const defaultLabel = t('Как в общих настройках');
  // Sends just the field that changed. The refresh comes after the patch, because the controls
  // read from the store and would otherwise keep showing the old value.
  const change = (voice: Partial<BotVoice>) =>
    run('save', async () => {
      await patchBot(engine.api, bot.id, voice);
      await engine.refreshBots();
    });

  return (
    <fieldset ref={fields} data-r19j-bot-voice="" disabled={running !== null}>
      <legend>{t('Голос бота')}</legend>
      <SelectField
        label={t('Бот')}
        value={bot.id}
        options={bots.map((one) => [one.id, getUniqueBotName(one, bots)])}
        onChange={setChosen}
      />
      <CheckField
        label={t('Читать ответы бота вслух')}
        data-r19j-speak-replies=""
        checked={speakReplies}
        onChange={(value) => change({ speakReplies: value })}
      />
      <CheckField
        label={t('Голосовые сообщения')}
        note={t('Бот может ответить голосовым сообщением.')}
        data-r19j-voice-notes=""
        checked={voiceNotes}
        onChange={(value) => change({ voiceNotes: value })}
      />
      <div className="advanced-card__pair">
        <SelectField
          label={t('Голосовое сообщение к каждому ответу')}
          data-r19j-note-every-reply=""
          value={getNoteChoice(voiceNoteEveryReply)}
          options={[
            ['', defaultLabel],
            ['yes', t('Да')],
            ['no', t('mv4.none')],
          ]}
          onChange={(value) => change({ voiceNoteEveryReply: noteChoices[value as NoteChoice] })}
        />
        <SelectField
          label={t('Скорость речи бота')}
          data-r19j-bot-rate=""
          value={voicePlaybackRate === null ? '' : String(voicePlaybackRate)}
          options={[['', defaultLabel], ...speedOptions]}
          onChange={(value) => change({ voicePlaybackRate: value ? Number(value) : null })}
        />
      </div>
      {error && <p role="alert">{error}</p>}
    </fieldset>
  );
}
