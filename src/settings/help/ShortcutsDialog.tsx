/*
 * Lists keyboard shortcuts for reading; it binds no keys, so a change here alters only what is
 * displayed.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { AppModal } from '../../shell/kit/AppModal';
import { useGeneralPref } from '../../shell/stores/generalPrefs';
import './help.css';

export function ShortcutsDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const sendsWithModifier = useGeneralPref('sendWithModEnter');
  // The last two rows swap roles with the preference. When it is on, ⌘↵ sends and Enter starts a
  // new line; when it is off, Enter sends and ⇧ Enter starts one. Labels also serve as React keys,
  // so they must stay distinct after translation.
  const shortcuts = [
    [t('Поиск'), '⌘ K'],
    [t('Настройки'), '⌘ ,'],
    [t('Сочетания клавиш'), '⌘ /'],
    [t('Начать заново'), '⌘ ⇧ K'],
    [t('Вставить снимок экрана'), '⌘ V'],
    [t('Отправить сообщение'), sendsWithModifier ? '⌘↵' : 'Enter'],
    [t('Новая строка'), sendsWithModifier ? 'Enter' : '⇧ Enter'],
  ] as const;
  return (
    <AppModal title={t('Сочетания клавиш')} className="decision460-modal" onClose={onClose}>
      <dl className="help-shortcuts">
        {shortcuts.map(([label, keys]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>
              <kbd>{formatShortcut(keys)}</kbd>
            </dd>
          </div>
        ))}
      </dl>
    </AppModal>
  );
}
