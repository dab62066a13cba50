import type { TFunction } from 'i18next';
import { useMemo } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useTvFocusNodeRefs } from '../../tv/tiles/useTvFocusNodeRefs';
import { type MaterialIconName, StyleSheet, type TvElement } from '../../ui/ui';
import { buildPlayerOverlayFocusTargets } from '../control/buildPlayerOverlayFocusTargets';
import type { OverlayControlKey, OverlayFocusRefs } from '../control/usePlayerOverlayController';
import { CastRouteButton, type CastRouteButtonProps } from '../external/CastRouteButton';
import { playbackRateLabel } from '../panel/trackPanelOptions';
import { type AirPlayRoute, AirPlayRoutePickerButton } from './AirPlayRoutePickerButton';
import { PlayerActionButton } from './PlayerActionButton';
import type { TrackPanelMode } from './TrackPanel';
import { tvActions } from './tvActions';

export type QuickActionKey = Exclude<OverlayControlKey, 'overlay:back'>;

/** What the names and icons of the actions say. */
export interface QuickActionFacts {
  isPaused: boolean;
  playbackRate: number;
  audioQuickLabel: string;
  subtitleQuickLabel: string;
  isPlayerBackendPinned: boolean;
}

interface QuickActionLook {
  iconName: MaterialIconName;
  label: string;
}

const LOOKS: Record<QuickActionKey, (t: TFunction, facts: QuickActionFacts) => QuickActionLook> = {
  'overlay:pause': (t, { isPaused }) =>
    isPaused
      ? { iconName: 'play-arrow', label: t('player.play') }
      : { iconName: 'pause', label: t('player.pause') },
  'overlay:liveEdge': (t) => ({ iconName: 'live-tv', label: t('player.liveEdge') }),
  'overlay:categories': (t) => ({ iconName: 'category', label: t('categories') }),
  'overlay:guide': (t) => ({ iconName: 'view-list', label: t('channels') }),
  'overlay:player': (t) => ({ iconName: 'settings-input-component', label: t('playerSettings') }),
  'overlay:rate': (t, facts) => ({
    iconName: 'speed',
    label: `${t('playerPlaybackSpeed')}: ${playbackRateLabel(facts.playbackRate)}`,
  }),
  'overlay:timing': (t) => ({ iconName: 'sync', label: t('playerTiming.title') }),
  'overlay:chapters': (t) => ({ iconName: 'list', label: t('playerChapters') }),
  'overlay:backendPin': (t, facts) => ({
    iconName: 'push-pin',
    label: t(facts.isPlayerBackendPinned ? 'player.unpinBackend' : 'player.pinVlplayer'),
  }),
  'overlay:audio': (t, facts) => ({
    iconName: 'audiotrack',
    label: `${t('playerAudioTracks')}: ${facts.audioQuickLabel}`,
  }),
  'overlay:text': (t, facts) => ({
    iconName: 'subtitles',
    label: `${t('playerSubtitleTracks')}: ${facts.subtitleQuickLabel}`,
  }),
  'overlay:airplay': (t) => ({ iconName: 'airplay', label: t('player.airplay') }),
  'overlay:pip': (t) => ({ iconName: 'picture-in-picture-alt', label: t('player.pip') }),
  'overlay:minimize': (t) => ({ iconName: 'close-fullscreen', label: t('player.minimize') }),
};

/** The panel that an action opens and closes. */
export const trackPanelModeByAction: Partial<Record<QuickActionKey, TrackPanelMode>> = {
  'overlay:player': 'player',
  'overlay:rate': 'rate',
  'overlay:timing': 'timing',
  'overlay:chapters': 'chapters',
  'overlay:audio': 'audio',
  'overlay:text': 'text',
};

export interface PlayerQuickActionsProps extends QuickActionFacts {
  /** In the order in which they stand. Keep the list as long as it says the same. */
  actionKeys: readonly QuickActionKey[];
  trackPanelMode: TrackPanelMode | null;
  focusRefs: OverlayFocusRefs;
  tvFocusEnabled: boolean;
  preferredOverlayKey: OverlayControlKey | null;
  airPlayRoute?: AirPlayRoute;
  /** What could be sent to a Cast receiver. */
  cast: Omit<CastRouteButtonProps, 'style' | 'labelStyle'>;
  /** "Up" leads to the channel before. */
  isOpenAbove: boolean;
  /** Where "down" leads. */
  seekBarNode: number | undefined;
  onPress(key: QuickActionKey): void;
  onOverlayActionFocus(key: QuickActionKey): void;
  onFocusedActionLabelChange(key: QuickActionKey, label: string | null): void;
}

/** The actions over the picture, as round buttons in a row. */
export function PlayerQuickActions(props: PlayerQuickActionsProps) {
  const { actionKeys, trackPanelMode, focusRefs, tvFocusEnabled, onOverlayActionFocus } = props;
  const { t } = useTranslation();
  const { accentSoft } = useTheme();
  const { nodeByKey, refCallbacks } = useTvFocusNodeRefs(actionKeys, isTV && tvFocusEnabled);
  const buttonRefs = useMemo(
    () =>
      new Map(
        actionKeys.map((key) => [
          key,
          (element: TvElement | null) => {
            focusRefs[key].current = element;
            refCallbacks.get(key)?.(element);
          },
        ]),
      ),
    [actionKeys, focusRefs, refCallbacks],
  );
  const buttons = actionKeys.map((key) => {
    const { iconName, label } = LOOKS[key](t, props);
    const selected =
      key === 'overlay:backendPin'
        ? props.isPlayerBackendPinned
        : trackPanelMode !== null && trackPanelModeByAction[key] === trackPanelMode;
    const button = (
      <PlayerActionButton
        {...buildPlayerOverlayFocusTargets(actionKeys, nodeByKey, key, {
          isOpenAbove: props.isOpenAbove,
          downNode: props.seekBarNode,
        })}
        ref={buttonRefs.get(key)}
        key={key}
        accessibilityLabel={label}
        focusable={tvFocusEnabled}
        hasTVPreferredFocus={tvFocusEnabled && props.preferredOverlayKey === key}
        iconName={iconName}
        iconSize={22}
        isTVSelectable={tvFocusEnabled}
        onFocus={() => tvFocusEnabled && onOverlayActionFocus(key)}
        onFocusedLabelChange={(name) => props.onFocusedActionLabelChange(key, name)}
        onPress={() => props.onPress(key)}
        selected={selected}
        style={[
          styles.button,
          selected && { backgroundColor: accentSoft },
          isTV && key === 'overlay:pause' && { backgroundColor: accentSoft },
        ]}
        testID={key}
      />
    );
    if (key !== 'overlay:airplay') return button;
    return (
      <AirPlayRoutePickerButton key={key} route={props.airPlayRoute}>
        {button}
      </AirPlayRoutePickerButton>
    );
  });
  return (
    <>
      {buttons}
      <CastRouteButton {...props.cast} labelStyle={styles.unseen} style={[styles.button, styles.cast]} />
    </>
  );
}

const SIZE = isTV ? tvActions.compactActionWidth : 44;
const styles = StyleSheet.create({
  button: {
    width: SIZE,
    height: SIZE,
    minHeight: SIZE,
    marginLeft: isTV ? tvActions.actionGap : 0,
    padding: 0,
    borderRadius: radii.pill,
    backgroundColor: colors.overlayControl,
  },
  cast: { alignItems: 'center', justifyContent: 'center' },
  unseen: { display: 'none' },
});
