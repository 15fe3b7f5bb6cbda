/*
 * Shows the models of an account as a scrollable radio group, with a search field for long lists.
 * The parent owns both the filter text and the selection; this component derives the visible
 * options from them and reports changes. After the account or the model changes, an effect scrolls
 * the checked option into view.
 */
import { useLayoutEffect, useRef } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { includesText } from '../../i18n/includesText';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { SearchField } from '../../shell/kit/SearchField';
import { shortModelLabel } from '../accounts';
import { instanceModelOptions } from '../instances';

/** Lists with more models than this get a search field. */
const MAX_WITHOUT_FILTER = 8;
/**
 * Pixels left free above an option after scrolling to it.
 */
const MARGIN = 8;

/**
 * `model` is undefined while an account is open that the saved selection does not use; no option
 * is checked then.
 */
interface ModelListProps {
  labelledBy: string;
  instance: ProviderInstance;
  model: string | undefined;
  filter: string;
  onFilter: (text: string) => void;
  saving: string | null;
  onChoose: (model: string, saving: string) => void;
}

/**
 * Scrolls only the list, not the page around it. `offsetTop` counts from the nearest positioned
 * ancestor, so the list has to be that ancestor for the numbers to be comparable.
 */
function scrollToOption(list: HTMLElement, { offsetTop, offsetHeight }: HTMLElement): void {
  const { scrollTop, clientHeight } = list;
  // An option that is fully visible stays put, which avoids a jump when the user clicks it. In a
  // list 200 high at scroll position 0, an option at 180 with height 40 ends at 220 and is
  // scrolled to.
  if (offsetTop >= scrollTop && offsetTop + offsetHeight <= scrollTop + clientHeight) return;
  // That option gives 180 - 8 = 172; one at 4 would give -4 and is held at 0.
  list.scrollTop = Math.max(0, offsetTop - MARGIN);
}

/** The models of one account, in the order of the engine, which puts the newest first. */
export function ModelList({
  labelledBy,
  instance,
  model,
  filter,
  onFilter,
  saving,
  onChoose,
}: ModelListProps) {
  const { t } = useI18n();
  const list = useRef<HTMLDivElement>(null);
  const options = instanceModelOptions(instance);
  // Matches the label and the id together, so a model is also found by its technical name. The
  // search field depends on the unfiltered count and therefore stays while the text narrows the
  // list.
  const shown = options.filter(({ id, label }) => includesText(`${label} ${id}`, filter));
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls to the selected model when the selection changes
  useLayoutEffect(() => {
    // Finds nothing if no model is selected or the filter hides it, and the scroll position is
    // then left alone.
    const chosen = list.current?.querySelector<HTMLElement>('[aria-checked="true"]');
    if (list.current && chosen) scrollToOption(list.current, chosen);
  }, [instance.instanceId, model]);
  return (
    <>
      {options.length > MAX_WITHOUT_FILTER && (
        <SearchField label={t('Фильтр моделей')} value={filter} onChange={onFilter} />
      )}
      <div ref={list} className="model-list">
        {shown.length > 0 ? (
          <RadioGroup
            name="model"
            isList
            labelledBy={labelledBy}
            options={shown.map(({ id, label }) => ({
              id,
              label: shortModelLabel(label || id),
              title: label,
            }))}
            value={model}
            saving={saving}
            onChoose={(id, key) => id !== model && onChoose(id, key)}
          />
        ) : (
          <p className="model-step__note">{t('Моделей не найдено')}</p>
        )}
      </div>
    </>
  );
}
