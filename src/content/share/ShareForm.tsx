/*
 * Renders the form that collects the lifetime, PIN and branding of a new link and hands the page
 * to `session.create`. The choices live in the session's `view` store: inputs write there and the
 * form renders from it, so submitting passes only the page. The page's HTML is checked for size
 * and for personal data. An oversized or still missing page, an invalid PIN or a busy session
 * disables the submit button, whereas personal data only brings up a warning.
 */
import { Link, TriangleAlert } from 'lucide-react';
import { type FormEvent, type ReactNode, useId, useMemo } from 'react';
import { byteLength } from '../../engine/byteLength';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { reveal } from '../../shell/kit/reveal';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useStore } from '../../shell/kit/useStore';
import { hasLiveScript } from '../canvas/hasLiveScript';
import { autofillOffField, autofillOffForm } from '../forms/autofillFields';
import { LinkAccessHelp } from './LinkAccessHelp';
import { scanPersonalData } from './scanPersonalData';
import {
  type ShareAudience as Audience,
  type BrandMode,
  brandNames,
  isValidPin,
  shareLifetimes,
} from './shareRecords';
import type { SharedPage } from './shareRequests';
import { type ShareSession, TOO_LARGE_TEXT } from './shareSession';
import '../../shell/kit/Segmented.css';

/**
 * The sentences double as translation keys, so a changed wording here needs the same change in the
 * translations. The `Record` type makes the compiler demand a text for each audience.
 */
const audienceTexts: Record<Audience, string> = {
  everybody: 'Страницу сможет открыть любой, у кого есть ссылка.',
  home: 'Страница откроется только в вашей домашней сети.',
  devices: 'Страницу смогут открыть только ваши устройства.',
  phones: 'Страницу смогут открыть только ваши телефоны.',
  here: 'Страница откроется только на этом компьютере.',
};

/**
 * Explains who will be able to open the link. The element also exists while the audience is
 * loading, so that the form does not move.
 */
function ShareAudience({ session }: { session: ShareSession }) {
  const { t } = useI18n();
  const audience = useStore(session.view, (state) => state.audience);
  // For `everybody` the sentence stands alone, since there is nobody left to open the link to. The
  // comparison also narrows the type to what `LinkAccessHelp` accepts.
  return (
    <div className="canvas-seq78__hint canvas-seq78__audience">
      {audience && <p>{t(audienceTexts[audience])}</p>}
      {audience && audience !== 'everybody' && (
        <LinkAccessHelp audience={audience} onOpened={session.sync} />
      )}
    </div>
  );
}

/**
 * 512 KiB, counted in bytes and not in characters. The comparison is strict: a page of 524,288
 * bytes passes, one of 524,289 is too large.
 */
const MAX_PAGE_BYTES = 524_288;

interface RadioFieldProps<T extends string> {
  label: string;
  /**
   * Name of the attribute that carries the option's value on its radio input. The dialog finds its
   * initial focus through `[data-share-ttl-seq78]:checked`, so renaming that attribute in one
   * place only would break the focus.
   */
  dataAttribute: string;
  options: readonly { value: T; label: ReactNode }[];
  value: T;
  onChange: (value: T) => void;
}

function RadioField<T extends string>({
  label,
  dataAttribute,
  options,
  value,
  onChange,
}: RadioFieldProps<T>) {
  // Radio inputs with the same name in one form exclude each other. A generated name per field
  // keeps the lifetime and branding choices independent, and it also links the group to its label.
  const name = useId();
  return (
    <div className="canvas-seq78__field field">
      <span id={`${name}label`} className="field__label">
        {label}
      </span>
      <div
        className="canvas-seq78__seg segmented"
        role="radiogroup"
        aria-labelledby={`${name}label`}
      >
        {options.map((option) => (
          <label key={option.value} className="segmented__option">
            <input
              type="radio"
              name={name}
              checked={option.value === value}
              onChange={() => onChange(option.value)}
              {...{ [dataAttribute]: option.value }}
            />
            {option.label}
          </label>
        ))}
      </div>
    </div>
  );
}

interface ShareFormProps {
  session: ShareSession;
  /**
   * The HTML may be null here, while `session.create` gets a string; the submit handler bridges
   * the two.
   */
  page: Omit<SharedPage, 'html'> & { html: string | null };
}

/** The form for a new link: its lifetime, PIN and branding. */
export function ShareForm({ session, page }: ShareFormProps) {
  const { t } = useI18n();
  const { view } = session;
  const { ttl, pin, brandMode, isBusy, error } = useStore(view, (state) => state);
  const { html } = page;
  // The form subscribes to the whole store state, so each typed PIN character renders it again.
  // Memoizing on `html` keeps those renders from scanning the whole page anew.
  const { isTooLarge, personal: personalDataCounts } = useMemo(() => {
    const { emails, phones, cards } = scanPersonalData(html ?? '');
    // `personal` is false when nothing was found, else the counts in the order emails, phones,
    // cards: two emails and one card give "2,0,1". That string goes into the warning's data
    // attribute, so the order matters to whoever reads it.
    return {
      isTooLarge: byteLength(html ?? '') > MAX_PAGE_BYTES,
      personal: emails + phones + cards > 0 && [emails, phones, cards].join(),
    };
  }, [html]);

  const create = (event: FormEvent) => {
    event.preventDefault();
    // The null check also narrows `html` to a string for the request. PIN validity and `isBusy`
    // are not tested here; the disabled submit button covers them.
    if (html !== null && !isTooLarge) void session.create({ ...page, html });
  };
  // Whitespace is removed from the PIN before it is stored, so "12 34" becomes "1234". The error
  // paragraph is keyed by its text: a different error mounts a new element and is scrolled to,
  // while the same text again leaves the element in place.
  return (
    <form className="canvas-seq78__form" onSubmit={create} {...autofillOffForm}>
      <RadioField
        label={t('Срок жизни ссылки')}
        dataAttribute="data-share-ttl-seq78"
        options={shareLifetimes.map((one) => ({ value: one.ttl, label: t(one.label) }))}
        value={ttl}
        onChange={(value) => view.set({ ttl: value })}
      />
      <TextField
        {...autofillOffField('tolva-share-code')}
        className="canvas-seq78__input canvas-seq78__pin"
        label={t('PIN-код (необязательно, 4–12 символов)')}
        error={!isValidPin(pin) && t('PIN: 4–12 латинских букв или цифр')}
        autoComplete="one-time-code"
        maxLength={12}
        placeholder="••••"
        value={pin}
        onChange={(event) => view.set({ pin: event.target.value.replace(/\s/g, '') })}
        data-share-pin-seq78=""
      />
      <RadioField<BrandMode>
        label={t('Подпись внизу страницы')}
        dataAttribute="data-share-brand-seq78"
        options={[
          { value: 'tolva', label: brandNames.tolva },
          {
            value: 'vantrel',
            label: (
              <span>
                {brandNames.vantrel} <small>{t('(White-label)')}</small>
              </span>
            ),
          },
        ]}
        value={brandMode}
        onChange={(value) => view.set({ brandMode: value })}
      />
      {personalDataCounts && (
        <p className="canvas-seq78__warn" role="note" data-share-pii-seq78={personalDataCounts}>
          <TriangleAlert aria-hidden />
          {t('В макете есть контакты или номера, похожие на личные данные — проверьте до отправки')}
        </p>
      )}
      {isTooLarge && (
        <p className="canvas-seq78__hint is-bad" data-share-toobig-seq78="">
          {t(TOO_LARGE_TEXT)}
        </p>
      )}
      {html === null && (
        <p className="canvas-seq78__hint">
          {t('Ссылку можно будет создать, когда диаграмма нарисуется.')}
        </p>
      )}
      {html !== null && hasLiveScript(html) && (
        <p className="canvas-seq78__hint">
          {t('По ссылке страница откроется без того, что вы в неё ввели.')}
        </p>
      )}
      <ShareAudience session={session} />
      {error && (
        <p
          key={error}
          // Scrolls to the error, because the user may have clicked a button far below it.
          ref={reveal}
          className="canvas-seq78__hint is-bad"
          role="alert"
          data-share-error-seq78=""
        >
          {t(error)}
        </p>
      )}
      <Button
        type="submit"
        variant="primary"
        className="canvas-seq78__primary"
        disabled={isBusy || !isValidPin(pin) || isTooLarge || html === null}
        data-share-create-seq78=""
      >
        {isBusy ? <Spinner /> : <Link aria-hidden />}
        {t('Создать ссылку')}
      </Button>
    </form>
  );
}
