/*
 * Renders the form for the engine's limits from the state that useServerLimits keeps. That hook
 * owns loading, editing and saving, while the code here turns its phase into a spinner, a notice,
 * an error or the form. Input travels as text: a field reports the typed string, the form passes
 * it on as a change of one limit, and the new text comes back as the field's value.
 */
import { type FormEvent, Fragment } from 'react';
import { SERVER_LIMIT_DEFAULTS } from '../../engine/records/serverLimitDefaults';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { Switch } from '../../shell/kit/Switch';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { type NumericLimit, parseLimitInteger, SERVER_LIMIT_FIELDS } from './serverLimits';
import { useServerLimits } from './useServerLimits';
import './usage.css';

interface LimitFieldProps {
  id: NumericLimit;
  /**
   * The text as typed and not a number, so an empty or invalid input stays visible while the user
   * corrects it.
   */
  label: string;
  value: string;
  /**
   * Comes from the limits' `defaulted` list and not from a comparison with the typed text. Typing
   * the default number does not make the hint appear.
   */
  isDefault: boolean;
  disabled: boolean;
  onChange: (value: string) => void;
}

function LimitField({ id, label, value, isDefault, disabled, onChange }: LimitFieldProps) {
  const { t } = useI18n();
  // An empty field is invalid too. There is no empty value that stands for "no limit" here.
  const isInvalid = parseLimitInteger(value) === null;
  // Links the label, the input and both notes. It is built from the limit's id, so two fields for
  // the same limit on one page would clash.
  const fieldId = `tolva-limit-${id}`;
  // Lists only the notes that are really rendered. For an invalid `maxBots` at its default this
  // gives `tolva-limit-maxBots-error tolva-limit-maxBots-hint`. With no notes the joined text is
  // empty and the attribute is left out.
  const notes = [isInvalid && `${fieldId}-error`, isDefault && `${fieldId}-hint`].filter(Boolean);
  return (
    <div className="field">
      <label className="field__label" htmlFor={fieldId}>
        {label}
      </label>
      <input
        id={fieldId}
        className="text-input"
        inputMode="numeric"
        pattern="[0-9]*"
        autoComplete="off"
        disabled={disabled}
        aria-invalid={isInvalid || undefined}
        aria-describedby={notes.join(' ') || undefined}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
      {isDefault && (
        <p id={`${fieldId}-hint`} className="field__hint">
          {t('По умолчанию: {value0}', { value0: SERVER_LIMIT_DEFAULTS[id] })}
        </p>
      )}
      {isInvalid && (
        <p id={`${fieldId}-error`} className="field__error" role="alert">
          {t('Введите целое число от 1')}
        </p>
      )}
    </div>
  );
}

/** Sets the engine's limits for bots, files, MCP servers and running turns. */
export function ServerLimitsForm() {
  const { t } = useI18n();
  const server = useServerLimits();
  // The phase `error` has two meanings, told apart by `limits`. Without limits the load failed,
  // and a retry button replaces the form. With limits the form stays, and the message appears next
  // to the save button.
  const { phase, limits, form, error, isTouched, canSave } = server;
  const isSaving = phase === 'saving';
  // Saving disables the fields, and a disabled field cannot hold the keyboard focus. The section
  // gets this ref and has `tabIndex={-1}`, so code can focus it although the Tab key skips it.
  const card = useFocusAfterBusy(isSaving);
  const save = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would load the page again. The form
    // also has `noValidate`, so the `pattern` of a field never blocks a save. Validity shows
    // through the field's own message and `canSave`.
    event.preventDefault();
    void server.save();
  };
  // Used twice, as the visible text and as the label of the switch, so both stay equal.
  const archivedLabel = t('Не считать ботов в архиве');

  return (
    <section
      ref={card}
      tabIndex={-1}
      className="settings-card limits-card"
      aria-busy={phase === 'loading'}
    >
      <header className="settings-card__head">
        <h3>{t('Лимиты сервера Tolva')}</h3>
      </header>
      {phase === 'loading' && <Spinner label={t('Загружаем лимиты')} />}
      {phase === 'unconfigured' && (
        <EmptyState
          compact
          title={t('На этом сервере ещё не настроено')}
          description={t(
            'Этот сервер пока не поддерживает настройку лимитов. Локально ничего не сохраняется.',
          )}
          action={<Button onClick={server.load}>{t('Проверить снова')}</Button>}
        />
      )}
      {phase === 'error' && !limits && (
        <>
          <p role="alert">{error ?? t('Не удалось загрузить лимиты.')}</p>
          <div className="settings-card__actions">
            <Button onClick={server.load}>{t('Повторить')}</Button>
          </div>
        </>
      )}
      {limits && form && (
        <>
          <p role="note">{t('Изменения вступят в силу после перезапуска Tolva')}</p>
          <form className="limits-form" noValidate onSubmit={save}>
            {SERVER_LIMIT_FIELDS.map(({ id, label }) => (
              <Fragment key={id}>
                <LimitField
                  id={id}
                  label={t(label)}
                  value={form[id]}
                  isDefault={limits.defaulted.includes(id)}
                  disabled={isSaving}
                  onChange={(value) => server.edit({ [id]: value })}
                />
                {id === 'maxBots' && (
                  <div className="limits-form__switch">
                    {archivedLabel}
                    <Switch
                      label={archivedLabel}
                      disabled={isSaving}
                      checked={form.excludeArchivedBots}
                      onChange={(excludeArchivedBots) => server.edit({ excludeArchivedBots })}
                    />
                  </div>
                )}
              </Fragment>
            ))}
            <div className="settings-card__actions">
              <span aria-live="polite" className="limits-form__status">
                {phase === 'saved' && <Pill tone="success">{t('Сохранено')}</Pill>}
                {phase === 'error' && error}
                {phase !== 'saved' &&
                  phase !== 'error' &&
                  isTouched &&
                  t('Есть несохранённые изменения')}
              </span>
              <Button type="submit" variant="primary" size="sm" disabled={!canSave}>
                {isSaving && <Spinner />}
                {t('Сохранить лимиты')}
              </Button>
            </div>
          </form>
        </>
      )}
    </section>
  );
}
