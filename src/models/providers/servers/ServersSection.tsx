/*
 * Introduces the kinds of model servers a user can connect and offers a button to add one. It
 * keeps no state and calls `onAdd` for the rest.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';

/**
 * Display texts only, nothing connects to these addresses. The ports match the ones
 * `isLocalModelUrl` accepts. Each text is also a React key, so it must be unique.
 */
const localServers = ['Ollama · 127.0.0.1:11434', 'LM Studio · 127.0.0.1:1234'];

/** Lists the supported model servers and adds one. */
export function ServersSection({ onAdd }: { onAdd: () => void }) {
  const { t } = useI18n();
  return (
    <section className="surface-card settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Локально или онлайн')}</span>
        <h3>{t('Ваши серверы моделей')}</h3>
      </header>
      <div className="settings-card__actions">
        <Button onClick={onAdd}>{t('Добавить сервер')}</Button>
      </div>
      <p>
        {t(
          'Здесь добавляются Ollama, LM Studio и OpenAI-совместимые адреса. После сохранения их модели появятся в общем списке.',
        )}
      </p>
      <div className="settings-card__actions">
        {[...localServers, t('Ваш OpenAI-совместимый API')].map((server) => (
          <Pill key={server}>{server}</Pill>
        ))}
      </div>
    </section>
  );
}
