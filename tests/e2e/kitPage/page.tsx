import { createRoot } from 'react-dom/client';
import { connectToHost } from '../../../src/native/host/connectToHost';
import { installNativeModules } from '../../../src/native/nativeModules';
import type { VLPlayerKitViewProps } from '../../../src/ui/ui';

const connection = await connectToHost(new WebSocket(`ws://${location.host}/`));
if (!connection) throw new Error('The host does not answer');
installNativeModules(connection.modules);
const { VLPlayerKitView } = await import('../../../src/ui/ui');
const { mediaRelay } = await import('../../../src/native/mediaRelay');
const { playerKit } = await import('../../../src/native/playerKit');
await (await import('../../../src/ui/typeface')).loadTypeface();

const root = createRoot(document.body);
let shown: VLPlayerKitViewProps = {};

/** The kit's view with nothing around it, in the hands of a test. */
const stage = {
  playerKit,
  mediaRelay,
  /** What the view has told since the last stream: the names in order, and the last report of each. */
  names: [] as string[],
  last: {} as Record<string, unknown>,
  show(props: VLPlayerKitViewProps): void {
    if (props.streamUrl !== shown.streamUrl) Object.assign(stage, { names: [], last: {} });
    shown = props;
    const tell = (name: string) => (report?: unknown) => {
      if (stage.names.at(-1) !== name) stage.names.push(name);
      stage.last[name] = report ?? true;
    };
    root.render(
      <VLPlayerKitView
        style={{ flex: 1 }}
        onVLPlayerKitVideoLoad={tell('load')}
        onVLPlayerKitTracksChanged={tell('tracks')}
        onVLPlayerKitStateChanged={tell('state')}
        onVLPlayerKitFirstFrame={() => tell('first frame')()}
        onVLPlayerKitProgress={tell('progress')}
        onVLPlayerKitVideoError={tell('error')}
        {...props}
      />,
    );
  },
};
export type KitStage = typeof stage;
Object.assign(window, { stage });
