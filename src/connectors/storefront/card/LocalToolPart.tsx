/*
 * Shows what a connector that runs on the user's computer needs: its command, a readiness check,
 * the paths and the licence links. Two conditions shape the layout: whether the storefront runs in
 * the cloud, and whether the settings already hold a wrapper path. Paths typed here are stored in
 * the card through storefront.edit, and the readiness button hands over to
 * storefront.checkDesktopReadiness, whose progress is read from card.busy.
 */
import type { ConnectorLocalSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { trustedInstallDocsUrl } from '../../setup/checks';
import { WRAPPER_FILE } from '../../setup/craftPaths';
import { AdvancedSection } from './AdvancedSection';
import type { CardPartProps } from './CardPartProps';

/**
 * The rel value keeps the opened page from reaching this window through window.opener and leaves
 * out the Referer header.
 */
const newTabProps = { target: '_blank', rel: 'noopener noreferrer' } as const;
/**
 * Paths have to stay exactly as typed, so browser suggestions and spelling marks are turned off
 * for both path fields.
 */
const plainTextProps = { autoComplete: 'off', spellCheck: false } as const;

/**
 * Settings of a program on the user's own computer, with its start command, project folder and
 * download links.
 */
export function LocalToolPart({
  spec,
  card,
  storefront,
  local,
}: CardPartProps & { local: ConnectorLocalSpec }) {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  // This path comes from the saved settings, while card.wrapperPath is what the user is typing
  // now. Only the saved one hides the wrapper field.
  const knownWrapper = useStore(settingsStore, ({ config }) => config?.craftWrapperPath);
  const { isCloud } = storefront;
  // Either source is enough: a readiness flag on the card or a saved path. With craftReady false
  // and a saved path, the cloud view still says that the wrapper was found.
  const isFound = card.craftReady || Boolean(knownWrapper);
  // The link is built from the checked result and not from the spec's own URL, and it is left out
  // when the check gives nothing back.
  const installDocs = trustedInstallDocsUrl(local.installDocsUrl);

  // The field is built once because it has two possible places: inside the advanced section in the
  // cloud, directly on the card otherwise. The two conditions are opposites, so it appears exactly
  // once.
  const projectField = (
    <TextField
      label={t('Папка проекта')}
      placeholder="/Users/<you>/.tolva/craft-projects/default.cany"
      data-craft-project={spec.id}
      {...plainTextProps}
      value={card.projectPath}
      onChange={(event) => storefront.edit(spec, { projectPath: event.target.value })}
    />
  );
  // On the desktop with a saved wrapper path, both the readiness row and the advanced section are
  // gone and only the project folder is left to fill in. On the desktop without one, the advanced
  // section holds just the wrapper path. In the cloud it holds the project folder, plus the
  // wrapper path if none is saved. Any running task of the card disables the readiness button, but
  // only the 'ready' task shows the spinner.
  return (
    <div className="wave1-local" data-local-only={spec.id}>
      <strong>{t('Только на вашем компьютере')}</strong>
      <code data-local-command={spec.id}>
        {`${local.command} ${WRAPPER_FILE} --project <${t('папка проекта')}>`}
      </code>
      <p>
        {t(
          'Запускается через обёртку Tolva в режиме Clean Room на macOS, без ключей и облака. Видит только выбранную папку проекта. Лицензия: {value0}.',
          { value0: local.license },
        )}
      </p>
      {(isCloud || !knownWrapper) && (
        <div className="wave1-local__found" data-craft-desktop-665={spec.id}>
          <span>
            {isFound
              ? t('Обёртка Tolva найдена — можно подключать')
              : t('Нужна обёртка Tolva на вашем Mac')}
          </span>
          <Button
            size="sm"
            data-craft-readiness-665={spec.id}
            disabled={card.busy !== null}
            onClick={() => storefront.checkDesktopReadiness(spec)}
          >
            {card.busy === 'ready' && <Spinner />}
            {t('Проверить готовность')}
          </Button>
        </div>
      )}
      {(isCloud || !knownWrapper) && (
        <AdvancedSection
          isFolded
          label={t('Расширенные настройки')}
          dataAttributes={{ 'data-craft-advanced-665': spec.id }}
        >
          {!knownWrapper && (
            <TextField
              label={
                <>
                  {t('Путь к обёртке')} (<code>{WRAPPER_FILE}</code>)
                </>
              }
              placeholder={`/opt/tolva/connectors/${WRAPPER_FILE}`}
              data-craft-wrapper={spec.id}
              {...plainTextProps}
              value={card.wrapperPath}
              onChange={(event) => storefront.edit(spec, { wrapperPath: event.target.value })}
            />
          )}
          {isCloud && projectField}
        </AdvancedSection>
      )}
      {!isCloud && projectField}
      <p className="wave1-links">
        {local.licenseHref && (
          <a href={local.licenseHref} data-local-license-link="" {...newTabProps}>
            {t('Лицензия')}
          </a>
        )}
        {local.licenseFiles.map(({ label, href }) => (
          <a key={href} href={href} data-local-license-file={label} {...newTabProps}>
            {label}
          </a>
        ))}
        {installDocs && (
          <a href={installDocs} data-local-install-link="" {...newTabProps}>
            {t('Как установить')}
          </a>
        )}
      </p>
    </div>
  );
}
