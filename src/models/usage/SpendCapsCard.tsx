/*
 * Edits the spending limits of the whole engine and of one bot at a time. Local state holds only
 * what the user changed, and the fields show the stored limits with those changes laid over them,
 * so a refresh from the store does not overwrite typed input. Saving checks all changed forms,
 * reads the caps again, builds one request from them and the changes, and sends it through the
 * settings store. The changes are dropped only after that has succeeded.
 */
import { type FormEvent, useState } from 'react';
import { getUsageCaps } from '../../engine/endpoints/usage';
import type { UsageCaps } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SelectField } from '../../shell/kit/SelectField';
import { Spinner } from '../../shell/kit/Spinner';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useAction } from '../../shell/kit/useAction';
import { useRefreshOnFocus } from '../../shell/kit/useRefreshOnFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SpendLimitFields } from './SpendLimitFields';
import {
  buildSpendCapsBody,
  getEffectiveServerLimits,
  isSpendLimitFormValid,
  type SpendLimitForm,
  spendLimitsToForm,
  type TypedLimits,
} from './spendLimits';

type StopRule = UsageCaps['stops'];

/** Sets the spending limits of all of Tolva and of each bot. */
export function SpendCapsCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const caps = useStore(settingsStore, (state) => state.caps);
  const error = useStore(settingsStore, (state) => state.capsError);
  // Besides the retry button, this is where the card loads the caps. New caps can therefore arrive
  // while the form below holds unsaved input.
  useRefreshOnFocus(settingsStore.loadCaps);
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Лимиты движка')}</span>
        <h3>{t('Лимиты для подписок API и CLI')}</h3>
        <Pill>{t('0 = без лимита')}</Pill>
      </header>
      <p>
        {t(
          'Доллары ограничивают оценку расходов. Токены работают и для подписок, где денежная стоимость условна или равна нулю.',
        )}
      </p>
      {error && (
        <UnavailableState
          title={t('Лимиты недоступны')}
          description={error}
          onRetry={settingsStore.loadCaps}
        />
      )}
      {!error && !caps && <Spinner label={t('Загружаем лимиты')} />}
      {caps && <SpendCapsForm caps={caps} isHidden={error !== null} />}
    </section>
  );
}

/** The form for the limits. It is only hidden and not removed, to keep the unsaved input. */
function SpendCapsForm({ caps, isHidden }: { caps: UsageCaps; isHidden: boolean }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const bots = useStore(engine, (state) => state.bots);
  // Null means that the user has not chosen a rule. The field then follows the stored one, even if
  // a refresh changes it.
  const [chosenStops, setChosenStops] = useState<StopRule | null>(null);
  // Changes are kept by bot id, so switching to another bot and back does not lose them. `server`
  // is missing until one of its fields is edited.
  const [typed, setTyped] = useState<TypedLimits>({ bots: {} });
  const [chosenBot, setChosenBot] = useState('');
  const [isSaved, setSaved] = useState(false);
  const { running, run, error, setError } = useAction();
  const { env } = caps;
  // A rule set by the environment wins over a choice made here, and the field is disabled as well.
  const stops = env.stops ? caps.stops : (chosenStops ?? caps.stops);
  // The chosen bot may have been removed since, and at first none is chosen. Both cases fall back
  // to the first bot. Without bots the id is empty, and the bot fields are not rendered.
  const botId = bots.some(({ id }) => id === chosenBot) ? chosenBot : (bots[0]?.id ?? '');

  // Messages about an earlier save no longer fit once a value changes, so each edit clears them.
  const edit = (change: Partial<TypedLimits>) => {
    setTyped((all) => ({ ...all, ...change }));
    setSaved(false);
    setError(null);
  };
  // Copies all levels, so other bots and the other fields of this bot keep their changes. The
  // first edit of a bot works too, because spreading undefined adds nothing.
  const editBot = (change: Partial<SpendLimitForm>) =>
    edit({ bots: { ...typed.bots, [botId]: { ...typed.bots[botId], ...change } } });

  const save = async (event: FormEvent) => {
    event.preventDefault();
    setSaved(false);
    // Looks at all bots with changes and not just the visible one, since a single request saves
    // them together.
    const invalidBot = Object.keys(typed.bots).find(
      (id) => typed.bots[id] && !isSpendLimitFormValid(typed.bots[id]),
    );
    if (invalidBot !== undefined || (typed.server && !isSpendLimitFormValid(typed.server))) {
      // Switches to the first bot with invalid input. Otherwise the message could refer to a field
      // that is not on the screen.
      if (invalidBot !== undefined) setChosenBot(invalidBot);
      setError(
        t(
          'Проверьте лимиты: нужны неотрицательные числа, для токенов — целые. Пустое поле или 0 — без лимита.',
        ),
      );
      return;
    }
    const isDone = await run('save', async () => {
      // The `caps` prop may be older than the engine's state, for example after a change in
      // another window. The request is therefore built on caps read just before it. Without a
      // chosen rule the latest stored one is sent.
      const latest = await getUsageCaps(engine.api);
      const body = buildSpendCapsBody(latest, chosenStops ?? latest.stops, typed);
      await settingsStore.saveCaps(body);
    });
    // After a failure the typed values stay, so the user can submit them again. After a success
    // `typed` is still the state from the moment of submitting, and each edit creates a new
    // object. If bots A and B were saved and A was edited meanwhile, A's object differs and stays,
    // while B's is the same and is dropped.
    if (!isDone) return;
    // Resets only the forms that were saved. The user may have changed others while the request
    // was running.
    setTyped((now) => ({
      server: now.server === typed.server ? undefined : now.server,
      bots: Object.fromEntries(
        Object.entries(now.bots).filter(([id, form]) => form !== typed.bots[id]),
      ),
    }));
    // Compares by value. If the saved rule is still the chosen one, the field goes back to
    // following the store. A different rule picked during the request is kept.
    setChosenStops((now) => (now === chosenStops ? null : now));
    setSaved(true);
  };

  return (
    <form className="spend-caps" noValidate hidden={isHidden} onSubmit={save}>
      <SelectField<StopRule>
        label={t('Что останавливать при достижении лимита')}
        hint={env.stops && t('Значение закреплено окружением сервера.')}
        disabled={env.stops}
        value={stops}
        options={[
          ['unattended', t('Только автоматические задачи')],
          ['everything', t('Все новые запросы, включая личные')],
        ]}
        onChange={(rule) => {
          setChosenStops(rule);
          setSaved(false);
        }}
      />
      <fieldset>
        <legend>{t('Весь Tolva')}</legend>
        <SpendLimitFields
          form={{ ...spendLimitsToForm(getEffectiveServerLimits(caps)), ...typed.server }}
          placeholder={t('Без лимита')}
          pinned={env.server}
          onChange={(change) => edit({ server: { ...typed.server, ...change } })}
        />
      </fieldset>
      <fieldset>
        <legend>{t('Отдельный бот')}</legend>
        {bots.length === 0 ? (
          <p>{t('Боты появятся после загрузки.')}</p>
        ) : (
          <>
            <SelectField
              label={t('Ассистент')}
              value={botId}
              options={bots.map((bot) => [bot.id, getUniqueBotName(bot, bots)])}
              onChange={(id) => {
                // Only changes which bot is shown. The values typed for the previous bot stay in
                // `typed` and are part of the next save.
                setChosenBot(id);
                setSaved(false);
              }}
            />
            <SpendLimitFields
              key={botId}
              form={{ ...spendLimitsToForm(caps.bots[botId]), ...typed.bots[botId] }}
              placeholder={t('Как у всего Tolva')}
              onChange={editBot}
            />
          </>
        )}
      </fieldset>
      {error && <p role="alert">{error}</p>}
      {isSaved && <p role="status">{t('Лимиты сохранены.')}</p>}
      <div className="settings-card__actions">
        <Button type="submit" variant="primary" size="sm" disabled={running !== null}>
          {running && <Spinner />}
          {t('Сохранить лимиты')}
        </Button>
      </div>
    </form>
  );
}
