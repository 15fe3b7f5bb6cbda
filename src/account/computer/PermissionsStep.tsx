/*
 * Shows a row for each macOS permission and opens the matching system settings on request. The
 * parent owns the permission state and passes it in as known, while this step keeps only what
 * concerns its own help: the permission asked for last, the manual steps and the error. After each
 * attempt it refreshes the state, and a granted row loses its button. If the app can read
 * permissions the user is told that the status updates by itself; otherwise a button lets them
 * confirm both grants.
 */
import { Check, ToggleRight } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { openPermissionSettings, type Permission } from './permissions';
import type { PermissionsState } from './usePermissions';

/**
 * The texts are translation keys in Russian and must go through t before display. Each id is also
 * the key into permissions, so it has to match the field there. The array order is the order on
 * screen.
 */
const rows: { id: Permission; name: string; text: string; note?: string; manual: string }[] = [
  {
    id: 'accessibility',
    name: 'Универсальный доступ',
    text: 'Позволяет выполнять ваши действия в приложениях.',
    manual: 'Выберите «Универсальный доступ».',
  },
  {
    id: 'screenRecording',
    name: 'Запись экрана',
    text: 'Позволяет видеть окно, с которым вы просите помочь.',
    note: 'После включения macOS попросит перезапустить Tolva — это нормально',
    manual: 'Выберите «Запись экрана и системного звука».',
  },
];

/**
 * Numbered instructions for the case where the settings window could not be opened from here. Only
 * the third item depends on the permission.
 */
function ManualSteps({ permission }: { permission: Permission }) {
  const { t } = useI18n();
  // find can return undefined, and then that item is left out while the general ones remain.
  const choice = rows.find(({ id }) => id === permission);
  return (
    <div data-setup-manual-steps={permission}>
      <strong>{t('Откройте настройки вручную (macOS)')}</strong>
      <ol>
        <li>{t('Откройте меню Apple → Системные настройки.')}</li>
        <li>{t('Откройте «Конфиденциальность и безопасность».')}</li>
        {choice && <li>{t(choice.manual)}</li>}
        <li>{t('Включите переключатель рядом с Tolva и вернитесь сюда.')}</li>
      </ol>
    </div>
  );
}

/** The two macOS permissions that the desktop app needs. */
export function PermissionsStep({ known }: { known: PermissionsState }) {
  const { t } = useI18n();
  const { permissions, canRead, refresh, allowAll } = known;
  // The general button below the rows has no permission of its own, so it reopens the one asked
  // for last. Before any row is pressed that is accessibility.
  const [last, setLast] = useState<Permission>('accessibility');
  // Null hides the manual steps; a value says which permission they describe.
  const [manual, setManual] = useState<Permission | null>(null);
  const { run, error, setError } = useAction();
  // One missing permission is enough. With accessibility granted and screen recording not, the
  // live hint or the confirmation button still shows.
  const isMissing = !permissions.accessibility || !permissions.screenRecording;
  // Shared by the row buttons and the general button, so both go through the same outcome
  // handling.
  const open = (permission: Permission) => {
    setLast(permission);
    // The permission serves as the name of the action. The wrapper comes from useAction, which
    // also supplies the error shown at the bottom.
    return run(permission, async () => {
      const outcome = await openPermissionSettings(permission);
      // Any outcome but 'manual' clears older instructions, so steps for one permission do not
      // linger after the settings opened for the other.
      setManual(outcome === 'manual' ? permission : null);
      // A failed attempt shows an error in place of the manual list, because the line above has
      // just set manual to null.
      if (outcome === 'failed') {
        setError(t('Не удалось открыть Системные настройки. Откройте их вручную.'));
      }
      // Runs whatever the outcome was, so a permission granted earlier shows up even if the
      // settings did not open.
      await refresh();
    });
  };
  return (
    <>
      <h3 id="setup-468-permissions">{t('Системные разрешения')}</h3>
      <p>{t('Два разрешения — и Tolva сможет помогать на этом компьютере.')}</p>
      <ul className="computer-setup-468__rows" data-setup574-permissions="">
        {rows.map(({ id, name, text, note }) => (
          <li
            key={id}
            className={permissions[id] ? 'is-allowed' : undefined}
            data-setup574-permission={id}
          >
            <div>
              <strong>{t(name)}</strong>
              <p>{t(text)}</p>
              {note && <small data-setup574-restart-note="">{t(note)}</small>}
            </div>
            <span
              aria-live="polite"
              data-setup574-status={permissions[id] ? 'granted' : 'missing'}
              data-granted={permissions[id]}
            >
              {permissions[id] && <Check aria-hidden="true" />}
              {permissions[id] ? t('Завершено') : t('Не выдано')}
            </span>
            {!permissions[id] && (
              <Button
                size="sm"
                data-setup574-grant={id}
                aria-label={`${t('Выдать доступ →')} ${t(name)}`}
                onClick={() => open(id)}
              >
                {t('Выдать доступ →')}
              </Button>
            )}
          </li>
        ))}
      </ul>
      {canRead && isMissing && (
        <p data-setup574-live="">
          {t('Статус обновится сам, как только вы включите Tolva в Системных настройках.')}
        </p>
      )}
      <div className="computer-setup-468__hint">
        <ToggleRight aria-hidden="true" />
        <p>{t('В открывшемся окне включите Tolva в списке и вернитесь сюда.')}</p>
        <Button size="sm" onClick={() => open(last)}>
          {t('Открыть Системные настройки')}
        </Button>
      </div>
      {manual && <ManualSteps permission={manual} />}
      {!canRead && isMissing && (
        <Button variant="ghost" onClick={allowAll}>
          {t('Я выдал оба разрешения')}
        </Button>
      )}
      {error && <FormError>{error}</FormError>}
    </>
  );
}
