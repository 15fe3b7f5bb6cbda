/*
 * Lets the user pick or type the path of a CLI, tries it through the engine, and stores it on the
 * instance. The path starts from the instance, and a lookup on mount can replace the candidate
 * list. A test result is kept together with the path it was made for, and saving is possible only
 * while the two match. After saving, the instances are reloaded: a ready instance goes on to
 * apply() and the dialog closes, otherwise a notice asks for the next step.
 */
import { type FormEvent, useEffect, useEffectEvent, useState } from 'react';
import {
  type CliCheck,
  getCliCandidates,
  patchInstance,
  testCli,
} from '../../../engine/endpoints/providers';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { SelectField } from '../../../shell/kit/SelectField';
import { TextField } from '../../../shell/kit/TextField';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isInstanceReady } from '../../instances';
import type { ConnectionMethodProps } from './connectionMethod';

/** Sets the path of a command-line agent. The path is tested before it can be saved. */
export function CliForm({ instance, action, apply, onClose }: ConnectionMethodProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { api } = engine;
  const { instanceId, cliDefault } = instance;
  const { run, setError } = action;
  const isBusy = action.running !== null;
  const [path, setPath] = useState(instance.cli ?? '');
  const [candidates, setCandidates] = useState(instance.cliCandidates);
  const [tested, setTested] = useState<(CliCheck & { path: string }) | null>(null);
  const trimmedPath = path.trim();
  // Comparing the paths also covers a path set by applyCandidates, which does not clear the
  // result: a test of "/opt/c" does not count once the field holds "/opt/a".
  const works = tested?.ok === true && tested.path === trimmedPath;

  // An effect event reads the current instance.cli, so a change of that value does not start the
  // lookup again.
  const applyCandidates = useEffectEvent((found: string[]) => {
    setCandidates(found);
    if (instance.cli && found.includes(instance.cli)) setPath(instance.cli);
  });
  useEffect(() => {
    // A lookup that finishes after unmounting, or after its inputs changed, must not overwrite
    // newer candidates. A failed lookup is ignored, which leaves the current list in place.
    let isCancelled = false;
    getCliCandidates(api, cliDefault ?? instanceId).then(
      (found) => isCancelled || applyCandidates(found),
      () => {},
    );
    return () => {
      isCancelled = true;
    };
  }, [api, instanceId, cliDefault]);

  const change = (next: string) => {
    setPath(next);
    setTested(null);
  };
  const test = () =>
    run('cliTest', async () => {
      setTested(null);
      const check = await testCli(api, trimmedPath, instance.driverKind);
      setTested({ ...check, path: trimmedPath });
      if (check.ok) return;
      setError(check.message || t('Не удалось запустить этот CLI. Проверьте путь и установку.'));
    });
  const save = async (event: FormEvent) => {
    event.preventDefault();
    if (!works) return;
    // Set inside the action but read after it, because a path can be saved while the provider
    // still needs a sign-in.
    let isReady = false;
    const isSaved = await run('cliSave', async () => {
      await patchInstance(api, instanceId, { cli: trimmedPath });
      // If the reload returns nothing or lacks this instance, isReady stays false and the notice
      // is shown instead of calling apply().
      const saved = (await engine.refreshInstances())?.find((one) => one.instanceId === instanceId);
      isReady = saved !== undefined && isInstanceReady(saved);
      if (isReady) return apply();
      engine.setNotice(t('CLI сохранён. Теперь войдите или нажмите «Проверить».'));
    });
    // isReady becomes true before apply() runs, so isSaved is needed too: if apply() fails, the
    // dialog stays open with the error.
    if (isSaved && isReady) onClose();
  };

  return (
    <form className="provider-part" data-provider-cli="" onSubmit={save}>
      <h3>{t('Указать CLI')}</h3>
      <p>
        {t(
          'Найдите установленную программу или введите полный путь к ней. Tolva проверит её до сохранения.',
        )}
      </p>
      {candidates.length > 0 && (
        <SelectField
          label={t('Найденные CLI')}
          disabled={isBusy}
          value={candidates.includes(path) ? path : ''}
          options={[['', t('Выберите файл')], ...candidates.map((one) => [one, one] as const)]}
          onChange={change}
        />
      )}
      <TextField
        label={t('Путь к CLI')}
        placeholder="/absolute/path/to/cli"
        autoComplete="off"
        spellCheck={false}
        disabled={isBusy}
        value={path}
        onChange={(event) => change(event.target.value)}
      />
      {works && (
        <p className="provider-good" role="status">
          {tested.version
            ? t('CLI работает · {value0}', { value0: tested.version })
            : t('CLI работает, его можно сохранить')}
        </p>
      )}
      <div className="provider-actions">
        <Button disabled={isBusy || !trimmedPath} onClick={test}>
          {t('Проверить CLI')}
        </Button>
        <Button variant="primary" type="submit" disabled={isBusy || !works}>
          {t('Сохранить CLI')}
        </Button>
      </div>
    </form>
  );
}
