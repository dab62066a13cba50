import { isTV } from '../../core/device/runtimePlatform';
import { getPlayerFrame } from '../../state/playback/playerFrame';
import { StyleSheet, useWindowFacts, View } from '../../ui/ui';
import { useManagedPlayerSession } from './ManagedPlayerSession';
import { MiniPlayerFocusGuides } from './MiniPlayerFocusGuides';
import { PlayerScreenSession } from './PlayerScreenSession';

/** The one player, above all screens for as long as the app runs: full screen, in a corner, or out of sight. */
export function PlayerSessionHost() {
  const { mode } = useManagedPlayerSession().presentation;
  const facts = useWindowFacts();
  const frame = getPlayerFrame(mode, isTV, facts);
  const isHidden = mode === 'hidden';
  return (
    <>
      {isTV && mode === 'mini' && <MiniPlayerFocusGuides frame={frame} />}
      <View
        inert={isHidden}
        pointerEvents={isHidden ? 'none' : 'box-none'}
        style={[styles.frame, frame, isHidden && styles.hidden]}
        testID={`player-session-host-${mode}`}
      >
        <PlayerScreenSession />
      </View>
    </>
  );
}

const styles = StyleSheet.create({
  frame: { position: 'absolute', overflow: 'hidden' },
  hidden: { opacity: 0 },
});
