/*
 * Turns a pairing link into a question, and pairs nothing until the user confirms. A "qr" intent
 * approves another computer with the token from the link, while a "code" intent pairs this device
 * with the code. Both parts keep their own success flag and feed it to PairDialog, which stays
 * open with an error after a failure so that the user can retry. Closing the dialog in any state
 * calls onDone.
 */
import { useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { newUuid } from '../../engine/newUuid';
import { pair } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useQrApproval } from '../qr/useQrApproval';
import { PairDialog } from './PairDialog';
import type { PairIntent } from './pairIntent';

interface IntentProps<Intent> {
  intent: Intent;
  onDone: () => void;
}
/**
 * Picks the member of the union with the given kind, so that each component can read its own
 * field, token or code, without a check.
 */
type IntentOfKind<Name extends PairIntent['kind']> = Extract<PairIntent, { kind: Name }>;

function ComputerIntent({ intent, onDone }: IntentProps<IntentOfKind<'qr'>>) {
  const { t } = useI18n();
  // The error arrives here as a translation key and goes through t() below, unlike the one from
  // useAction in CodeIntent, which is shown as it is.
  const { isBusy, error, approve } = useQrApproval(intent.token);
  const [isConnected, setIsConnected] = useState(false);
  return (
    <PairDialog
      kind="qr"
      title={t('Авторизовать этот компьютер?')}
      lead={t(
        'Компьютер, который показывает этот QR-код, войдёт в ваш аккаунт Tolva. Подтверждайте, только если это ваш компьютер.',
      )}
      done={isConnected ? t('Компьютер подключён!') : null}
      confirmLabel={t('Войти на этом Mac')}
      isBusy={isBusy}
      error={error && t(error)}
      onConfirm={async () => setIsConnected(await approve())}
      onClose={onDone}
    />
  );
}

function CodeIntent({ intent, onDone }: IntentProps<IntentOfKind<'code'>>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const [isConnected, setIsConnected] = useState(false);
  // Each press creates a new attempt id, so a retry counts as a separate attempt even with the
  // same code.
  const connect = async () => {
    // A separate client: a rejected code must not sign out the current session.
    const isPaired = await run('pair', () => pair(new EngineClient(), intent.code, newUuid()));
    setIsConnected(isPaired);
    // The separate client made the new session, so the workspace's own engine has to be told to
    // look again. The dialog does not wait for that check.
    if (isPaired) void engine.checkSession();
  };
  return (
    <PairDialog
      kind="code"
      title={t('Подключить это устройство по коду?')}
      lead={t(
        'Вы открыли ссылку подключения Tolva. Подключить это устройство по одноразовому коду из ссылки?',
      )}
      done={isConnected ? t('Устройство подключено!') : null}
      confirmLabel={t('Подключить')}
      isBusy={running !== null}
      error={error}
      onConfirm={connect}
      onClose={onDone}
    />
  );
}

/** Asks for confirmation before a pairing link takes effect on a signed-in device. */
export function PairIntentModal({ intent, onDone }: IntentProps<PairIntent>) {
  // The check on kind also narrows the type of intent for each branch.
  return intent.kind === 'qr' ? (
    <ComputerIntent intent={intent} onDone={onDone} />
  ) : (
    <CodeIntent intent={intent} onDone={onDone} />
  );
}
