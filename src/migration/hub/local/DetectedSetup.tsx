/*
 * Lists the skills and MCP servers that were detected and imports the kinds the user has ticked.
 * The detection and the action come from the parent, while the two checkboxes and the summary of
 * the last import are local state. The start function runs the import through the action, turns
 * the answer of the engine into the summary and returns a separate text for the notice.
 */
import { useState } from 'react';
import type { SetupDetection, SetupItem } from '../../../engine/endpoints/setupImport';
import { asList, asNumber, asRecord } from '../../../engine/records/coerce';
import { useI18n } from '../../../i18n/I18nProvider';
import type { translate } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../../shell/kit/useFocusAfterBusy';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import type { LocalAction } from './useLocalAction';

/** Formats the result of importing skills and MCP servers. The engine may omit either part. */
function formatSetupResult(response: unknown, t: typeof translate): string {
  const { skills, tools } = asRecord(response);
  // Turns the three lists of a part into the placeholders of the texts below. With two entries
  // added, one present and none skipped, the result is 2, 1 and 0.
  const counts = (part: unknown) => {
    const { added, present, skipped } = asRecord(part);
    const [value0, value1, value2] = [added, present, skipped].map((list) => asList(list).length);
    return { value0: value0 ?? 0, value1: value1 ?? 0, value2: value2 ?? 0 };
  };
  // A missing part leaves a falsy value here instead of a text, so it is not reported as zero
  // items.
  const skillsText =
    skills &&
    t(
      'Скиллы: добавлено {value0}, уже были {value1}, пропущено {value2}. Файлов оставлено для проверки: {value3}. ',
      { ...counts(skills), value3: asNumber(asRecord(skills).filesLeftOut) },
    );
  const toolsText =
    tools && t('MCP: добавлено {value0}, уже были {value1}, пропущено {value2}.', counts(tools));
  // The skills text ends with a space that separates it from the MCP text. If there is no MCP
  // text, trim removes that space. If both parts are missing, the result is empty and no summary
  // is shown.
  return `${skillsText || ''}${toolsText || ''}`.trim();
}

interface DetectedSetupProps {
  detection: SetupDetection;
  action: LocalAction;
}

/** Imports the skills and MCP servers of other programs on this computer. */
export function DetectedSetup({ detection: { skills, tools }, action }: DetectedSetupProps) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // Both boxes start ticked, even when nothing of that kind was found.
  const [wantsSkills, setWantsSkills] = useState(true);
  const [wantsTools, setWantsTools] = useState(true);
  const [result, setResult] = useState('');
  // The section gets this ref and a tabIndex of -1, which lets code move the focus to it without
  // adding it to the tab order.
  const part = useFocusAfterBusy<HTMLElement>(action.running !== null);
  // A ticked box counts just when its list has items. With no skills and two tools, unticking the
  // tools disables the button although the skills box is still ticked.
  const hasChoice = (wantsSkills && skills.length > 0) || (wantsTools && tools.length > 0);

  const start = () => {
    // The old summary is cleared first, so that it does not stay on screen if the new import
    // fails.
    setResult('');
    return action.runWithNotice('setup', async () => {
      // The summary is set after the engine has answered. If importSetup fails, neither the
      // summary nor the text for the notice is produced.
      setResult(formatSetupResult(await settingsStore.importSetup(wantsSkills, wantsTools), t));
      return t('Выбранные элементы импортированы. Ничего другого не записывалось.');
    });
  };
  // The key joins the source and the name, because two programs can have an item with the same
  // name.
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

  // The button is disabled during any running action, but the spinner appears just for "setup".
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
