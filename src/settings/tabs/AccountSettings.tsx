/*
 * Draws the account page from the engine store: who owns the workspace, which plan and access
 * apply, and the ways to sign out or manage the session. The engine session and the cloud session
 * are read separately and passed on as one pair, from which the name, the plan and the access are
 * derived. Either may be null, and with both null the page falls back to texts and dashes that
 * claim nothing about the access. The name form keeps its own state and appears only with full
 * access.
 */
import { MonitorSmartphone, UserRoundCog } from 'lucide-react';
import { type FormEvent, Suspense, useState } from 'react';
import { LumiEye } from '../../bots/eye/LumiEye';
import { hasFullAccess } from '../../engine/session';
import { useI18n } from '../../i18n/I18nProvider';
import { useNameField } from '../../sharing/useNameField';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Pill } from '../../shell/kit/Pill';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { cloudPlan, ownerLetter, ownerName } from './accountFacts';
import { ConnectionPill } from './ConnectionPill';
import { SettingsTab } from './SettingsTab';
import '../layout/settings.css';
import { SettingsFacts } from './SettingsFacts';
import './AccountSettings.css';

/** Edits the name that other people see. */
function DisplayNameForm() {
  const { t } = useI18n();
  const { running, run, error } = useAction();
  // The hook supplies the input and the saving; this form adds the submit button and the error.
  const { field, isChanged, save } = useNameField(
    t('Так вас видят в общих комнатах и те, с кем вы делитесь ботами.'),
  );
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // Saving goes through the action hook, which supplies the running flag and the error used
    // below. The button is off while an action runs or the name is unchanged.
    void run('name', save);
  };
  return (
    <form className="settings-card own-name" onSubmit={submit}>
      {field}
      <Button type="submit" disabled={running !== null || !isChanged}>
        {t('Сохранить')}
      </Button>
      {error && <FormError>{error}</FormError>}
    </form>
  );
}

/**
 * The imports sit inside functions, so that the code of a window need not load together with the
 * page. The Suspense below shows nothing while it loads.
 */
const AccountDialog = lazyNamed(() => import('../../account/menu/AccountDialog'), 'AccountDialog');
const SessionWindow = lazyNamed(
  () => import('../../account/session/SessionWindow'),
  'SessionWindow',
);

/** Shows the owner of the workspace and its key figures. */
export function AccountSettings() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const session = useStore(engine, (state) => state.session);
  const cloudSession = useStore(engine, (state) => state.cloudSession);
  const bots = useStore(engine, (state) => state.bots);
  const instances = useStore(engine, (state) => state.instances);
  const signIn = { session, cloudSession };
  const isLocal = session?.kind === 'loopback';
  // One value serves both windows, so they cannot be open at the same time; null means neither.
  const [openWindow, setOpenWindow] = useState<'session' | 'accounts' | null>(null);
  const close = () => setOpenWindow(null);
  // A cloud plan wins over the local label. With neither, the plan is null and its pill is left
  // out.
  const plan = cloudPlan(signIn) ?? (isLocal ? t('Локальный') : null);
  const connectedText = isLocal
    ? t('Локальная сессия владельца на этом компьютере.')
    : t('Подключённая сессия Tolva (cookie).');
  // With no masked email, an owner name that contains @ is taken for a full address. The note that
  // the card shows no addresses would then be untrue, so it is left out.
  const showsAddress = !cloudSession?.emailMasked && ownerName(signIn).includes('@');
  // Without a connection to the engine, the session and its permissions are unknown.
  const isKnown = session !== null || cloudSession !== null;
  // Takes the place of the owner's name in the card header, only if that name is empty.
  const sessionText = isKnown ? connectedText : t('Нет связи · последний сохранённый контекст');
  const access = hasFullAccess(signIn) ? t('Полный') : t('Ограниченный');
  // The number of bots is shown even without a connection, while the other two rows turn into a
  // dash. The const assertion keeps each row a pair of label and value.
  const facts = [
    [t('Ассистенты'), bots.length],
    [t('Провайдеры ИИ'), isKnown ? instances.length : '—'],
    [t('Режим доступа'), isKnown ? access : '—'],
  ] as const;
  return (
    <SettingsTab label={t('Аккаунт')}>
      <section className="settings-card account-card-r17d" data-account-card-r17d="">
        <header className="account-card-r17d__owner">
          <span className="account-card-r17d__face" data-account-avatar-r17d="" aria-hidden="true">
            {ownerLetter(signIn)}
            <LumiEye seed="tolva" size={22} />
          </span>
          <div>
            <span className="eyebrow">{t('Личное пространство')}</span>
            <h3>{t('Владелец Tolva')}</h3>
            <p data-account-email-r17d="">{ownerName(signIn) || sessionText}</p>
          </div>
        </header>
        <div className="settings-card__actions">
          {plan && (
            <span data-account-plan-r17d="">
              <Pill>
                {t('План')} · {plan}
              </Pill>
            </span>
          )}
          <ConnectionPill />
        </div>
        <SettingsFacts facts={facts} />
        <small>
          {t(
            'Режим доступа — это ваши права в Tolva на этом устройстве. Спрашивают ли боты, прежде чем действовать, выбирается в чате.',
          )}
        </small>
        {!showsAddress && (
          <small>
            {t('В этой карточке не показываются адреса, ключи и личные данные аккаунта.')}
          </small>
        )}
      </section>
      {hasFullAccess(signIn) && <DisplayNameForm />}
      <SettingsGroup>
        {session?.kind === 'session' && (
          <SettingsRow
            icon={<MonitorSmartphone />}
            label={t('Вход и устройства')}
            opensDialog
            onClick={() => setOpenWindow('session')}
          />
        )}
        <Screen name="TelegramLinkRow" />
        <SettingsRow
          icon={<UserRoundCog />}
          label={t('Выйти или сменить аккаунт')}
          opensDialog
          onClick={() => setOpenWindow('accounts')}
        />
      </SettingsGroup>
      <Suspense fallback={null}>
        {openWindow === 'session' && <SessionWindow onClose={close} />}
        {openWindow === 'accounts' && <AccountDialog onClose={close} />}
      </Suspense>
    </SettingsTab>
  );
}
