import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { NoteChooser, type NotesProps } from './NoteChooser';

/** What was done on each day, the newest first. */
export function LogsTab(props: NotesProps) {
  const { t } = useI18n();
  const [chosen, setChosen] = useState(props.sought);
  const logs = (props.listing?.logs ?? [])
    .map(({ path, name }) => ({ path, name: name.replace(/\.md$/, '') }))
    .sort((one, other) => (one.path < other.path ? 1 : -1));
  const isEmpty = props.listing && logs.length === 0;
  return (
    <NoteChooser
      {...props}
      notes={logs}
      chosen={chosen}
      onChoose={setChosen}
      mark="data-mem590-log"
      hint={isEmpty ? t('Дневных логов пока нет.') : t('Выберите день слева.')}
    />
  );
}
