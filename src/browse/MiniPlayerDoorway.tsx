import { useMiniPlayerFocusTarget } from '../state/playback/miniPlayerFocusTarget';
import { StyleSheet, TVFocusGuideView } from '../ui/ui';

/**
 * At the end of a row: leads on to the small player, which lies above all screens. Without it the way right would go
 * to whatever lies further right in another row.
 */
export function MiniPlayerDoorway() {
  const target = useMiniPlayerFocusTarget();
  if (!target) return null;
  return <TVFocusGuideView destinations={[target]} pointerEvents="none" style={styles.edge} />;
}

const styles = StyleSheet.create({
  edge: { position: 'absolute', top: 0, right: 0, bottom: 0, width: 1 },
});
