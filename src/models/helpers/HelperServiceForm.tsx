/*
 * Lets the user pick the service for the helper model and enter the model, address and key that
 * this service needs. The form values start from the configuration, the selected mode decides
 * which fields are visible, and submitting turns the values into a patch for the settings store.
 * The status pill and the "running" text come from the configuration and not from the form, so
 * they can differ from the selection until it is saved.
 */
import type { FormEvent } from 'react';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SelectField } from '../../shell/kit/SelectField';
import { ServerAddressField } from '../../shell/kit/ServerAddressField';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardActions } from '../CardActions';
import { SecretField } from '../formFields';
import { useConfigValues } from '../useConfigForm';
import {
  buildHelperServicePatch,
  DECIDER_MODES,
  helperModeLabel,
  isHelperServiceComplete,
  type HelperServiceValues as Runner,
  takesKey,
  toHelperServiceValues,
} from './helperModes';

/** Selects the service that runs the helper model. */
export function HelperServiceForm({ config }: { config: EngineConfig }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const { decider, parity656 } = config;
  // The key always starts empty and is never filled from the configuration. An empty key is left
  // out of the patch, so saving other fields does not send one.
  const { form, isSaved, change, save } = useConfigValues(
    config,
    (latest) => ({ ...toHelperServiceValues(latest.decider), key: '' }),
    [['mode', 'model', 'baseUrl', 'key']],
  );
  const { running, run, error } = useAction();
  const { mode, key } = form;
  const { providers, api } = parity656.decider;
  // Both flags are needed: a service that is set up but switched off counts as not working.
  const isWorking = decider.enabled && decider.configured;
  const activeService = t(helperModeLabel(decider.provider));
  // Names the service that runs now, for example "Автоматически · OpenRouter" for the provider
  // openrouter. The entry is offered only while the mode is auto, so it disappears as soon as
  // another service is picked.
  const automaticLabel = activeService
    ? `${t('Автоматически')} · ${activeService}`
    : t('Автоматически');
  // An empty provider list means no restriction. The chosen service stays in the list even if the
  // engine does not offer it, so that the select can still show it: with the providers off and
  // openrouter and the choice custom, all three are listed and quick is dropped.
  const availableModes = DECIDER_MODES.filter(
    ({ id }) => providers.length === 0 || providers.includes(id) || id === decider.chosen,
  );

  // Stops the browser's own form submission, then builds the patch from the values that save
  // passes in rather than from the form of this render.
  const submit = async (event: FormEvent) => {
    event.preventDefault();
    const isDone = await run('save', () =>
      save((values) => settingsStore.saveConfig(buildHelperServicePatch(values, values.key, api))),
    );
    // After a failed save the secret is removed from the field, while the mode, model and address
    // stay for another try.
    if (!isDone) change({ key: '' });
  };

  return (
    <form onSubmit={submit}>
      <div className="settings-card__actions">
        <Pill tone={isWorking ? 'success' : 'muted'}>
          {isWorking ? t('Помощник работает') : t('Не настроен')}
        </Pill>
        <span>{t(helperModeLabel(decider.chosen || decider.provider))}</span>
      </div>
      <SelectField
        label={t('iux.provider')}
        value={mode}
        options={[
          ...(mode === 'auto' ? [['auto', automaticLabel] as const] : []),
          ...availableModes.map(({ id, label }) => [id, t(label)] as const),
        ]}
        onChange={(id) => {
          // One key field serves several services, and the mode decides under which name it is
          // saved. Without this reset, a key typed for OpenRouter would be sent as customKey after
          // a switch to the custom gateway. The cast holds because the options contain only auto
          // and the known mode IDs.
          change({ mode: id as Runner['mode'], key: '' });
        }}
      />
      {decider.enabled && (
        <small data-r19i-helper-runner="">
          {t('Выбрано: {value0} · работает: {value1}', {
            value0: mode === 'auto' ? t('Автоматически') : t(helperModeLabel(mode)),
            value1: activeService || '—',
          })}
        </small>
      )}
      {mode === 'openrouter' && (
        <TextField
          label={t('Модель OpenRouter')}
          placeholder="vendor/model"
          spellCheck={false}
          value={form.model}
          onChange={({ target }) => change({ model: target.value })}
        />
      )}
      {mode === 'custom' && (
        <div className="advanced-card__pair">
          <ServerAddressField
            label={t('Адрес шлюза')}
            placeholder="https://…/v1"
            value={form.baseUrl}
            onValue={(baseUrl) => change({ baseUrl })}
          />
          <TextField
            label={t('Модель')}
            spellCheck={false}
            value={form.model}
            onChange={({ target }) => change({ model: target.value })}
          />
        </div>
      )}
      {takesKey(mode) && (
        <SecretField
          label={t('Новый ключ')}
          placeholder={
            decider.configured
              ? t('Оставьте пустым, чтобы сохранить текущий ключ')
              : t('Вставьте ключ API')
          }
          value={key}
          onChange={(typed) => change({ key: typed })}
        />
      )}
      {error && <p role="alert">{error}</p>}
      <CardActions isBusy={running !== null} isSaved={isSaved}>
        <Button
          variant="primary"
          type="submit"
          disabled={running !== null || !isHelperServiceComplete(form)}
        >
          {running && <Spinner />}
          {t('Сохранить помощника')}
        </Button>
      </CardActions>
    </form>
  );
}
