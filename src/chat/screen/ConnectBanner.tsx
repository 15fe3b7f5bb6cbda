import type { ReactNode } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { Banner } from './Banner';

/** Leads whoever may do it to the accounts of AI. */
export function ConnectBanner({ icon, children }: { icon?: ReactNode; children: ReactNode }) {
  const { t } = useI18n();
  const { engine, view } = useChat();
  const { callbacks } = useWorkspace();
  const isPutOff = useStore(view, (state) => state.isProviderPutOff);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const mayConnect = useStore(engine, hasFullAccess);
  if (!mayConnect || isPutOff || isReadOnly) return null;
  return (
    <Banner
      className="provider-onboarding"
      icon={icon}
      actions={
        <>
          <Button size="sm" onClick={callbacks.onConnectAI}>
            {t('Подключить ИИ')}
          </Button>
          <Button variant="ghost" size="sm" onClick={() => view.set({ isProviderPutOff: true })}>
            {t('seq73.pk_later')}
          </Button>
        </>
      }
    >
      {children}
    </Banner>
  );
}
