import { useState } from 'react';
import type { SetupDetection, SetupItem } from '../../../engine/endpoints/setupImport';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { formatSetupResult } from './formatSetupResult';
import type { LocalAction } from './useLocalAction';

interface DetectedSetupProps {
  detection: SetupDetection;
  action: LocalAction;
}

/** Imports the skills and MCP servers of other programs on this computer. */
export function DetectedSetup({ detection: { skills, tools }, action }: DetectedSetupProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const [wantsSkills, setWantsSkills] = useState(true);
  const [wantsTools, setWantsTools] = useState(true);
  const [result, setResult] = useState('');
  const part = useFocusAfterBusy<HTMLElement>(action.running !== null);
  const hasChoice = (wantsSkills && skills.length > 0) || (wantsTools && tools.length > 0);

  const start = () => {
    setResult('');
    return action.runWithNotice('setup', async () => {
      setResult(formatSetupResult(await settingsStore.importSetup(wantsSkills, wantsTools), t));
      return t('Выбранные элементы импортированы. Ничего другого не записывалось.');
    });
  };
  const renderList = (title: string, items: SetupItem[], empty: string) => (
    <div>
      <h4>
        {title} · {items.length}
      </h4>
      {items.length === 0 && <p>{empty}</p>}
      <ul>
        {items.map(({ name, source }) => (
          <li key={`${source} ${name}`}>
            {name} <small>{source}</small>
          </li>
        ))}
      </ul>
    </div>
  );

  return (
    <section ref={part} className="settings-card local-setup" tabIndex={-1}>
      <header className="settings-card__head">
        <span className="eyebrow">{t('Превью')}</span>
        <h3>{t('Навыки и MCP из других систем')}</h3>
        <Pill>{t('Найдено: {value0}', { value0: skills.length + tools.length })}</Pill>
      </header>
      <div className="local-found">
        {renderList(t('Навыки'), skills, t('Новых навыков не найдено.'))}
        {renderList(t('Инструменты MCP'), tools, t('Новых инструментов MCP не найдено.'))}
      </div>
      <label className="local-check">
        <input
          type="checkbox"
          checked={wantsSkills}
          disabled={skills.length === 0}
          onChange={({ target }) => setWantsSkills(target.checked)}
        />
        <span>
          {t('Импортировать найденные навыки')}
          <small>{t('Файлы с возможными секретами останутся для проверки.')}</small>
        </span>
      </label>
      <label className="local-check">
        <input
          type="checkbox"
          checked={wantsTools}
          disabled={tools.length === 0}
          onChange={({ target }) => setWantsTools(target.checked)}
        />
        <span>
          {t('Импортировать найденные серверы MCP')}
          <small>{t('Только после ответа движка.')}</small>
        </span>
      </label>
      <div className="settings-card__actions">
        <Button disabled={action.running !== null || !hasChoice} onClick={start}>
          {action.running === 'setup' && <Spinner />}
          {t('Импортировать выбранное')}
        </Button>
      </div>
      {result && (
        <div role="status">
          <strong>{t('Импорт завершён')}</strong>
          <p>{result}</p>
        </div>
      )}
    </section>
  );
}
