/*
 * Renders the theme card as a Choices group. The current value and its setter both come from the
 * workspace theme, so the component holds no state of its own and a choice goes straight to
 * `setPreference`.
 */
import { Monitor, Moon, Sun } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { Choices } from './Choices';
import '../layout/settings.css';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import './ThemeChoice.css';

/**
 * The texts are translation keys, passed to `t` during rendering because the language is only
 * known there. `as const` keeps the ids as literal types.
 */
const THEME_OPTIONS = [
  { id: 'light', label: 'Светлая', description: 'Тёплый светлый фон', Icon: Sun },
  { id: 'dark', label: 'Тёмная', description: 'Обсидиан и спокойная латунь', Icon: Moon },
  {
    id: 'system',
    label: 'Как в системе',
    description: 'Следовать настройке устройства',
    Icon: Monitor,
  },
] as const;

export function ThemeChoice() {
  const { t } = useI18n();
  // The check mark follows the preference, not the colors in effect: with `system` chosen on a
  // dark device, "Как в системе" is marked, not "Тёмная".
  const { preference, setPreference } = useWorkspace().theme;
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Тема')}</span>
        <h3>{t('Спокойная тема для любого времени дня')}</h3>
      </header>
      <Choices
        label={t('Тема')}
        className="theme-choice"
        options={THEME_OPTIONS.map(({ id, label, description, Icon }) => ({
          id,
          content: (
            <>
              <Icon aria-hidden />
              <span>
                <strong>{t(label)}</strong>
                <small>{t(description)}</small>
              </span>
              <SelectedCheck isOn={id === preference} className="theme-choice__check" />
            </>
          ),
        }))}
        value={preference}
        onChoose={setPreference}
      />
    </section>
  );
}
