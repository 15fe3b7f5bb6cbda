/*
 * Draws the inbox or the settings in place of the chat, with one way back shared by the bar and
 * `useBack`. Going back also reopens the room the user had left, if there was one.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import { useR18Ui } from '../device/useR18Ui';
import { BackToChatBar } from '../kit/BackToChatBar';
import { useBack } from '../kit/useBack';
import { useStore } from '../kit/useStore';
import { Screen } from '../screens/Screen';
import { useWorkspace } from '../screens/useWorkspace';

/** The pane that replaces the chat on a phone. */
export function PhonePane({ pane }: { pane: 'inbox' | 'settings' }) {
  const { navigation } = useWorkspace();
  const isModernUi = useR18Ui();
  // A new key makes React build the settings pane afresh, which drops the state inside it.
  const key = useStore(navigation, (state) => state.settingsPaneKey);
  const showChat = () => {
    // Read before `showPane`, so that a change of the navigation state there cannot lose the room.
    const { leftRoomId: roomId } = navigation.get();
    navigation.showPane('chat');
    if (roomId) emitPageEvent('tolva:r20a', { view: 'open', roomId });
  };
  useBack(showChat);
  return (
    <div className="mobile-pane-w1" data-mobile-pane={pane}>
      <BackToChatBar onBack={showChat} />
      {pane === 'inbox' ? (
        <Screen name="MobileInbox" />
      ) : (
        <div className="pane-body" key={key}>
          <Screen name={isModernUi ? 'SettingsHome' : 'SettingsShell'} />
        </div>
      )}
    </div>
  );
}
