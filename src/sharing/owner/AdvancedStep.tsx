import { ChevronDown } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { historyScopeLabels } from '../presets';
import type { HistoryScope } from '../shareSettings';
import { ComputerScopesEditor } from './ComputerScopes';
import { ChoiceRow, LockedRow, ToggleRow } from './controls';
import { ListingFields } from './ListingFields';
import { isSealed } from './shareForm';
import type { SheetPartProps } from './sharePlan';

/** What is rarely changed. */
export function AdvancedStep(part: SheetPartProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const { form, change } = part;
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
          <SettingsGroup>
            {isSealed(form) ? <SealedRows /> : <OpenRows {...part} />}
            <LockedRow label={t('Личные пароли и ключи')} note={t('Скрыты всегда')} />
            <ToggleRow
              label={t('Получатель может подключить свой Mac')}
              isOn={form.takesTheirMac}
              onChange={(takesTheirMac) => change({ takesTheirMac })}
              testId="r19-recipient-bridge"
            />
            {isSealed(form) && <ListingFields {...part} />}
          </SettingsGroup>
          {form.opensComputer && !isSealed(form) && (
            <ComputerScopesEditor
              value={form.computer}
              onChange={(computer) => change({ computer })}
            />
          )}
        </div>
      )}
    </section>
  );
}

function SealedRows() {
  const { t } = useI18n();
  return (
    <>
      <LockedRow label={t('Глубина истории')} note={t('Всегда чистый чат')} />
      <LockedRow label={t('Доступ к моему компьютеру')} note={t('Закрыт для публичной аренды')} />
      <LockedRow
        label={t('Общие рабочие файлы и навыки')}
        note={t('Закрыты — бот ищет только в своих знаниях')}
      />
    </>
  );
}

const depthTexts: Record<HistoryScope, string> = {
  ...historyScopeLabels,
  recent_50: 'seq81.history_recent',
};

function OpenRows({ form, change }: SheetPartProps) {
  const { t } = useI18n();
  const isOffice = form.preset?.id === 'team_office';
  const depths = (
    ['full_history', 'recent_50', 'profile_only', 'fresh_only'] as const satisfies HistoryScope[]
  ).slice(isOffice ? 2 : 0);
  return (
    <>
      <ChoiceRow
        label={t('Глубина истории')}
        options={depths.map((depth) => ({
          value: depth as HistoryScope,
          label: t(depthTexts[depth]),
        }))}
        value={form.history}
        onChange={(history) => change({ history })}
        marks={{ 'data-seq81-adv-history': '' }}
      />
      <ToggleRow
        label={t(isOffice ? 'Доступ к компьютеру офиса' : 'Доступ к моему компьютеру')}
        isOn={form.opensComputer}
        onChange={(opensComputer) => change({ opensComputer })}
        testId="r19-owner-bridge"
      />
      <ToggleRow
        label={t('Общие рабочие файлы и навыки')}
        isOn={form.sharesFiles}
        onChange={(sharesFiles) => change({ sharesFiles })}
        testId="r19-shared-files"
      />
    </>
  );
}
