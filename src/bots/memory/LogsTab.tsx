/*
 * Lists a bot's daily logs in a note picker and remembers which one is chosen.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { NotePicker, type NoteTabProps } from './NotePicker';

export function LogsTab(props: NoteTabProps) {
  const { t } = useI18n();
  const [chosen, setChosen] = useState(props.initialPath);
  // Sorts by path in descending order and drops the extension from the name: a.md and b.md become
  // b, a.
  const logs = (props.listing?.logs ?? [])
    .map(({ path, name }) => ({ path, name: name.replace(/\.md$/, '') }))
    .sort((one, other) => (one.path < other.path ? 1 : -1));
  const isEmpty = props.listing && logs.length === 0;
  return (
    <NotePicker
      {...props}
      notes={logs}
      chosen={chosen}
      onChoose={setChosen}
      rowAttribute="data-mem590-log"
      hint={isEmpty ? t('Дневных логов пока нет.') : t('Выберите день слева.')}
    />
  );
}
