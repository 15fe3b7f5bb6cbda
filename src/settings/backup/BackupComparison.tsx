/*
 * Turns the preview of a backup into a table with one column for the backup and one for the
 * workspace. Each row has a single reader that is applied to both sides, so the two cells are
 * formatted alike. Null means that a figure is unknown, and it decides which rows and notes
 * appear.
 */
import type { BackupContents, BackupPreview } from '../../engine/endpoints/backup';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import './BackupComparison.css';

const MAX_NAMES = 6;

/** Returns the names of some bots and the number of the others. */
function formatBotNames({ bots, botNames }: BackupContents): string | null {
  if (bots === null) return null;
  const named = botNames.slice(0, MAX_NAMES);
  // The total may exceed the listed names: 9 bots with 6 names shown end in "+3", and 2 bots with
  // 2 names get no suffix.
  const more = bots - named.length;
  return [...named, ...(more > 0 ? [`+${more}`] : [])].join(', ');
}

/** Compares the content of a backup with the current workspace, which it would replace. */
export function BackupComparison({ preview }: { preview: BackupPreview }) {
  const { t } = useI18n();
  const savedAt = formatDateTime(preview.savedAt);
  // Only a missing figure becomes null. A count of 0 is a real answer and is shown as "0".
  const count = (figure: number | null) => figure?.toLocaleString(uiLocale()) ?? null;
  // The order here is the order of the rows. The labels also serve as React keys, so they must
  // differ.
  const all: [string, (contents: BackupContents) => string | null][] = [
    [t('Боты'), formatBotNames],
    [t('Чаты'), ({ threads }) => count(threads)],
    [t('Сообщения'), ({ messages }) => count(messages)],
    [t('Последнее сообщение'), ({ newestAt }) => formatDateTime(newestAt)],
    [t('Файлы'), ({ files }) => count(files)],
    [t('Комнаты проектов'), ({ rooms }) => count(rooms)],
  ];
  // A row stays if either side knows its figure, and the other cell then shows a dash.
  const rows = all
    .map(([name, read]) => ({ name, there: read(preview), here: read(preview.here) }))
    .filter(({ there, here }) => there !== null || here !== null);
  return (
    <>
      {savedAt && <p>{t('Копия сохранена {value0}.', { value0: savedAt })}</p>}
      {rows.length > 0 && (
        <table className="backup-comparison">
          <thead>
            <tr>
              <td />
              <th scope="col">{t('В копии')}</th>
              <th scope="col">{t('Сейчас здесь')}</th>
            </tr>
          </thead>
          <tbody>
            {rows.map(({ name, there, here }) => (
              <tr key={name}>
                <th scope="row">{name}</th>
                <td>{there ?? '—'}</td>
                <td>{here ?? '—'}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <p>
        {t('Того, чего нет в копии, здесь больше не будет. Если оно нужно, сначала экспортируйте.')}
      </p>
      {preview.rooms !== null && (
        <p>
          {t(
            'Комнаты проектов, которые есть, останутся как есть. Потерянные вернутся с вами одним, с пометкой, что они из копии.',
          )}
        </p>
      )}
    </>
  );
}
