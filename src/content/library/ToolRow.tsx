/*
 * Renders one saved tool as a list row with its actions, plus an inline form for a new title or
 * for new JSON data. Which form is open is decided by the ids in the shared library view, so
 * opening one in this row closes any other in the list. The text being typed stays local to the
 * form until it is submitted. Several handlers also move the focus by hand, because the element
 * that was just used disappears from the page.
 */
import { Archive, ArchiveRestore, DatabaseZap, PencilLine } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { autofillOffField, autofillOffForm, breakNameWords } from '../forms/autofillFields';
import type { LibraryView } from './libraryView';
import type { CanvasTool, ToolCategory } from './types';

interface ToolRowProps {
  tool: CanvasTool;
  library: LibraryView;
}

/**
 * The values are translation keys. The type demands a label for each category, yet a row still
 * falls back to "other", since stored data may hold a value outside the type.
 */
const categoryLabels: Record<ToolCategory, string> = {
  travel: 'Поездки',
  dining: 'Рестораны',
  finance: 'Бюджет',
  charts: 'Графики',
  other: 'Другое',
};

function RenameForm({ tool, library }: ToolRowProps) {
  const { t } = useI18n();
  // A draft copy of the title: typing changes neither the row nor the stored tool until the form
  // is submitted.
  const [title, setTitle] = useState(tool.title);
  const label = breakNameWords(t('Название инструмента'));
  const save = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    // Taken before the rename, which removes this form from the page. The parent element stays and
    // will contain the title button that gets the focus.
    const row = event.currentTarget.parentElement;
    // Closes the form in any case, but stores nothing if the title is blank, so the old title
    // remains.
    library.rename(tool, title);
    // Waits for the next render, in which the button with the tool's title replaces the text
    // field, and focuses that button.
    window.setTimeout(() => row?.querySelector('button')?.focus());
  };
  return (
    <form className="canvas-seq78__rename" onSubmit={save} {...autofillOffForm}>
      <input
        {...autofillOffField('tolva-tool-title')}
        className="text-input canvas-seq78__input"
        // biome-ignore lint/a11y/noAutofocus: the field appears because the user wants to rename the tool
        autoFocus
        maxLength={120}
        placeholder={label}
        aria-label={label}
        value={title}
        onChange={(event) => setTitle(event.target.value)}
        data-library-rename-input-seq78=""
      />
      <Button type="submit" className="canvas-seq78__btn" data-library-rename-save-seq78="">
        {t('Сохранить')}
      </Button>
    </form>
  );
}

/**
 * Lets the user edit JSON and open the tool with it. Text that can't be parsed leaves the form
 * open and raises a notice; valid data opens the tool and closes the whole dialog.
 */
function DataForm({ tool, library }: ToolRowProps) {
  const { t } = useI18n();
  // Passes the function itself, which React calls for the initial state. The thread is thus read
  // when the form opens, and a later bot answer can't change the label or the text under the
  // user's hands.
  const [threadJson] = useState(library.readThreadJson);
  // The thread's JSON wins over the data last used with this tool. With no block in the thread and
  // lastData of {"a":1}, the field starts with {"a":1} under the label that asks for pasted JSON.
  const [text, setText] = useState(threadJson ?? tool.lastData ?? '');
  // The id is split off because the label's htmlFor needs the same value as the text area.
  const { id, ...marks } = autofillOffField('tolva-tool-data');
  return (
    <div className="canvas-seq78__hydrate" data-library-hydrate-box-seq78="">
      <label className="canvas-seq78__muted" htmlFor={id}>
        {threadJson
          ? t('JSON из последнего ответа бота — его можно поправить')
          : t('Вставьте JSON с данными (до 512 КБ)')}
      </label>
      <textarea
        {...marks}
        id={id}
        className="text-input canvas-seq78__input"
        rows={5}
        value={text}
        onChange={(event) => setText(event.target.value)}
        data-library-hydrate-text-seq78=""
      />
      <span className="canvas-seq78__row">
        <Button
          className="canvas-seq78__btn"
          variant="primary"
          onClick={() => library.openWithData(tool, text)}
          data-library-hydrate-go-seq78=""
        >
          {t('Открыть с новыми данными')}
        </Button>
        <Button
          className="canvas-seq78__btn"
          variant="ghost"
          onClick={({ currentTarget }) => {
            // The focus moves to the button that opened the form before the form closes. In the
            // reverse order the focused cancel button could vanish first, and the focus would fall
            // back to the page body.
            const row = currentTarget.closest('li');
            row?.querySelector<HTMLElement>('[data-library-hydrate-seq78]')?.focus();
            library.view.set({ dataId: null });
          }}
        >
          {t('Отмена')}
        </Button>
      </span>
    </div>
  );
}

/** Returns the button that gets the focus when archiving removes the focused row from the list. */
function findNextFocus(button: HTMLElement): HTMLElement | null | undefined {
  // Must run while the row is still in the list, since it looks at the neighbours. Of the rows A,
  // B and C, archiving B picks C, archiving C picks B, and a lone row yields the archive switch
  // above the list. Restoring a tool from the archive works the same way.
  const row = button.closest('li');
  const other = row?.nextElementSibling ?? row?.previousElementSibling;
  return (
    other?.querySelector<HTMLElement>('[data-library-archive-seq78]') ??
    document.querySelector<HTMLElement>('[data-library-archived-seq78]')
  );
}

export function ToolRow({ tool, library }: ToolRowProps) {
  const { t } = useI18n();
  const { id, title, category, version, source, archived, kind } = tool;
  // Archiving does not clear the ids in the view, so the check on archived is what hides an open
  // form of an archived tool.
  const isRenaming = useStore(library.view, (state) => state.renamedId === id) && !archived;
  const isDataFormOpen = useStore(library.view, (state) => state.dataId === id) && !archived;
  // Gives a line such as "Поездки · v3 · шаблон" once the parts are joined; the last part appears
  // only for tools saved from a template.
  const details = [t(categoryLabels[category] ?? categoryLabels.other), `v${version}`];
  if (source === 'template') details.push(t('шаблон'));
  // An archived tool can only be restored: its title button is disabled and the other actions are
  // left out. The data form is offered for the html kind alone.
  return (
    <li
      className={archived ? 'canvas-seq78__tool is-archived' : 'canvas-seq78__tool'}
      data-library-tool-seq78={id}
    >
      <div className="canvas-seq78__toolhead">
        {isRenaming ? (
          <RenameForm tool={tool} library={library} />
        ) : (
          <button
            type="button"
            className="canvas-seq78__toolopen"
            disabled={archived}
            onClick={() => library.open(tool)}
            data-library-open-seq78=""
          >
            <strong>{title}</strong>
            <span className="canvas-seq78__muted">{details.join(' · ')}</span>
          </button>
        )}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a `fieldset` is for form fields, and this group has none */}
      <div role="group" className="canvas-seq78__row" aria-label={title}>
        {!archived && (
          <Button className="canvas-seq78__btn" size="sm" onClick={() => library.open(tool)}>
            {t('Открыть')}
          </Button>
        )}
        {!archived && kind === 'html' && (
          <Button
            className="canvas-seq78__btn"
            variant="ghost"
            size="sm"
            aria-expanded={isDataFormOpen}
            onClick={() => library.askForData(tool)}
            data-library-hydrate-seq78=""
          >
            <DatabaseZap aria-hidden />
            {t('Обновить данными')}
          </Button>
        )}
        {!archived && !isRenaming && (
          <Button
            className="canvas-seq78__btn"
            variant="ghost"
            size="sm"
            onClick={() => library.startRename(tool)}
            data-library-rename-seq78=""
          >
            <PencilLine aria-hidden />
            {t('Переименовать')}
          </Button>
        )}
        <Button
          className="canvas-seq78__btn"
          variant="ghost"
          size="sm"
          onClick={({ currentTarget }) => {
            // Found before the change, because afterwards this row may be gone and have no
            // neighbours. If the change can't be stored, the row stays and so does the focus.
            const next = findNextFocus(currentTarget);
            if (library.setArchived(tool, !archived)) next?.focus();
          }}
          data-library-archive-seq78=""
        >
          {archived ? <ArchiveRestore aria-hidden /> : <Archive aria-hidden />}
          {archived ? t('Вернуть') : t('В архив')}
        </Button>
      </div>
      {isDataFormOpen && <DataForm tool={tool} library={library} />}
    </li>
  );
}
