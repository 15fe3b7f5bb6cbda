import { useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { newId } from '../../engine/client/headers';
import { pair } from '../../engine/signIn';
import { useI18n } from '../../i18n/I18nProvider';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useApproval } from '../qr/useApproval';
import { PairDialog } from './PairDialog';
import type { PairIntent } from './pairIntent';

interface IntentProps<Intent> {
  intent: Intent;
  onDone: () => void;
}
type Kind<Name extends PairIntent['kind']> = Extract<PairIntent, { kind: Name }>;

function ComputerIntent({ intent, onDone }: IntentProps<Kind<'qr'>>) {
  const { t } = useI18n();
  const { isBusy, error, approve } = useApproval(intent.token);
  const [isIn, setIsIn] = useState(false);
  return (
    <PairDialog
      kind="qr"
      title={t('Авторизовать этот компьютер?')}
      lead={t(
        'Компьютер, который показывает этот QR-код, войдёт в ваш аккаунт Tolva. Подтверждайте, только если это ваш компьютер.',
      )}
      done={isIn ? t('Компьютер подключён!') : null}
      confirmLabel={t('Войти на этом Mac')}
      isBusy={isBusy}
      error={error && t(error)}
      onConfirm={async () => setIsIn(await approve())}
      onClose={onDone}
    />
  );
}

function CodeIntent({ intent, onDone }: IntentProps<Kind<'code'>>) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  const [isIn, setIsIn] = useState(false);
  const connect = async () => {
    // A client of its own: a refused code must not sign anything out.
    const isPaired = await run('pair', () => pair(new EngineClient(), intent.code, newId()));
    setIsIn(isPaired);
    if (isPaired) void engine.checkSession();
  };
  return (
    <PairDialog
      kind="code"
      title={t('Подключить это устройство по коду?')}
      lead={t(
        'Вы открыли ссылку подключения Tolva. Подключить это устройство по одноразовому коду из ссылки?',
      )}
      done={isIn ? t('Устройство подключено!') : null}
      confirmLabel={t('Подключить')}
      isBusy={running !== null}
      error={error}
      onConfirm={connect}
      onClose={onDone}
    />
  );
}

/** Asks before a link that was opened on a signed-in device does anything. */
export function PairIntentModal({ intent, onDone }: IntentProps<PairIntent>) {
  return intent.kind === 'qr' ? (
    <ComputerIntent intent={intent} onDone={onDone} />
  ) : (
    <CodeIntent intent={intent} onDone={onDone} />
  );
}
