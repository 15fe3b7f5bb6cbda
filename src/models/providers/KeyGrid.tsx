/*
 * Renders a settings card with one row per API key section that the engine has a matching instance
 * for. The engine store decides which rows exist, while the settings store decides whether a row
 * reads as saved and whether an error replaces the list. The card edits nothing itself: a row's
 * button passes its section to onOpen, and the parent takes over from there.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { UnavailableState } from '../../shell/kit/UnavailableState';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { API_KEY_SECTIONS, hasSavedKey, instanceIdOfKeySection } from './keySections';

/**
 * Derived from the table itself, so a section added to API_KEY_SECTIONS is accepted here without
 * editing this type.
 */
export type KeySection = (typeof API_KEY_SECTIONS)[number];

/** All API keys that the engine supports, and which of them are saved. */
export function KeyGrid({ onOpen }: { onOpen: (section: KeySection) => void }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const config = useStore(settingsStore, (state) => state.config);
  const error = useStore(settingsStore, (state) => state.configError);
  // The id of a section must match an instanceId exactly after conversion. Filtering the table
  // rather than the instances keeps the table's order and yields a section once, even if several
  // instances match.
  const supported = API_KEY_SECTIONS.filter(([id]) =>
    instances.some(({ instanceId }) => instanceId === instanceIdOfKeySection(id)),
  );
  // An error keeps the card on screen even without rows, because the retry button lives inside it.
  // The card disappears only when there is neither an error nor a supported section.
  if (!error && supported.length === 0) return null;
  return (
    <section className="surface-card settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Другой способ')}</span>
        <h3>{t('Подключение по API-ключу')}</h3>
      </header>
      <p>{t('Статус говорит только о том, что ключ сохранён; сам ключ не показывается.')}</p>
      {error ? (
        <UnavailableState description={error} onRetry={settingsStore.loadConfig} />
      ) : (
        <ul className="rows rows--plain">
          {supported.map((section) => {
            const [id, label] = section;
            // The flag changes wording only; adding and replacing a key both open the same
            // section.
            const isSaved = hasSavedKey(config, id);
            const verb = isSaved ? t('Заменить') : t('Добавить');
            return (
              <Row
                as="li"
                key={id}
                title={<strong>{label}</strong>}
                note={isSaved ? t('Ключ сохранён') : t('Ключ не добавлен')}
                actions={
                  <Button
                    variant="ghost"
                    size="sm"
                    aria-label={`${verb}: ${label}`}
                    onClick={() => onOpen(section)}
                  >
                    {verb}
                  </Button>
                }
              />
            );
          })}
        </ul>
      )}
    </section>
  );
}
