import { type ReactNode, useState } from 'react';
import type { BrowserLabel } from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SelectBox } from '../../shell/kit/SelectBox';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Switch } from '../../shell/kit/Switch';
import {
  type BrowserSettings,
  ENGINE_AGENT_BROWSER,
  ENGINE_CHROME,
  IDLE_TIMEOUT_CHOICES,
  IDLE_TIMEOUT_NEVER,
  validateSocksProxy,
} from './browserSettings';
import { proxyErrorText } from './browserSettingsTexts';
import type { BrowserSettingsStore, SaveState, SettingKey } from './useBrowserSettings';

interface RowsProps {
  host: BrowserLabel;
  settings: BrowserSettings;
  store: BrowserSettingsStore;
}

const phaseTexts: Record<SaveState['phase'], string> = {
  saving: 'Сохраняем…',
  saved: 'Сохранено',
  error: 'Не сохранилось. Попробуйте ещё раз.',
};

/** The status of the last save, shown in the row of the changed setting. */
function SaveStatus({ state, of }: { state: SaveState | null; of: SettingKey }) {
  if (state?.key !== of) return null;
  return (
    <span className={`ds580-save is-${state.phase}`} data-save580={state.phase} role="status">
      {translate(phaseTexts[state.phase])}
    </span>
  );
}

export function BrowserRows({ host, settings, store: { saveState, save } }: RowsProps) {
  const { t } = useI18n();
  const isSaving = saveState?.phase === 'saving';
  const toggle = (key: SettingKey, label: string, isOn: boolean, onChange: () => void) => (
    <Switch
      label={label}
      checked={isOn}
      disabled={isSaving}
      data-switch580={key}
      onChange={onChange}
    />
  );
  const withSaveStatus = (key: SettingKey, text: ReactNode) => (
    <>
      {text} <SaveStatus state={saveState} of={key} />
    </>
  );
  const { builtInEnabled, localNetwork, engine, engineEditable } = settings;
  const isNewEngine = engine === ENGINE_AGENT_BROWSER;
  return (
    <SettingsGroup>
      <SettingsRow
        label={withSaveStatus('browser', host.label)}
        sub={
          host.cloud
            ? host.description
            : t('Бот открывает сайты и ищет в отдельном браузере Tolva на этом компьютере.')
        }
        trailing={toggle('browser', t('Встроенный браузер'), builtInEnabled, () =>
          save(
            'browser',
            { features: { browser: !builtInEnabled } },
            { builtInEnabled: !builtInEnabled, state: builtInEnabled ? 'off' : 'unknown' },
          ),
        )}
      />
      <SettingsRow
        label={withSaveStatus('idle', t('Закрывать неиспользуемые браузеры через'))}
        trailing={
          <IdleTimeoutSelect
            settings={settings}
            isDisabled={isSaving}
            onChoose={(minutes) =>
              save(
                'idle',
                { browserEngine: { idleTimeoutMinutes: minutes || null } },
                { idleTimeoutMinutes: minutes },
              )
            }
          />
        }
      />
      <ProxyRow settings={settings} isSaving={isSaving} save={save}>
        {withSaveStatus(
          'proxy',
          t('Трафик браузера пойдёт через этот прокси. Только адрес и порт, без логина и пароля.'),
        )}
      </ProxyRow>
      {localNetwork !== null && (
        <SettingsRow
          label={withSaveStatus('lan', t('Доступ к локальной сети'))}
          sub={t('Разрешить браузеру открывать адреса в вашей сети (роутер, NAS, localhost).')}
          trailing={toggle('lan', t('Доступ к локальной сети'), localNetwork, () =>
            save(
              'lan',
              { browserEngine: { egress: { localNetwork: !localNetwork } } },
              { localNetwork: !localNetwork },
            ),
          )}
        />
      )}
      {engineEditable && (
        <SettingsRow
          label={withSaveStatus(
            'engine',
            <>
              {t('Новый браузер')} <Pill>{t('Ранний доступ')}</Pill>
            </>,
          )}
          sub={t(
            'Новый браузерный движок Tolva: быстрее и устойчивее на сложных сайтах. Его можно выключить в любой момент.',
          )}
          trailing={toggle('engine', t('Новый браузер'), isNewEngine, () => {
            const next = isNewEngine ? ENGINE_CHROME : ENGINE_AGENT_BROWSER;
            return save('engine', { browserEngine: { engine: next } }, { engine: next });
          })}
        />
      )}
    </SettingsGroup>
  );
}

interface IdleTimeoutSelectProps {
  settings: BrowserSettings;
  isDisabled: boolean;
  onChoose: (minutes: number) => void;
}

function IdleTimeoutSelect({
  settings: { idleTimeoutMinutes, idleDefault },
  isDisabled,
  onChoose,
}: IdleTimeoutSelectProps) {
  const { t } = useI18n();
  const choices = [...new Set([...IDLE_TIMEOUT_CHOICES, idleTimeoutMinutes])]
    .filter((minutes) => minutes !== IDLE_TIMEOUT_NEVER)
    .sort((one, other) => one - other);
  return (
    <SelectBox
      aria-label={t('Закрывать неиспользуемые браузеры через')}
      value={idleTimeoutMinutes}
      disabled={isDisabled}
      onChange={({ target }) => onChoose(Number(target.value))}
    >
      {choices.map((value0) => (
        <option key={value0} value={value0}>
          {value0 === idleDefault
            ? t('По умолчанию · {value0} мин', { value0 })
            : t('{value0} мин', { value0 })}
        </option>
      ))}
      <option value={IDLE_TIMEOUT_NEVER}>{t('Никогда')}</option>
    </SelectBox>
  );
}

interface ProxyRowProps {
  settings: BrowserSettings;
  isSaving: boolean;
  save: BrowserSettingsStore['save'];
  children: ReactNode;
}

function ProxyRow({ settings, isSaving, save, children }: ProxyRowProps) {
  const { t } = useI18n();
  const [typed, setTyped] = useState('');
  const [error, setError] = useState<string | null>(null);
  const { proxySaved, proxyEditable } = settings;
  const saveProxy = (proxy: string) =>
    save(
      'proxy',
      { browserEngine: { egress: { proxy } } },
      { proxySaved: proxy !== '', proxyConfigured: proxy !== '' },
    );
  const submit = async () => {
    const validation = validateSocksProxy(typed);
    setError(validation.ok ? null : proxyErrorText(validation.reason));
    if (validation.ok && (await saveProxy(validation.value))) setTyped('');
  };
  return (
    <div className="ds580-proxy">
      <SettingsRow
        label={t('SOCKS5-прокси')}
        sub={children}
        trailing={
          <Pill tone={proxySaved ? 'success' : 'muted'}>
            {proxySaved ? t('Прокси сохранён') : t('Прокси нет')}
          </Pill>
        }
      />
      {proxyEditable ? (
        <form
          onSubmit={(event) => {
            event.preventDefault();
            void submit();
          }}
        >
          <input
            className="text-input"
            aria-label={t('SOCKS5-прокси')}
            placeholder="socks5://host:1080"
            value={typed}
            aria-invalid={error !== null}
            autoComplete="off"
            autoCapitalize="off"
            spellCheck={false}
            data-1p-ignore=""
            data-lpignore="true"
            onChange={({ target }) => {
              setTyped(target.value);
              setError(null);
            }}
          />
          <Button type="submit" variant="primary" disabled={isSaving || !typed.trim()}>
            {t('Сохранить')}
          </Button>
          {proxySaved && (
            <Button disabled={isSaving} onClick={() => saveProxy('')}>
              {t('Убрать прокси')}
            </Button>
          )}
        </form>
      ) : (
        <p>{t('Прокси меняет администратор команды')}</p>
      )}
      {error && <p role="alert">{error}</p>}
    </div>
  );
}
