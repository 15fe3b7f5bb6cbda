/*
 * Shows the host, access mode, hash and start rule of a mint template as a list of terms. It only
 * reads the spec and offers no controls.
 */
import type { ConnectorMintSpec } from '../../../engine/connectors/types';
import { useI18n } from '../../../i18n/I18nProvider';

/** Previews a read-only template on devices that cannot run it. */
export function TemplatePreview({ id, mint }: { id: string; mint: ConnectorMintSpec }) {
  const { t } = useI18n();
  // The host and path are joined as they are, so one of them must bring the slash. A missing hash
  // drops its row, and a present one is cut to 16 characters with the full text in the title.
  const { defaultHost, basePath, authType, envName, expectedManifestSha256: sha256 } = mint;
  return (
    <dl className="wave1-mint-template" data-mint-template-665={id}>
      <dt>{t('Хост API')}</dt>
      <dd>
        <code>{defaultHost + basePath}</code>
      </dd>
      <dt>{t('Доступ')}</dt>
      <dd>
        {authType === 'none'
          ? t('Только чтение · без ключа')
          : t('Только чтение · ключ из сейфа ({value0})', { value0: envName })}
      </dd>
      {sha256 && (
        <>
          <dt>{t('Отпечаток шаблона')}</dt>
          <dd title={sha256}>
            <code>{`${sha256.slice(0, 16)}…`}</code>
          </dd>
        </>
      )}
      <dt>{t('Запуск')}</dt>
      <dd>{t('Выключен — включаете только вы после проверки чтения')}</dd>
    </dl>
  );
}
