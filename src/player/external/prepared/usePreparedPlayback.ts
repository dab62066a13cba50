/*
 * Ties the player of the app to the controllers for prepared AirPlay and the prepared small
 * window. After each render the current input goes to the inline handoff and the screen restore,
 * whose methods the two controllers receive as callbacks for the snapshot, the pause and the way
 * back. What the hook returns are the controllers, for commands, and their published states, for
 * display.
 */
import { useEffect, useLayoutEffect, useState } from 'react';
import type { TranslationKey } from '../../../core/i18n/resources';
import { preparedAirPlay, preparedPictureInPicture } from '../../../native/preparedPlayback';
import { rootNavigation } from '../../../ui/ui';
import { InlineHandoff, type InlinePlayer } from './InlineHandoff';
import { type PlayerScreen, PlayerScreenRestore } from './PlayerScreenRestore';
import { PreparedAirPlayController } from './PreparedAirPlayController';
import { PreparedPictureInPictureController } from './PreparedPictureInPictureController';
import { useExternalController } from './useExternalController';

export interface PreparedPlaybackInput
  extends InlinePlayer,
    Pick<PlayerScreen, 'presentationMode' | 'isRouteFocused' | 'isRouteTransitionReady'> {
  logicalSessionRevision: number;
  providerUserAgent: string;
  showPlayerNotice(text: string): void;
  t(key: TranslationKey): string;
}

/**
 * Where the device has no module, the controller is null and its hook publishes null.
 */
const createControllers = () => ({
  inline: new InlineHandoff(),
  screen: new PlayerScreenRestore(rootNavigation),
  airPlay: preparedAirPlay && new PreparedAirPlayController(preparedAirPlay),
  pictureInPicture:
    preparedPictureInPicture && new PreparedPictureInPictureController(preparedPictureInPicture),
});

/**
 * Streams that the device prepares for another screen. The controllers run only where the device has a module for it,
 * which no host of today has. This is the one door to the folder: nothing outside imports another file of it.
 */
export function usePreparedPlayback(input: PreparedPlaybackInput) {
  const { streamId, sourceUrl, logicalSessionRevision } = input;
  // The function is passed, not called, so React runs it once per mounted component. New
  // controllers at each render would be mounted again each time.
  const [{ inline, screen, ...controllers }] = useState(createControllers);
  const identity = { logicalStreamId: streamId, sourceUrlRevision: sourceUrl, logicalSessionRevision };
  // It has no dependency list on purpose: the callbacks below are called long after a render and
  // must find the latest input. Layout effects also run before the mount effects, so nothing is
  // mounted without its input.
  useLayoutEffect(() => {
    inline.update(input);
    screen.update({ ...input, ...identity });
  });
  useEffect(() => screen.mount(), [screen]);

  const player = {
    userAgent: input.providerUserAgent,
    onAbandonInline: inline.abandon,
    // Compared with undefined, so that 0 still shows as "0%".
    notify: (key: TranslationKey, percent?: number) =>
      input.showPlayerNotice(percent === undefined ? input.t(key) : `${input.t(key)} ${percent}%`),
  };
  const airPlay = useExternalController(controllers.airPlay, {
    ...player,
    streamId,
    sourceUrl,
    logicalSessionRevision,
    getSnapshot: inline.takeAirPlaySnapshot,
    onPauseForHandoff: inline.pause,
    onRestore: inline.restoreAfterAirPlay,
  });
  const pictureInPicture = useExternalController(controllers.pictureInPicture, {
    ...player,
    ...identity,
    getSnapshot: inline.takePictureInPictureSnapshot,
    onPauseInline: inline.pause,
    onRestoreInline: inline.restoreAfterPictureInPicture,
    onRestoreUserInterface: screen.restoreUI,
  });
  return { controllers, airPlay, pictureInPicture };
}
