/*
 * Offers an app for download and reports what the saved file lacks. A click passes the app to
 * exportOfflineHtml, and the count of missing libraries in its result decides whether the notice
 * appears. The button is disabled during the export, so a second one cannot start beside it.
 */
import { Download as DownloadIcon } from 'lucide-react';
import { useState } from 'react';
import type { LibraryId } from '../../engine/sandbox/libraries';
import { useI18n } from '../../i18n/I18nProvider';
import { exportOfflineHtml } from '../canvas/exportOfflineHtml';

export interface AppDownload {
  html: string;
  title: string;
  libs: LibraryId[];
  fileName: string;
}

/**
 * Saves the app as one HTML file. Shows a notice if libraries could not be included in the file.
 */
export function DownloadButton({ download }: { download: AppDownload }) {
  const { t } = useI18n();
  const [isSaving, setIsSaving] = useState(false);
  const [missing, setMissing] = useState(0);

  async function save() {
    setIsSaving(true);
    // Removes the notice of an earlier save, which says nothing about this one.
    setMissing(0);
    const { fileName, html, title, libs } = download;
    // A failed export becomes null instead of an exception, so the lines below still run and the
    // button is enabled again.
    const result = await exportOfflineHtml(fileName, html, title, libs).catch(() => null);
    setIsSaving(false);
    setMissing(result?.missing ?? 0);
  }

  return (
    <>
      <button
        type="button"
        className="sandbox-seq74__btn"
        data-sandbox-download-seq74=""
        disabled={isSaving}
        onClick={save}
      >
        <DownloadIcon size={16} strokeWidth={1.75} aria-hidden />
        {t('Скачать .html')}
      </button>
      {missing > 0 && (
        <span className="sandbox-seq74__saved" role="status">
          {t(
            'Файл сохранён без сети; не вшито библиотек: {value0} — эти части в файле не заработают',
            { value0: missing },
          )}
        </span>
      )}
    </>
  );
}
