/*
 * Lists the built-in templates, each with a button to open it and one to save it. Both buttons
 * first turn the template into a tool in the current language. Opening hands that tool to the
 * library view, which shows it in the canvas and closes the dialog. Saving writes to the stored
 * library directly, then has the view reread it and show a notice.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { LibraryView } from './libraryView';
import { saveToLibrary } from './saveToLibrary';
import { type ToolTemplate, toolTemplates } from './templates/toolTemplates';

interface TemplateListProps {
  library: LibraryView;
  accountId: string | null;
}

export function TemplateList({ library, accountId }: TemplateListProps) {
  const { t, language } = useI18n();
  // English picks the fields with the En suffix, and every other language gets the plain ones. The
  // page itself is built from the exact language value.
  const isEnglish = language === 'en';

  // The state key depends on the id alone: a template with the id "trip" gets "app:trip" in every
  // language. Saving it again after a language switch therefore updates the same library entry
  // instead of adding a second one.
  const toTool = ({ id, title, titleEn, html }: ToolTemplate) => ({
    title: isEnglish ? titleEn : title,
    html: html(language),
    kind: 'html' as const,
    stateKey: `app:${id}`,
  });
  function save(template: ToolTemplate): void {
    const { category } = template;
    const draft = { ...toTool(template), category, version: 1, source: 'template' as const };
    const saved = saveToLibrary(draft, accountId);
    // saveToLibrary changes storage behind the view's back, so without the reload the tools tab
    // would keep showing its old list. A null result means nothing was saved, and there is nothing
    // to reread.
    if (saved) library.reload();
    // Passes a translation key, not a translated text; the panel translates it when it shows the
    // notice.
    library.notify(
      !saved
        ? 'Не удалось сохранить — библиотека заполнена'
        : saved.created
          ? 'Сохранено в «Мои инструменты»'
          : 'Уже в «Моих инструментах» — обновлено',
    );
  }

  return (
    <div data-library-templates-seq78="">
      <p className="canvas-seq78__muted">
        {t(
          'Интерактивные шаблоны Vantrel Concierge. Внутри — пример данных; «Обновить данными» подставит ваши.',
        )}
      </p>
      <ul className="canvas-seq78__tpls">
        {toolTemplates.map((template) => (
          <li key={template.id} data-library-tpl-seq78={template.id}>
            <strong>{isEnglish ? template.titleEn : template.title}</strong>
            <p className="canvas-seq78__muted">
              {isEnglish ? template.descriptionEn : template.description}
            </p>
            {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has none */}
            <div
              role="group"
              className="canvas-seq78__row"
              aria-label={isEnglish ? template.titleEn : template.title}
            >
              <Button
                className="canvas-seq78__btn"
                size="sm"
                onClick={() => library.open(toTool(template))}
                data-library-tpl-open-seq78=""
              >
                {t('Открыть')}
              </Button>
              <Button
                className="canvas-seq78__btn"
                variant="ghost"
                size="sm"
                onClick={() => save(template)}
                data-library-tpl-save-seq78=""
              >
                {t('Сохранить в «Мои инструменты»')}
              </Button>
            </div>
          </li>
        ))}
      </ul>
    </div>
  );
}
