/*
 * Puts the three parts of a bot's permissions on one panel and adds the dialog that confirms full
 * access. One useBotAccess object is shared by the admin switch, the vault section and the dialog,
 * so a change that runs in one of them is visible in the others. The panel is keyed by the bot's
 * id, so selecting another bot discards all local state, such as errors and a half-finished
 * confirmation.
 */
import { ShieldCheck } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { Spinner } from '../../../shell/kit/Spinner';
import { Switch } from '../../../shell/kit/Switch';
import { useListFocus } from '../../../shell/kit/useListFocus';
import { ConfirmAccess } from '../../../shell/screens/ConfirmAccess';
import { AllowedActions } from './AllowedActions';
import { type BotAccess, useBotAccess } from './useBotAccess';
import { useIsLent } from './useIsLent';
import { VaultAccess } from './VaultAccess';
import './BotAccessPanel.css';

/** The permissions of a bot: full access, approved actions and vault items. */
export const BotAccessPanel = ({ bot }: { bot: Bot }) => (
  <AccessPanel key={bot.id} botId={bot.id} />
);

/**
 * AllowedActions gets only the id, because it loads and revokes with its own action state. The
 * other parts depend on the shared access object.
 */
function AccessPanel({ botId }: { botId: string }) {
  const access = useBotAccess(botId);
  const panel = useListFocus<HTMLDivElement>(access.running !== null, '.surface-section');
  return (
    <div className="bot-access" ref={panel}>
      <AdminAccess botId={botId} access={access} />
      <AllowedActions botId={botId} />
      <VaultAccess botId={botId} access={access} />
      <ConfirmAccess
        digest={access.digest}
        onVerified={access.onConfirmed}
        onClose={access.cancelConfirmation}
      />
    </div>
  );
}

/**
 * The keys are values of access.running. Other values, such as those of a vault change, have no
 * entry, so the admin section shows no progress for them.
 */
const progressTexts: Record<string, string> = {
  'admin:precheck': 'Проверяем Passkey…',
  'admin:enable': 'Сохраняем полный доступ…',
  'admin:restore': 'Возвращаем прежние права…',
};

/**
 * These are keys for t(), which translates them on each render. The type of lentTexts is taken
 * from this object, so a text added here must be added there too.
 */
const ownTexts = {
  title: 'Access All (Admin)',
  off: 'Компьютер, браузер, полный доступ, все MCP-серверы и сейф ключей — прежние права запоминаются.',
  on: 'Полный доступ включён. При выключении вернутся прежние права.',
  question:
    'Дать этому боту полный доступ к компьютеру, браузеру, всем MCP-серверам и Vault? Прежние права запомнятся, и их можно будет вернуть.',
};
/**
 * The texts for a bot that another user has lent to this user. The owner of such a bot may see
 * what it reads, so the engine never gives it access to mail, GitHub, services and the vault
 * items for all bots at once.
 */
const lentTexts: typeof ownTexts = {
  title: 'Режим без вопросов',
  off: 'Бот не будет спрашивать о том, что ему уже открыто. Почта, GitHub и сервисы останутся закрыты, пока вы их не разрешите.',
  on: 'Бот не спрашивает о том, что ему уже открыто. При выключении вернутся прежние права.',
  question:
    'Разрешить этому боту действовать без вопросов там, где ему уже открыто, и пользоваться записями сейфа, открытыми только выбранным ботам? Почта, GitHub, сервисы и записи для всех ботов останутся закрыты: о них он спросит в чате. Прежние права запомнятся, и их можно будет вернуть.',
};

function AdminAccess({ botId, access }: { botId: string; access: BotAccess }) {
  const { t } = useI18n();
  const { isAdmin, running, adminError } = access;
  // The wording depends on who owns the bot, while the switch calls the same functions in both
  // cases.
  const texts = useIsLent(botId) ? lentTexts : ownTexts;
  const title = t(texts.title);
  const progress = progressTexts[running ?? ''];
  // Declining the question changes nothing: the switch shows isAdmin, so it stays off. Accepting
  // only starts the preparation, which may still ask for a passkey before the rights change.
  const grantFullAccess = () => {
    if (window.confirm(t(texts.question))) void access.prepare();
  };
  // Switching off asks no question, because it only brings back the earlier rights. The switch is
  // disabled during any running change, including one in the vault.
  return (
    <section className="surface-section surface-section--admin" aria-label={title}>
      <SettingsGroup>
        <SettingsRow
          icon={<ShieldCheck />}
          label={title}
          sub={t(isAdmin ? texts.on : texts.off)}
          trailing={
            <Switch
              label={title}
              checked={isAdmin}
              disabled={running !== null}
              onChange={(isEnabled) => (isEnabled ? grantFullAccess() : access.restore())}
            />
          }
        />
      </SettingsGroup>
      {progress && (
        <p role="status">
          <Spinner />
          {t(progress)}
        </p>
      )}
      {adminError && (
        <p className="admin-access-error-825" data-admin-error="" role="alert">
          {adminError}
        </p>
      )}
    </section>
  );
}
