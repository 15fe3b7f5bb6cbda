/*
 * Offers ways to install a provider's CLI: a button that lets the engine do it, a command to copy,
 * and a link to the instructions. Each appears only if the install record has the data for it.
 * useInstall starts the installation and reports its step, which is turned into a progress line.
 */
import type { ProviderInstallProgress } from '../../../engine/endpoints/providers';
import type { ProviderInstall } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { CopyCommand } from './CopyCommand';
import type { ConnectionMethodProps } from './connectionMethod';
import { useInstall } from './useInstall';

/**
 * Returns the command for the operating system of the browser, or else the first one. The program
 * is usually installed on the same computer.
 */
function getInstallCommand({ command = {} }: ProviderInstall): string | undefined {
  // Any user agent without "Mac", Windows included, looks up the "linux" command. If a record has
  // only "darwin", Linux users get that one, and an empty record gives undefined, which hides the
  // command.
  const system = navigator.userAgent.includes('Mac') ? 'darwin' : 'linux';
  return command[system] ?? Object.values(command)[0];
}

/**
 * Uses decimal megabytes and rounds to the nearest: 12,400,000 bytes give 12, and 400,000 give 0.
 */
const toMegabytes = (bytes: number) => Math.round(bytes / 1_000_000);

function useProgressText(step: ProviderInstallProgress['step']): string | null {
  const { t } = useI18n();
  if (!step) return null;
  if (step.phase === 'checking') return t('Проверяем установленные файлы…');
  const value0 = toMegabytes(step.bytes);
  // The total is null when the size of the download is unknown, and then only the loaded amount is
  // shown. With 12,400,000 of 50,000,000 bytes the text names 12 and 50.
  return step.total === null
    ? t('Загружено {value0} МБ', { value0 })
    : t('Загружено {value0} из {value1} МБ', { value0, value1: toMegabytes(step.total) });
}

interface InstallSectionProps extends Omit<ConnectionMethodProps, 'onClose'> {
  install: ProviderInstall;
}

export function InstallSection({ instance, install, action, apply }: InstallSectionProps) {
  const { t } = useI18n();
  // Renamed to begin because the install prop already uses that name.
  const { isInstalling, step, install: begin } = useInstall({ instance, action, apply });
  const progress = useProgressText(step);
  const command = getInstallCommand(install);
  return (
    <section className="provider-part" data-provider-install="">
      <h3>{install.managed?.label ?? t('Установка провайдера')}</h3>
      <p>
        {install.server
          ? t('Tolva может установить поддерживаемый CLI на компьютер, где он работает.')
          : t('Установите официальный CLI, затем вернитесь сюда и проверьте его.')}
      </p>
      {install.server && (
        <Button disabled={action.running !== null || isInstalling} onClick={begin}>
          {isInstalling && <Spinner />}
          {isInstalling
            ? t('Устанавливается…')
            : t('Установить {value0}', { value0: instance.displayName })}
        </Button>
      )}
      {progress && <p role="status">{progress}</p>}
      {command && (
        <CopyCommand
          command={command}
          label={t('Скопировать команду установки')}
          onError={action.setError}
        />
      )}
      {install.docsUrl && (
        <a href={install.docsUrl} target="_blank" rel="noopener noreferrer">
          {t('Официальная инструкция по установке')}
        </a>
      )}
    </section>
  );
}
