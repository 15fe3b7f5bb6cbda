import {
  IMPORT_KINDS,
  type ImportContents,
  type ImportKind,
  LEFT_REASONS,
  type LeftReason,
} from '../../engine/migration/importContents';
import { useI18n } from '../../i18n/I18nProvider';
import { translate, uiLocale } from '../../i18n/translate';
import './ContentsList.css';

const kindLabels: Record<ImportKind, string> = {
  memories: 'mig.cat_memory',
  instructions: 'Инструкции',
  documents: 'Документы',
  skills: 'mig.cat_skills',
  routines: 'mig.cat_routines',
  chats: 'Чаты',
  files: 'mig.cat_attachments',
};

/** The report names the memories that the user has switched off elsewhere. */
const reasonTexts: Record<Exclude<LeftReason, 'switched_off'>, string> = {
  kept: '{value0} ({value1}): изменено или удалено здесь, так и останется.',
  name_only: '{value0} ({value1}): в экспорте есть только названия.',
  secret: '{value0} ({value1}): внутри ключи, поэтому не скопировано.',
  empty: '{value0} ({value1}): внутри ничего нет.',
};

const MAX_NAMES = 5;

/** Names the parts of which only the beginning is here. */
function describeShortened(kind: ImportKind, names: string[]): string {
  const value2 = names.slice(0, MAX_NAMES).join(', ') + (names.length > MAX_NAMES ? '…' : '');
  const value1 = names.length.toLocaleString(uiLocale());
  const text = '{value0} ({value1}): слишком длинные, поэтому здесь только начало: {value2}';
  return translate(text, { value0: translate(kindLabels[kind]), value1, value2 });
}

/** Explains what was left out, with a sentence for each kind and reason. */
export const describeLeftContents = (contents: ImportContents): string[] =>
  IMPORT_KINDS.flatMap((kind) => [
    ...(contents[kind].shortened ? [describeShortened(kind, contents[kind].shortened)] : []),
    ...LEFT_REASONS.flatMap((reason) => {
      const count = contents[kind].left[reason];
      if (!count || reason === 'switched_off') return [];
      const value1 = count.toLocaleString(uiLocale());
      return translate(reasonTexts[reason], { value0: translate(kindLabels[kind]), value1 });
    }),
  ]);

/** Lists how much of each kind is new, and how much was received before. */
export function ContentsList({ contents }: { contents: ImportContents }) {
  const { t } = useI18n();
  const format = (count: number) => ({ value0: count.toLocaleString(uiLocale()) });
  const kinds = IMPORT_KINDS.filter((kind) => contents[kind].stored + contents[kind].known > 0);
  if (kinds.length === 0) return null;
  return (
    <dl className="seq82-contents">
      {kinds.map((kind) => {
        const { stored, known } = contents[kind];
        return (
          <div key={kind}>
            <dt>{t(kindLabels[kind])}</dt>
            {stored > 0 && <dd>{t('новых: {value0}', format(stored))}</dd>}
            {known > 0 && <dd>{t('получены раньше: {value0}', format(known))}</dd>}
          </div>
        );
      })}
    </dl>
  );
}
