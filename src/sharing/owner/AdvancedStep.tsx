/*
 * Renders the collapsible part of the share sheet that edits the less common fields of the share
 * form. The form and the change callback come from the parent, and each control sends a patch with
 * a single field. isSealed chooses between two layouts: a sealed form gets locked rows and the
 * fields of the listing, any other form gets switches for the computer and the files. HistoryRow
 * and CommonRows serve both layouts.
 */
import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { historyScopeLabels } from '../sharePresets';
import type { HistoryScope } from '../shareSettings';
import { ComputerScopesEditor } from './ComputerScopes';
import { ListingFields } from './ListingFields';
import { isSealed } from './shareForm';
import type { SheetPartProps } from './sharePlan';
import { ChoiceRow, LockedRow, ToggleRow } from './shareSheetRows';

/** Settings of the share sheet that are rarely changed. */
export function AdvancedStep(part: SheetPartProps) {
  const { t } = useI18n();
  // Closed at first. Closing unmounts the rows, so state that they hold themselves is lost, while
  // the values in the form stay with the parent.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section className="share-advanced">
      <Button
        variant="ghost"
        aria-expanded={isOpen}
        data-r19-advanced=""
        onClick={() => setIsOpen(!isOpen)}
      >
        {t('Дополнительно')}
        <ChevronDown aria-hidden="true" />
      </Button>
      {isOpen && (
        <div data-r19-advanced-body="">
          {isSealed(part.form) ? <SealedRows {...part} /> : <OpenRows {...part} />}
        </div>
      )}
    </section>
  );
}

/**
 * The entry for recent_50 must come after the spread, or the general label would replace it. The
 * Record type makes the compiler demand a text for each scope.
 */
const historyTexts: Record<HistoryScope, string> = {
  ...historyScopeLabels,
  recent_50: 'seq81.history_recent',
};
/**
 * The order matters, because HistoryRow cuts this list by position.
 */
const historyScopes: HistoryScope[] = ['full_history', 'recent_50', 'profile_only', 'fresh_only'];

function HistoryRow({ form, plan, change }: SheetPartProps) {
  const { t } = useI18n();
  const sealed = isSealed(form);
  // Starting at 3 leaves only fresh_only for a sealed form. Starting at 2 leaves profile_only and
  // fresh_only for the team_office preset, and 0 keeps all four.
  const availableScopes = historyScopes.slice(
    sealed ? 3 : form.preset?.id === 'team_office' ? 2 : 0,
  );
  // The shown value is read from the plan, but a new choice is written to the form. A sealed form
  // disables the row and explains why in the note.
  return (
    <ChoiceRow
      hasTabStops
      label={t('Глубина истории')}
      note={sealed && t('Всегда чистый чат')}
      options={availableScopes.map((depth) => ({ value: depth, label: t(historyTexts[depth]) }))}
      value={plan.history}
      disabled={sealed}
      onChange={(history) => change({ history })}
      dataAttributes={{ 'data-seq81-adv-history': '' }}
    />
  );
}

/**
 * The locked rows get no handler and merely state what is closed. What remains editable is the
 * switch in CommonRows and the listing fields, which appear in this layout alone.
 */
function SealedRows(part: SheetPartProps) {
  const { t } = useI18n();
  return (
    <SettingsGroup>
      <HistoryRow {...part} />
      <LockedRow label={t('Доступ к моему компьютеру')} note={t('Закрыт для публичной аренды')} />
      <LockedRow
        label={t('Общие рабочие файлы и навыки')}
        note={t('Закрыты — бот ищет только в своих знаниях')}
      />
      <CommonRows {...part} />
      <ListingFields {...part} />
    </SettingsGroup>
  );
}

function OpenRows(part: SheetPartProps) {
  const { t } = useI18n();
  // The bot id is needed by the scopes editor, which looks up folder and app names for that bot.
  const { botId, form, change } = part;
  // In this layout the office preset changes the label of the computer switch. It also shortens
  // the choices in HistoryRow.
  const isOffice = form.preset?.id === 'team_office';
  return (
    <>
      <SettingsGroup>
        <HistoryRow {...part} />
        <ToggleRow
          label={t(isOffice ? 'Доступ к компьютеру офиса' : 'Доступ к моему компьютеру')}
          isOn={form.sharesComputer}
          onChange={(sharesComputer) => change({ sharesComputer })}
          testId="r19-owner-bridge"
        />
      </SettingsGroup>
      {form.sharesComputer && (
        <ComputerScopesEditor
          botId={botId}
          value={form.computer}
          onChange={(computer) => change({ computer })}
        />
      )}
      <SettingsGroup>
        <ToggleRow
          label={t('Общие рабочие файлы и навыки')}
          isOn={form.sharesFiles}
          onChange={(sharesFiles) => change({ sharesFiles })}
          testId="r19-shared-files"
        />
        <CommonRows {...part} />
      </SettingsGroup>
    </>
  );
}

/**
 * The row about passwords is locked and tied to no field of the form, so it reads the same in both
 * layouts.
 */
function CommonRows({ form, change }: SheetPartProps) {
  const { t } = useI18n();
  return (
    <>
      <LockedRow label={t('Личные пароли и ключи')} note={t('Скрыты всегда')} />
      <ToggleRow
        label={t('Получатель может подключить свой Mac')}
        isOn={form.allowsGuestComputer}
        onChange={(allowsGuestComputer) => change({ allowsGuestComputer })}
        testId="r19-recipient-bridge"
      />
    </>
  );
}
