/*
 * Lets the user edit a bot's name, description and instructions. Loading, saving and the state of
 * the form come from useInstructions; this component connects them to fields and messages. Each
 * field is followed by an OtherVersion, where the user settles a conflict with the server for that
 * field. Which fields appear depends on the bot: the main bot has instructions at most, and other
 * bots have a name and a description in any case.
 */
import type { ChangeEvent, FormEvent } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Panel } from '../../../shell/kit/Panel';
import { Spinner } from '../../../shell/kit/Spinner';
import { OtherVersion, RestoredInput } from '../../../shell/kit/SyncedFormParts';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { showToast } from '../../../shell/kit/ToastHost';
import { type BotTexts, useInstructions } from './useInstructions';
import './BotInstructions.css';

export function BotInstructions({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { form, save, ...state } = useInstructions(bot);
  const { isSaving } = state;
  // Makes the value and the change handler that a field spreads into its props. The same key reads
  // the form and names the change, so field('name') shows form.form.name and reports { name: … }
  // without touching the other texts.
  const field = (name: keyof BotTexts) => ({
    value: form.form[name],
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) =>
      form.change({ [name]: target.value }),
  });
  const submit = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    // The message depends on the result of save, so an attempt that does not succeed shows no
    // "saved" toast. The text of an error appears in the form through state.error.
    if (await save()) showToast(t('Сохранено'));
  };
  // Some engines do not support instructions. The main bot then has nothing to edit.
  if (bot.isDefault && !state.hasInstructions) {
    // This return has to stay below the hooks, since React requires the same hooks in each render
    // and hasInstructions can change between renders.
    return <p>{t('Инструкций у этого бота нет.')}</p>;
  }
  // The loading prop carries the text to show, or false when nothing is loading. The save button
  // needs at least one edit and stays disabled during a save, which prevents a second submit by
  // click.
  return (
    <Panel
      className="bot-instructions"
      error={state.loadError}
      onRetry={state.retry}
      loading={state.isLoading && t('Загружаем…')}
    >
      <form onSubmit={submit}>
        <RestoredInput form={form} />
        {/* The main bot has the same name in every workspace, so the user cannot change it. */}
        {!bot.isDefault && (
          <>
            <TextField label={t('Название')} required maxLength={80} {...field('name')} />
            <OtherVersion form={form} field="name" isBusy={isSaving} />
            <TextField label={t('Чем занимается')} maxLength={4000} {...field('description')} />
            <OtherVersion form={form} field="description" isBusy={isSaving} />
          </>
        )}
        {state.hasInstructions && (
          <>
            <TextArea
              label={t('Инструкции бота {value0}', { value0: bot.name })}
              hint={t('Бот помнит об этом в каждом разговоре.')}
              placeholder={t('Например: отвечай коротко и всегда предлагай следующий шаг.')}
              rows={7}
              maxLength={24_000}
              {...field('instructions')}
            />
            <OtherVersion form={form} field="instructions" isBusy={isSaving} />
          </>
        )}
        {state.error && <FormError>{state.error}</FormError>}
        <Button type="submit" variant="primary" disabled={!form.isEdited || isSaving}>
          {isSaving && <Spinner />}
          {t('Сохранить')}
        </Button>
      </form>
    </Panel>
  );
}
