/*
 * Wraps the caller's text and icon in a banner whose main button starts `onConnectAI` from the
 * workspace. State from the engine and from the chat's view decides whether it appears at all.
 */
import type { ReactNode } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { Banner } from './Banner';

/** Offers to connect an AI provider, if the user is allowed to do that. */
export function ConnectBanner({ icon, children }: { icon?: ReactNode; children: ReactNode }) {
  const { t } = useI18n();
  const { engine, view } = useChat();
  const { callbacks } = useWorkspace();
  const isPostponed = useStore(view, (state) => state.isProviderOfferPostponed);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const canConnect = useStore(engine, hasFullAccess);
  // One of these conditions is enough to hide the banner. The check must stay below the hooks,
  // because React needs the same hooks in the same order on every render.
  if (!canConnect || isPostponed || isReadOnly) return null;
  return (
    <Banner
      className="provider-onboarding"
      icon={icon}
      actions={
        <>
          <Button size="sm" onClick={callbacks.onConnectAI}>
            {t('Подключить ИИ')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            onClick={() => view.set({ isProviderOfferPostponed: true })}
          >
            {t('seq73.pk_later')}
          </Button>
        </>
      }
    >
      {children}
    </Banner>
  );
}
