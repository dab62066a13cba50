import {
  type Ref,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { removeVideo } from '../../native/media/removeVideo';
import type { SystemPlayer } from '../../native/systemPlayer';
import type { PageSystemPlayer } from '../../native/systemPlayer/PageSystemPlayer';
import type { ViewProps } from '../focus/BaseView';
import { View } from '../focus/View';
import { Subtitles } from './Subtitles';

export interface SystemVideoViewHandle {
  /** Both reject when the browser refuses. */
  enterFullscreen?(): Promise<void>;
  startPictureInPicture?(): Promise<void>;
}

export interface SystemVideoViewProps extends Pick<ViewProps, 'style' | 'onTouchStart'> {
  ref?: Ref<SystemVideoViewHandle>;
  player: SystemPlayer;
  /** The first picture is on the screen, or the first sound of a source that has none. */
  onFirstFrame?(): void;
}

/** Shows the picture of a player, fitted inside, and its subtitles. */
export function SystemVideoView({ ref, player, onFirstFrame, style, onTouchStart }: SystemVideoViewProps) {
  const screen = useRef<HTMLDivElement>(null);
  const [subtitles, setSubtitles] = useState<readonly string[]>([]);
  const { element } = player as PageSystemPlayer;
  const tellFirstFrame = useEffectEvent(() => onFirstFrame?.());

  useLayoutEffect(() => {
    screen.current?.prepend(element);
    return () => removeVideo(element);
  }, [element]);
  useEffect(() => (player as PageSystemPlayer).onFirstFrame(() => tellFirstFrame()), [player]);
  useEffect(() => (player as PageSystemPlayer).onSubtitles(setSubtitles), [player]);
  useImperativeHandle(
    ref,
    () => ({
      enterFullscreen: () => element.requestFullscreen(),
      startPictureInPicture: async () => void (await element.requestPictureInPicture()),
    }),
    [element],
  );
  return (
    <View onTouchStart={onTouchStart} style={style}>
      <div ref={screen} style={{ position: 'absolute', inset: 0 }}>
        <Subtitles texts={subtitles} />
      </div>
    </View>
  );
}
