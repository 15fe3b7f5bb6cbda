import { type FormEvent, useState } from 'react';
import { isMemoryPath, topicPathFromName } from '../../engine/memoryPaths';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { draftPaths, drafts } from './drafts';
import { type ChosenNote, NoteChooser, type NotesProps } from './NoteChooser';

const asTopic = (path: string): ChosenNote => ({
  path,
  name: path.slice('memory/'.length, -'.md'.length),
});

const isTopic = (path: string) => isMemoryPath(path) && path.split('/').length === 2;

/** Notes on one subject each. A new one exists once it is saved. */
export function TopicsTab(props: NotesProps) {
  const { t } = useI18n();
  const { botId, listing } = props;
  const [chosen, setChosen] = useState(props.sought);
  const [title, setTitle] = useState('');
  const unsaved = useStore(drafts, (all) => all);
  const topics = listing?.topics ?? [];
  const isListed = (path: string) => topics.some((topic) => topic.path === path);
  const begun = new Set([...draftPaths(unsaved, botId), ...(chosen ? [chosen] : [])]);
  const notes = [
    ...topics,
    ...[...begun].filter((path) => isTopic(path) && !isListed(path)).map(asTopic),
  ];

  const isEmpty = listing && notes.length === 0;

  const path = topicPathFromName(title);
  const canCreate = path !== null && !isListed(path);
  const create = (event: FormEvent) => {
    event.preventDefault();
    if (!canCreate) return;
    setChosen(path);
    setTitle('');
  };
  return (
    <NoteChooser
      {...props}
      notes={notes}
      chosen={chosen}
      onChoose={setChosen}
      mark="data-mem590-topic"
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
    </NoteChooser>
  );
}
