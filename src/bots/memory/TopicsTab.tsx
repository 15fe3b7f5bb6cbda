/*
 * Builds the list of topic notes for `NotePicker` and adds a form for starting a new one. The list
 * joins the topics from the server with paths known only in this tab: unsaved drafts and the
 * chosen note. Submitting the form sends nothing to the server; it only chooses a path, which then
 * appears in the list as a note.
 */
import { type FormEvent, useState } from 'react';
import { isMemoryPath, topicPathFromName } from '../../engine/memoryPaths';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { draftPaths, drafts } from './drafts';
import { type NoteEntry, NotePicker, type NoteTabProps } from './NotePicker';

/**
 * Cuts 7 characters from the start and 3 from the end without checking them, so
 * `memory/travel-notes.md` becomes `travel-notes`. Filter paths with `isTopicPath` first.
 */
const toNoteEntry = (path: string): NoteEntry => ({
  path,
  name: path.slice('memory/'.length, -'.md'.length),
});

/**
 * Accepts only files directly in the top folder: `memory/a.md` has two parts, while
 * `memory/x/a.md` has three and is left out.
 */
const isTopicPath = (path: string) => isMemoryPath(path) && path.split('/').length === 2;

/** Notes about one topic each. A new note is created when it is first saved. */
export function TopicsTab(props: NoteTabProps) {
  const { t } = useI18n();
  const { botId, listing } = props;
  const [chosen, setChosen] = useState(props.initialPath);
  const [title, setTitle] = useState('');
  const unsaved = useStore(drafts, (all) => all);
  const topics = listing?.topics ?? [];
  const isListed = (path: string) => topics.some((topic) => topic.path === path);
  // A newly created note has no draft until something is typed, so the chosen path is added
  // separately. The set keeps it from appearing twice once a draft exists.
  const unsavedPaths = new Set([...draftPaths(unsaved, botId), ...(chosen ? [chosen] : [])]);
  const notes = [
    ...topics,
    ...[...unsavedPaths].filter((path) => isTopicPath(path) && !isListed(path)).map(toNoteEntry),
  ];

  // Not true before the listing has loaded, so the hint does not claim too early that there are no
  // topics.
  const isEmpty = listing && notes.length === 0;

  const path = topicPathFromName(title);
  // Only listed topics block a name. A name that belongs to an unsaved draft is accepted, and
  // creating it simply opens that draft.
  const canCreate = path !== null && !isListed(path);
  const create = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    if (!canCreate) return;
    setChosen(path);
    setTitle('');
  };
  return (
    <NotePicker
      {...props}
      notes={notes}
      chosen={chosen}
      onChoose={setChosen}
      rowAttribute="data-mem590-topic"
      hint={isEmpty ? t('Тем пока нет — создайте первую.') : t('Выберите тему слева.')}
    >
      <form className="mem590-new" onSubmit={create}>
        <input
          className="text-input"
          placeholder={t('Новая тема')}
          aria-label={t('Название новой темы')}
          value={title}
          data-mem590-new-topic=""
          onChange={(event) => setTitle(event.target.value)}
        />
        <Button type="submit" disabled={!canCreate} data-mem590-new-topic-add="">
          {t('Создать')}
        </Button>
        {title && path === null && (
          <p className="field__hint">{t('Латиница, цифры и дефис, например travel-notes')}</p>
        )}
      </form>
    </NotePicker>
  );
}
