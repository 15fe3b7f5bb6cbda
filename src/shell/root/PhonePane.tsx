import { BackToChatBar } from '../kit/BackToChatBar';
import { useStore } from '../kit/useStore';
import type { RootParts, ThemeChoice } from './rootParts';
import { Screen } from './Screen';
import { useSettingsProps } from './settingsProps';
import type { Ways } from './ways';

interface PhonePaneProps {
  root: RootParts;
  ways: Ways;
  theme: ThemeChoice;
  isR18: boolean;
  pane: 'inbox' | 'settings';
}

/** What a phone shows in the chat's place. */
export function PhonePane({ root, ways, theme, isR18, pane }: PhonePaneProps) {
  const { engine, wave2B, navigation } = root;
  const key = useStore(navigation, (state) => state.settingsPaneKey);
  const { shell, home } = useSettingsProps(root, ways, theme);
  const showChat = () => navigation.showPane('chat');
  return (
    <div className="mobile-pane-w1" data-mobile-pane={pane}>
      <BackToChatBar onBack={showChat} />
      {pane === 'inbox' ? (
        <Screen
          name="MobileInbox"
          props={{
            engine,
            wave: wave2B,
            onOpenChat: showChat,
            onOpenDevices: () => navigation.openSettings('devices'),
          }}
        />
      ) : (
        <div className="pane-body" key={key}>
          {isR18 ? (
            <Screen name="SettingsHome" props={home} />
          ) : (
            <Screen name="SettingsShell" props={shell} />
          )}
        </div>
      )}
    </div>
  );
}
