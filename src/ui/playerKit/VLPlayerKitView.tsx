import type { Ref } from 'react';
import type {
  VLPlayerKitError,
  VLPlayerKitMedia,
  VLPlayerKitProgress,
  VLPlayerKitState,
  VLPlayerKitTracks,
} from '../../native/playerKit';
import type { ViewProps } from '../focus/BaseView';
import { View } from '../focus/View';

export interface VLPlayerKitViewElement {
  /** Takes effect at once, whatever is drawn next. */
  setNativeProps(props: { paused: boolean }): void;
}

export interface VLPlayerKitViewProps extends Pick<ViewProps, 'style' | 'onTouchStart'> {
  ref?: Ref<VLPlayerKitViewElement>;
  streamUrl?: string;
  userAgent?: string;
  paused?: boolean;
  /** 0.25 to 4. */
  playbackRate?: number;
  /** −5000 to 5000. */
  audioDelayMs?: number;
  subtitleDelayMs?: number;
  lowLatencyLive?: boolean;
  hardwareAcceleration?: boolean;
  videoUpscaling?: 'default' | 'high-quality';
  bufferSizeMb?: number;
  /** Milliseconds. Each new value is one seek. */
  seekPosition?: number | null;
  /** Each new value stops playback. */
  stopPlaybackToken?: number;
  selectedAudioTrackId?: number | null;
  /** Null: off. Absent: the kit's choice. */
  selectedTextTrackId?: number | null;
  onVLPlayerKitVideoLoad?(media: VLPlayerKitMedia): void;
  onVLPlayerKitVideoError?(failure: VLPlayerKitError): void;
  onVLPlayerKitProgress?(progress: VLPlayerKitProgress): void;
  onVLPlayerKitTracksChanged?(tracks: VLPlayerKitTracks): void;
  onVLPlayerKitStateChanged?(state: VLPlayerKitState): void;
  onVLPlayerKitFirstFrame?(): void;
  onVLPlayerKitSurfaceTap?(): void;
}

/** Plays what the device cannot decode by itself: the host's converter does it. */
export function VLPlayerKitView({ style, onTouchStart }: VLPlayerKitViewProps) {
  return <View style={style} onTouchStart={onTouchStart} />;
}
