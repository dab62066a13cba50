import { useCallback, useState } from 'react';
import { AnimatedValue } from '../../ui/ui';

const STEPS = [{ to: 1, ms: 200 }, { ms: 2500 }, { to: 0, ms: 500 }];

/** The card that names the channel after a change, for a moment. */
export function useChannelSwitchCard() {
  const [opacity] = useState(() => new AnimatedValue(0));
  const [isVisible, setVisible] = useState(false);
  const showChannelSwitchBriefly = useCallback(() => {
    setVisible(true);
    opacity.run(STEPS, (isFinished) => isFinished && setVisible(false));
  }, [opacity]);
  return { channelSwitchVisible: isVisible, channelSwitchOpacity: opacity, showChannelSwitchBriefly };
}
