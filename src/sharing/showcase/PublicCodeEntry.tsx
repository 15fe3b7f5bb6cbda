/*
 * Takes an invite code or link, reduces it to a token, stores the token and sends the visitor to
 * the start page to sign in. No request is made here: the check is about the form of the token,
 * not whether the invite exists.
 */
import { useEffect, useRef, useState } from 'react';
import { publicOrigin } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { rememberInviteToken } from '../../shell/device/pendingInvites';
import { normalizeInviteInput } from '../../shell/device/sharingLinks';
import { Button } from '../../shell/kit/Button';
import { TextField } from '../../shell/kit/TextField';

/** A form for an invite code. The code is stored until the visitor has signed in. */
export function PublicCodeEntry({ onCancel }: { onCancel: () => void }) {
  const { t } = useI18n();
  const [text, setText] = useState('');
  const [isInvalid, setIsInvalid] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => field.current?.focus(), []);

  const submit = () => {
    const token = normalizeInviteInput(text);
    // Accepts 4 to 200 Latin letters, digits, underscores and hyphens. `TLV-AB12-CD` has 11 such
    // characters and matches; `abc` is too short, and a space or slash left in the token is
    // refused. Empty input fails too.
    if (!/^[A-Za-z0-9_-]{4,200}$/.test(token)) {
      setIsInvalid(true);
      return field.current?.focus();
    }
    // The token must be stored before the navigation, which loads a new document and discards the
    // state of this component.
    rememberInviteToken(token);
    window.location.assign('/');
  };
  return (
    <form
      className="r19-v2-form"
      data-r19g-public-code=""
      onSubmit={(event) => {
        event.preventDefault();
        submit();
      }}
    >
      <TextField
        ref={field}
        label={t('Код или ссылка-приглашение')}
        placeholder={`TLV-AB12-CD · ${new URL(publicOrigin()).host}/i/…`}
        value={text}
        maxLength={400}
        autoCapitalize="characters"
        autoComplete="off"
        spellCheck={false}
        hint={t(
          'Проверим код сразу после входа по почте. Без вашего подтверждения ничего не добавится.',
        )}
        error={isInvalid && t('Вставьте код или ссылку-приглашение.')}
        onChange={({ target }) => {
          setText(target.value);
          // Hides the error as soon as the text changes; it is checked again on the next submit.
          setIsInvalid(false);
        }}
      />
      <div className="r19-v2-actions">
        <Button type="submit" variant="primary">
          {t('Продолжить и войти')}
        </Button>
        <Button variant="ghost" onClick={onCancel}>
          {t('Отмена')}
        </Button>
      </div>
    </form>
  );
}
