/*
 * Renders the publishing toggle and, while it is on, the text fields of the listing. All values
 * live in the form. Switching the toggle sends only `isPublished`, so hiding the fields sends no
 * change to the texts. The price is free text and is not parsed here.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { TextField } from '../../shell/kit/TextField';
import type { ListingTexts } from './shareForm';
import type { SheetPartProps } from './sharePlan';
import { ToggleRow } from './shareSheetRows';

/** Selects whether the bot is published in the showcase, and edits the texts of its listing. */
export function ListingFields({ form, plan, change }: SheetPartProps) {
  const { t } = useI18n();
  const { listing, isPublished } = form;
  // Returns the props that tie a text field to one key of the listing. The patch replaces the
  // whole `listing` object, so the other texts must be spread in first: editing `tagline` without
  // that would drop `useCase` and the rest.
  const bind = (name: keyof ListingTexts) => ({
    value: listing[name],
    onChange: ({ target }: { target: { value: string } }) =>
      change({ listing: { ...listing, [name]: target.value } }),
  });
  // One value is a text key and the other the text itself. Both go through `t` below.
  const pricePlaceholder = plan.route === 'sponsor' ? 'seq85.price_ph_sub' : '$19 в месяц';
  return (
    <>
      <ToggleRow
        label={t('Опубликовать на Витрине')}
        isOn={isPublished}
        onChange={(next) => change({ isPublished: next })}
        testId="r19-publish"
      />
      {isPublished && (
        <div className="share-field" data-r19-publish-fields="">
          <TextField label={t('Одной строкой: что делает бот')} required {...bind('tagline')} />
          <TextField
            label={t('Какую задачу решает')}
            placeholder={t('Проверить договор')}
            required
            {...bind('useCase')}
          />
          <TextField label={t('Пример запроса')} {...bind('request')} />
          <TextField label={t('Пример результата')} {...bind('result')} />
          <TextField
            label={t('Цена (текстом)')}
            placeholder={t(pricePlaceholder)}
            {...bind('price')}
          />
          <TextField
            label={t('Ссылка на ваш сайт')}
            placeholder="https://"
            type="url"
            inputMode="url"
            {...bind('website')}
          />
        </div>
      )}
    </>
  );
}
