import '../../../../src/core/i18n/translationService';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { buildProviderLibraryDataGroups } from '../../../../src/browse/libraryGroups';
import { isTV } from '../../../../src/core/device/runtimePlatform';
import { SettingsProvider } from '../../../../src/core/settings/SettingsProvider';
import { miniPlayerLayout } from '../../../../src/core/theme/layoutTokens';
import { ThemeProvider } from '../../../../src/core/theme/ThemeProvider';
import type { DrawerChannel } from '../../../../src/player/live/liveDrawerRules';
import { ChannelSwitchOverlay } from '../../../../src/player/overlays/ChannelSwitchOverlay';
import { PlayerChannelDrawer } from '../../../../src/player/overlays/PlayerChannelDrawer';
import { PlayerExternalPlaybackNotice } from '../../../../src/player/overlays/PlayerExternalPlaybackNotice';
import { PlayerFailureOverlay } from '../../../../src/player/overlays/PlayerFailureOverlay';
import { PlayerMiniControls } from '../../../../src/player/overlays/PlayerMiniControls';
import { PlayerMobileLiveDrawer } from '../../../../src/player/overlays/PlayerMobileLiveDrawer';
import { PlayerNoticeBanner } from '../../../../src/player/overlays/PlayerNoticeBanner';
import type { QuickActionKey } from '../../../../src/player/overlays/PlayerQuickActions';
import type { TrackPanelMode } from '../../../../src/player/overlays/TrackPanel';
import {
  type ManagedPlayerSession,
  ManagedPlayerSessionContext,
} from '../../../../src/player/session/ManagedPlayerSession';
import type { IPTVGuideValue } from '../../../../src/state/contexts/contextValues';
import { IPTVEpgLibraryContext, IPTVGuideContext } from '../../../../src/state/contexts/iptvContexts';
import { AnimatedValue, Image, StyleSheet, useWindowFacts, View } from '../../../../src/ui/ui';
import { PlayerScene } from '../../../stage/player/PlayerScene';
import { categories as sampleCategories, channels as sampleChannels } from '../samples';
import picture from './picture.svg';

const nothing = () => {};
const MINUTE = 60_000;
const channels = sampleChannels.map(
  ({ id, name, logo }): DrawerChannel => ({
    id,
    name,
    logo: logo && new URL(logo, location.href).href,
    url: '',
    providerId: 'tv',
    providerName: 'tv',
    providerItemId: id,
    libraryKey: `tv:live:${id}`,
  }),
);
const categories = buildProviderLibraryDataGroups(
  'live',
  sampleCategories.map(({ title, ...category }) => ({
    ...category,
    name: title,
    categoryId: title,
    providerId: 'tv',
    providerName: 'TV',
    kind: 'live',
    sortOrder: 0,
  })),
);
const channel = channels[2] as DrawerChannel;
const startedAt = Date.now() - 35 * MINUTE;
const programme = (title: string, start: number, minutes: number) => ({
  id: title,
  channelId: channel.id,
  title,
  start,
  end: start + minutes * MINUTE,
});
const currentProgram = programme('The long way home: a journey along the coast, part two', startedAt, 90);
const nextProgram = programme('After the match with guests in the studio', currentProgram.end, 45);
const epg = Object.fromEntries(channels.map(({ id }) => [id, [{ ...currentProgram, channelId: id }]]));
const guide = { loadEpgWindowForChannels: async () => ({}) } as Partial<IPTVGuideValue> as IPTVGuideValue;
const PICTURE = ['HEVC', '3840 × 2160', '23.98 fps', 'E-AC-3 5.1'];

const FILM_ACTIONS: QuickActionKey[] = [
  'overlay:rate',
  'overlay:timing',
  'overlay:chapters',
  'overlay:audio',
  'overlay:text',
  'overlay:minimize',
];
const PHONE_ACTIONS = FILM_ACTIONS.toSpliced(-1, 0, 'overlay:airplay', 'overlay:pip');
const ENGINE: QuickActionKey[] = ['overlay:player', 'overlay:backendPin'];

const FILM = { currentTime: 47 * MINUTE, duration: 132 * MINUTE };

function Film({ panel }: { panel?: TrackPanelMode }) {
  return (
    <PlayerScene
      actionKeys={isTV ? ['overlay:pause', ...FILM_ACTIONS] : [...ENGINE, ...PHONE_ACTIONS]}
      canSeek
      panel={panel}
      progress={FILM}
      streamUrl="http://kit/film.mp4"
      texts={{
        playbackTitle: 'The cartographer who never left her street',
        metadataItems: [...PICTURE, useTranslation().t('vod')],
      }}
    />
  );
}

function Live({ hasGuide = true }: { hasGuide?: boolean }) {
  return (
    <PlayerScene
      actionKeys={
        isTV ? ['overlay:pause', 'overlay:guide', 'overlay:minimize'] : [...ENGINE, 'overlay:minimize']
      }
      canSeek={false}
      currentChannel={channel}
      playbackStatus={hasGuide ? 'playing' : 'reconnecting'}
      texts={{
        ...(hasGuide && { currentProgram, nextProgram }),
        playbackTitle: channel.name,
        metadataItems: [...PICTURE, useTranslation().t('live')],
      }}
    />
  );
}

function Failure({ alternatives = 0 }: { alternatives?: number }) {
  const { t } = useTranslation();
  return (
    <PlayerFailureOverlay
      alternatives={channels.slice(0, alternatives).map(({ id, name }) => ({ id, label: name }))}
      alternativesLabel={t('player.playbackAlternatives')}
      backLabel={t('back')}
      message={t('player.playbackUnavailable')}
      onBack={nothing}
      onRetry={nothing}
      onSelectAlternative={nothing}
      retryLabel={t('player.retryPlayback')}
      title={t('playbackFailed')}
    />
  );
}

const useDrawerProps = () => {
  const { t } = useTranslation();
  return {
    channels,
    currentChannelId: channel.id,
    epg,
    hasMore: false,
    isLoadingMore: false,
    loadMoreFailed: false,
    onClose: nothing,
    onLoadMore: nothing,
    onSelect: nothing,
    retryLabel: t('errorBoundary.retry'),
    title: t('channels'),
  };
};
const Drawer = () => <PlayerChannelDrawer {...useDrawerProps()} />;

function MacDrawer() {
  const [showsCategories, setShowsCategories] = useState(false);
  const [selected, setSelected] = useState(categories[1]?.title);
  return (
    <PlayerMobileLiveDrawer
      {...useDrawerProps()}
      categories={categories}
      onOpenCategories={() => setShowsCategories(true)}
      onOpenChannels={() => setShowsCategories(false)}
      onSelectCategory={({ title }) => {
        setSelected(title);
        setShowsCategories(false);
      }}
      selectedCategoryTitle={selected}
      showsCategories={showsCategories}
    />
  );
}

function Mini({ externalPlayback = false }) {
  const { width } = useWindowFacts();
  const [miniPlayerControlsFocused, setMiniPlayerControlsFocused] = useState(false);
  const [paused, setPaused] = useState(false);
  const session: Partial<ManagedPlayerSession> = {
    miniPlayerControlsFocused,
    setMiniPlayerControlsFocused,
  };
  const small = isTV ? Math.min(miniPlayerLayout.width.tv, width / 4) : miniPlayerLayout.width.mobile;
  return (
    <ManagedPlayerSessionContext value={session as ManagedPlayerSession}>
      <View style={[styles.mini, { width: small }]}>
        <Picture />
        <PlayerMiniControls
          externalPlayback={externalPlayback}
          onClose={nothing}
          onRestore={nothing}
          onTogglePause={() => setPaused(!paused)}
          paused={paused}
          title="The cartographer who never left her street"
        />
      </View>
    </ManagedPlayerSessionContext>
  );
}

/** What people see in place of the picture of an iPhone. */
const Elsewhere = (facts: Partial<ComponentProps<typeof PlayerExternalPlaybackNotice>>) => (
  <PlayerExternalPlaybackNotice
    airPlayActive={false}
    compact={false}
    pictureInPictureActive={false}
    restoringInline={false}
    {...facts}
  />
);

const opaque = new AnimatedValue(1);
const scenes: Record<string, () => ReactNode> = {
  film: () => <Film />,
  live: () => <Live />,
  reconnecting: () => <Live hasGuide={false} />,
  audio: () => <Film panel="audio" />,
  subtitles: () => <Film panel="text" />,
  speed: () => <Film panel="rate" />,
  delays: () => <Film panel="timing" />,
  chapters: () => <Film panel="chapters" />,
  mini: () => <Mini />,
  'mini-elsewhere': () => <Mini externalPlayback />,
  failure: () => <Failure />,
  alternatives: () => <Failure alternatives={3} />,
  drawer: () => <Drawer />,
  'mac-drawer': () => <MacDrawer />,
  notice: function Notice() {
    return <PlayerNoticeBanner message={useTranslation().t('player.liveEdgeUnavailable')} top={20} />;
  },
  airplay: () => <Elsewhere airPlayActive />,
  resuming: () => <Elsewhere restoringInline />,
  zap: () => (
    <ChannelSwitchOverlay
      channel={channel}
      channelNumber={103}
      currentProgram={currentProgram}
      opacity={opaque}
      right={20}
      top={20}
    />
  ),
};

/** A bright one: what lies over it must be read on snow, too. */
function Picture() {
  return <Image contentFit="cover" source={{ uri: picture }} style={styles.picture} />;
}

/** What lies over the picture. The address names the scene. */
export function PlayerPage() {
  const scene = scenes[location.hash.slice(1)] ?? scenes.film;
  return (
    <ThemeProvider>
      <SettingsProvider>
        <IPTVGuideContext value={guide}>
          <IPTVEpgLibraryContext value={{ epg, isGuideLoading: false }}>
            <View style={styles.page}>
              <Picture />
              {scene?.()}
            </View>
          </IPTVEpgLibraryContext>
        </IPTVGuideContext>
      </SettingsProvider>
    </ThemeProvider>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1 },
  picture: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
  mini: {
    position: 'absolute',
    right: isTV ? miniPlayerLayout.margin.tv : miniPlayerLayout.margin.mobile,
    bottom: isTV ? miniPlayerLayout.margin.tv : miniPlayerLayout.margin.mobile,
    aspectRatio: miniPlayerLayout.aspectRatio,
  },
});
