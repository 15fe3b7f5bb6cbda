/*
 * Decides what a click on a service row does and carries it out: switch a Google app, start a
 * sign-in or open the full catalogue. Switches and sign-ins pass through `connect`, which admits
 * one task at a time and records its progress and error by row id. Tasks resolve to an error text
 * or to undefined, and success shows up as a notice, a provider page or reloaded servers.
 */
import { useRef, useState } from 'react';
import { patchMcpServerEnabled } from '../../../engine/endpoints/connections';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { setCatalogFocus } from '../../setup/catalogFocus';
import { connectFailureText } from '../../setup/connectFailureText';
import { findMcpServerByName } from '../../setup/findConnector';
import {
  connectGoogleApp,
  connectOneClick,
  isOneClickOAuth,
  type OneClickResult,
  openProviderUrl,
} from '../../setup/oneClick';
import type { AppSheetItem } from '../buildAppRows';

/** Returns true if one click starts the sign-in, without a form. */
export const isOneClick = ({ status, google64, spec }: AppSheetItem): boolean =>
  status === 'authorize' && (google64 === true || (spec !== undefined && isOneClickOAuth(spec)));

/**
 * Provides the actions of the rows and runs one sign-in at a time. `onClassic` opens the full
 * catalogue.
 */
export function useAppConnect(onClassic: () => void) {
  const { t, language } = useI18n();
  const workspace = useWorkspace();
  const { engine, settingsStore } = workspace;
  // A ref, because a second click may come before the next render.
  const isConnecting = useRef(false);
  // Repeats the lock as state, so that the busy row is rendered. The ref alone would not cause a
  // render.
  const [connectingId, setConnectingId] = useState<string | null>(null);
  const [error, setError] = useState<{ id: string; text: string } | null>(null);
  const [notice, setNotice] = useState('');

  const notifyEnabled = (name: string) =>
    setNotice(t('{value0} подключён и включён. Выключить можно в любой момент.', { value0: name }));

  /**
   * Runs the action of a row and shows its error. `task` resolves to an error text or undefined,
   * and `describeFailure` converts thrown errors to text.
   */
  async function connect(
    id: string,
    task: () => Promise<string | undefined>,
    describeFailure: (failure: unknown) => string,
  ): Promise<void> {
    // A click that comes during another task is dropped, not queued.
    if (isConnecting.current) return;
    isConnecting.current = true;
    setConnectingId(id);
    // Catching here turns a rejection into text, so the lock below is released after a failure
    // too.
    const text = await task().catch(describeFailure);
    isConnecting.current = false;
    setConnectingId(null);
    if (text) setError({ id, text });
  }

  async function switchGoogleApp(id: string, isOn: boolean): Promise<undefined> {
    // The row's id is matched against server names, because the engine may use another id:
    // "google-drive" can belong to the server "gd". Without a match the row's id is sent.
    const server = findMcpServerByName(settingsStore.get().mcpServers, id);
    await patchMcpServerEnabled(engine.api, server?.id ?? id, isOn);
    // Awaited inside the task, so the row stays busy until the new state has been loaded.
    await settingsStore.loadMcpServers();
  }

  async function signInToGoogle({ id, name }: AppSheetItem): Promise<string | undefined> {
    const result = await connectGoogleApp(id, workspace);
    // This error is a translation key, unlike the one in `completeSignIn`, which is shown as it
    // is.
    if (result.kind === 'error') return t(result.error);
    if (result.kind === 'redirect') openProviderUrl(result.url);
    else if (result.kind === 'enabled') notifyEnabled(name);
    else openInCatalog('google-workspace');
    return undefined;
  }

  async function completeSignIn(signIn: Promise<OneClickResult>, name: string) {
    const result = await signIn;
    if (result.kind === 'error') {
      const withoutPage = t('Провайдер не вернул страницу входа. Попробуйте ещё раз.');
      // English users get the translated general text, and other languages get the result's own
      // message.
      return language === 'en' ? withoutPage : result.error;
    }
    if (result.kind === 'redirect') openProviderUrl(result.url);
    else notifyEnabled(name);
    return undefined;
  }

  function openInCatalog(connectorId?: string): void {
    // The focus is set before `onClassic`, so it is already there when the catalogue opens.
    // Without an id the catalogue opens unfocused.
    if (connectorId) setCatalogFocus(connectorId);
    onClassic();
  }

  const getStartError = () => t('Не удалось начать вход. Попробуйте ещё раз.');

  return {
    connectingId,
    error,
    notice,
    setNotice,
    notifyEnabled,

    start(row: AppSheetItem): void {
      setError(null);
      const { id, name, status, google64, spec } = row;
      // Google apps are handled first. One that is off only needs its server enabled, and the
      // other unconnected states go through the sign-in. A connected one falls through to the
      // catalogue.
      if (google64 && status !== 'connected') {
        const task = () => (status === 'off' ? switchGoogleApp(id, true) : signInToGoogle(row));
        void connect(id, task, getStartError);
      } else if (spec && isOneClick(row)) {
        void connect(
          id,
          () => completeSignIn(connectOneClick(spec, workspace), name),
          connectFailureText,
        );
      } else openInCatalog(spec?.id);
    },

    turnOff({ id }: AppSheetItem): void {
      setError(null);
      const getTurnOffError = () => t('Не удалось выключить. Попробуйте ещё раз.');
      // Shares the lock with the sign-ins, so turning an app off is also ignored while another
      // task runs.
      void connect(id, () => switchGoogleApp(id, false), getTurnOffError);
    },
  };
}
