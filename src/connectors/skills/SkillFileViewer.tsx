import { X } from 'lucide-react';
import { useId, useLayoutEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import './SkillFileViewer.css';

interface SkillFileViewerProps {
  title: string;
  /** Null while the file loads. */
  text: string | null;
  /** Null while the file is not being edited. */
  draft: string | null;
  /** True while any action runs on the page, not only saving this file. */
  busy: boolean;
  isSaving: boolean;
  onDraftChange: (draft: string | null) => void;
  /** Undefined for read-only files. */
  onSave?: (text: string) => void;
  onClose: () => void;
}

/** Shows a SKILL.md file. Edits are saved as a new version of the skill. */
export function SkillFileViewer({
  title,
  text,
  draft,
  busy,
  isSaving,
  onDraftChange,
  onSave,
  onClose,
}: SkillFileViewerProps) {
  const { t } = useI18n();
  const id = useId();
  const viewer = useRef<HTMLElement>(null);
  const isEditing = draft !== null;

  useLayoutEffect(() => viewer.current?.focus(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the viewer becomes taller when its text has loaded
  useLayoutEffect(() => {
    viewer.current?.scrollIntoView?.({ block: 'nearest' });
  }, [text, isEditing]);

  const canSave = isEditing && draft.trim() !== '' && draft !== text;
  return (
    <section ref={viewer} className="skill-file" tabIndex={-1} aria-labelledby={id}>
      <header className="skill-file__head">
        <h4 id={id}>{`${title}/SKILL.md`}</h4>
        {onSave && text !== null && !isEditing && (
          <Button size="sm" onClick={() => onDraftChange(text)}>
            {t('Изменить')}
          </Button>
        )}
        <IconButton label={t('Закрыть')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </header>
      {text === null ? (
        <Spinner label={t('Загружаем…')} />
      ) : isEditing ? (
        // A `form` element, because the settings then warn before the user closes them with
        // unsaved input.
        <form className="skill-file__form">
          <textarea
            className="text-input skill-file__draft"
            // biome-ignore lint/a11y/noAutofocus: the field appears because the user wants to edit the text
            autoFocus
            spellCheck={false}
            aria-labelledby={id}
            aria-describedby={`${id}-hint`}
            value={draft}
            onChange={(event) => onDraftChange(event.target.value)}
          />
          <p id={`${id}-hint`}>
            {t(
              'Движок не перезаписывает SKILL.md: правка сохранится как новая версия, старая выключится, но останется на диске.',
            )}
          </p>
          <div className="settings-card__actions">
            <Button variant="primary" disabled={busy || !canSave} onClick={() => onSave?.(draft)}>
              {isSaving && <Spinner />}
              {t('Сохранить как новую версию')}
            </Button>
            <Button disabled={busy} onClick={() => onDraftChange(null)}>
              {t('Отмена')}
            </Button>
          </div>
        </form>
      ) : text === '' ? (
        <p>{t('Файл пуст.')}</p>
      ) : (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard
        <pre tabIndex={0}>{text}</pre>
      )}
    </section>
  );
}
