import { type ComponentType, memo, type ReactNode, useEffect, useRef, useState } from 'react';
import { channelLogo, characterLogo, icon, playerPlaceholder } from '../../../src/core/brand/pictures';
import { colors } from '../../../src/core/theme/colors';
import type { TvEmptySceneHandle } from '../../../src/tv/frames/TvEmptyScene';
import {
  BrandMark,
  FocusableButton,
  FocusableCard,
  MediaCategoryList,
  MediaCategoryRow,
  MediaContentSection,
  MediaEmptyState,
  MediaLoadingState,
  SettingsTextInput,
  ThemedTextInput,
  TVCategoryDrawer,
  TvChannelCard,
  TvChannelRail,
  TvCinematicHero,
  TvEmptyScene,
  TvFocusableSurface,
  TvHeroPanel,
  TvLoadingSkeletonScene,
  TvMetroRow,
  TvMetroTile,
  TvPosterRail,
  TvPreviewPanel,
  TvScreenShell,
  TvSectionHeader,
  TvSectionRail,
} from '../../../src/tv/kit';
import { TVCategoryRail } from '../../../src/tv/lists/TVCategoryRail';
import { AppImage } from '../../../src/tv/tiles/AppImage';
import { useTvPlatformMetrics } from '../../../src/tv/tokens/useTvPlatformMetrics';
import { PlayIcon, Trash2Icon } from '../../../src/ui/icons/outlineIcons';
import { MaterialIcon, ScrollView, StyleSheet, Text, useWindowFacts, View } from '../../../src/ui/ui';
import { type Channel, categories, channels, type Film, films, PLOT } from './samples';

const keyOf = ({ id }: { id: string }) => id;
const film = films[2] as Film;

const Scroll = ({ children }: { children: ReactNode }) => (
  <ScrollView contentContainerStyle={styles.scroll} style={styles.scroller}>
    {children}
  </ScrollView>
);

interface PosterTileProps {
  film: Film;
  onFocus?(film: Film): void;
}

const PosterTile = memo(function PosterTile({ film, onFocus }: PosterTileProps) {
  const { name, meta, cover } = film;
  const { tile, typography } = useTvPlatformMetrics();
  return (
    <TvFocusableSurface
      accessibilityLabel={name}
      lowCost
      onFocus={() => onFocus?.(film)}
      style={{ width: tile.posterWidth, height: tile.posterHeight }}
      variant="poster"
    >
      <AppImage
        fallbackSource={characterLogo}
        style={[
          styles.cover,
          { height: tile.posterImageHeight, borderTopLeftRadius: 6, borderTopRightRadius: 6 },
        ]}
        uri={cover}
      />
      <View style={styles.caption}>
        <Text numberOfLines={1} style={[styles.name, { fontSize: typography.tileTitle }]}>
          {name}
        </Text>
        <Text numberOfLines={1} style={[styles.note, { fontSize: typography.meta }]}>
          {meta}
        </Text>
      </View>
    </TvFocusableSurface>
  );
});

const channelCard = ({ item, index }: { item: Channel; index: number }) => (
  <TvChannelCard
    catchup={index % 3 === 0}
    currentProgram={item.now}
    favorite={index % 4 === 2}
    live={index % 2 === 0}
    logoUri={item.logo}
    progress={item.progress}
    style={styles.fill}
    title={item.name}
  />
);

function Home() {
  return (
    <Scroll>
      <TvCinematicHero
        actions={
          <>
            <FocusableButton label="Play" leading={<PlayIcon color="#fff" size={16} />} />
            <FocusableButton label="Details" variant="ghost" />
          </>
        }
        description={PLOT}
        eyebrow="Pick of the day"
        meta={film.meta}
        posterUri={film.cover}
        title={film.name}
      />
      <TvChannelRail
        action={<FocusableButton label="See all" variant="ghost" />}
        data={channels}
        keyExtractor={keyOf}
        renderItem={channelCard}
        subtitle="What is on now"
        title="Favourite channels"
      />
      <TvPosterRail
        data={films}
        keyExtractor={keyOf}
        renderItem={({ item }) => <PosterTile film={item} />}
        title="Films"
      />
      <TvPosterRail
        data={films}
        initialScrollIndex={9}
        keyExtractor={keyOf}
        renderItem={({ item }) => <PosterTile film={item} />}
        title="Opened at the tenth"
      />
    </Scroll>
  );
}

function Tiles() {
  return (
    <Scroll>
      <TvSectionHeader meta="12 of 48" title="Section header" />
      <TvMetroRow
        data={films}
        keyExtractor={keyOf}
        renderItem={({ item, index }) => (
          <TvMetroTile disabled={index === 2} selected={index === 1} subtitle={item.meta} title={item.name} />
        )}
      />
      <TvSectionRail
        empty={<MediaEmptyState message="Nothing here yet" title="Empty section" />}
        title="Without children"
      />
      <TvHeroPanel meta="New" subtitle={PLOT} style={styles.panel} title="Hero panel" />
      <View style={styles.wrap}>
        {(['tile', 'poster', 'row', 'button', 'overlayAction'] as const).map((variant) => (
          <View key={variant} style={styles.column}>
            {[{}, { selected: true }, { disabled: true }].map((state) => (
              <TvFocusableSurface
                key={Object.keys(state)[0] ?? 'rest'}
                {...state}
                style={styles.sample}
                variant={variant}
              >
                <Text numberOfLines={1} style={styles.name}>
                  {variant}
                </Text>
                <Text style={styles.note}>{Object.keys(state)[0] ?? 'rest'}</Text>
              </TvFocusableSurface>
            ))}
          </View>
        ))}
      </View>
    </Scroll>
  );
}

function Preview() {
  const [shown, setShown] = useState(film);
  const { layout, tile } = useTvPlatformMetrics();
  const { width } = useWindowFacts();
  return (
    <TvScreenShell subtitle="48 titles" title="Films">
      <View style={styles.row}>
        <Scroll>
          <View style={[styles.grid, { gap: tile.gridGap }]}>
            {films.map((each) => (
              <PosterTile key={each.id} film={each} onFocus={setShown} />
            ))}
          </View>
        </Scroll>
        {layout.showPreviewPanel && width > 900 && (
          <TvPreviewPanel
            description={PLOT}
            eyebrow="Drama"
            footer="Hold OK for more"
            imageResizeMode="contain"
            imageUri={shown.cover}
            meta={shown.meta}
            progress={37.5}
            providerName="Stand-in provider"
            title={shown.name}
          />
        )}
      </View>
    </TvScreenShell>
  );
}

function Controls() {
  const [presses, setPresses] = useState(0);
  const press = () => setPresses(presses + 1);
  return (
    <Scroll>
      <View style={styles.wrap}>
        <FocusableButton label={`Primary ${presses}`} onPress={press} />
        <FocusableButton label="Ghost" onPress={press} variant="ghost" />
        <FocusableButton
          label="Delete"
          leading={<Trash2Icon color="#000" size={18} />}
          onPress={press}
          variant="destructive"
        />
        <FocusableButton disabled label="Disabled" onPress={press} />
        <FocusableButton
          label="Far too long for its place on the screen"
          style={{ width: 170 }}
          trailing={<MaterialIcon name="chevron-right" color="#000" size={18} />}
        />
      </View>
      <View style={styles.wrap}>
        {[false, true].map((noRing) => (
          <FocusableCard
            key={`${noRing}`}
            focusedStyle={noRing && { backgroundColor: colors.accentSoft }}
            noRing={noRing}
            onPress={press}
            style={styles.card}
          >
            <Text style={styles.name}>{noRing ? 'Card with a look of its own' : 'Card'}</Text>
            <Text style={styles.note}>A larger block that can be pressed</Text>
          </FocusableCard>
        ))}
      </View>
      <View style={styles.wrap}>
        <BrandMark size="mobile-header" />
        <BrandMark size="tv-header" />
        <BrandMark size={52} />
        <BrandMark size="settings" />
        <BrandMark size={88} variant="character" />
        <BrandMark size="hero" />
      </View>
      <View style={styles.wrap}>
        {[icon, characterLogo, channelLogo, playerPlaceholder].map((picture) => (
          <AppImage key={picture} contentFit="contain" source={picture} style={styles.picture} />
        ))}
      </View>
    </Scroll>
  );
}

const fieldColors = {
  backgroundColor: colors.elevated,
  borderColor: colors.border,
  focusedBorderColor: colors.accent,
  textColor: colors.text,
  placeholderTextColor: colors.textMuted,
};

function Fields() {
  const [text, setText] = useState('http://provider.example:8080');
  return (
    <Scroll>
      <View style={styles.form}>
        <SettingsTextInput {...fieldColors} onChangeText={setText} placeholder="Server" value={text} />
        <SettingsTextInput
          {...fieldColors}
          placeholder="User name"
          style={{ textAlign: 'left', paddingHorizontal: 16 }}
        />
        <SettingsTextInput {...fieldColors} defaultValue="secret" placeholder="Password" secureTextEntry />
        <ThemedTextInput {...fieldColors} keyboardType="number-pad" maxLength={4} placeholder="PIN" />
        <FocusableButton fullWidth label="Save" />
      </View>
    </Scroll>
  );
}

function Categories() {
  const [isOpen, setOpen] = useState(false);
  const [selected, setSelected] = useState('Sport');
  const opener = useRef<{ focus?(): void }>(null);
  const { layout } = useTvPlatformMetrics();
  const choose = ({ title }: { title: string }) => {
    setSelected(title);
    setOpen(false);
  };
  const row = ({ item }: { item: (typeof categories)[number] }) => (
    <MediaCategoryRow {...item} isSelected={item.title === selected} onPress={() => choose(item)} />
  );
  const list = { data: categories, extraData: selected, keyExtractor: keyOfCategory, renderItem: row };
  return (
    <View style={styles.row}>
      <MediaCategoryList {...list} title="Categories" width={Math.min(260, layout.railWidth * 1.4)} />
      <MediaContentSection style={styles.form} title={selected}>
        <FocusableButton
          ref={opener}
          label="Open the drawer"
          onPress={() => setOpen(true)}
          style={styles.opener}
        />
      </MediaContentSection>
      <TVCategoryDrawer
        onClose={() => setOpen(false)}
        onClosedFocusReturn={() => opener.current?.focus?.()}
        title="Categories"
        visible={isOpen}
        width={300}
      >
        <TVCategoryRail
          compact
          initialFocusKey={selected}
          items={categories}
          navigationActive={isOpen}
          onPressItem={choose}
          selectedKey={selected}
          showHeader={false}
          title="Categories"
        />
      </TVCategoryDrawer>
    </View>
  );
}
const keyOfCategory = ({ title }: (typeof categories)[number]) => title;

function Empty() {
  const scene = useRef<TvEmptySceneHandle>(null);
  useEffect(() => scene.current?.focusAction(), []);
  return (
    <TvEmptyScene
      ref={scene}
      actionLabel="Browse films"
      icon="favorite-border"
      message="Hold OK on a film, a series or a channel, and it will wait for you here."
      onAction={() => {}}
      title="No favourites yet"
    />
  );
}

function States() {
  return (
    <View style={styles.row}>
      <TvLoadingSkeletonScene rows={6} />
      <View style={styles.fill}>
        <MediaLoadingState title="Loading the guide" />
        <MediaEmptyState message="Try another category" title="No channels" />
      </View>
    </View>
  );
}

export const stages: Record<string, ComponentType> = {
  Home,
  Tiles,
  Preview,
  Controls,
  Fields,
  Categories,
  Empty,
  States,
};

const styles = StyleSheet.create({
  fill: { flex: 1 },
  scroller: { flex: 1, scrollPadding: 24 },
  scroll: { paddingBottom: 32 },
  row: { flex: 1, flexDirection: 'row' },
  grid: { flexDirection: 'row', flexWrap: 'wrap', padding: 8 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 16, padding: 20 },
  column: { gap: 10 },
  sample: { width: 150, padding: 12 },
  panel: { margin: 20 },
  card: { width: 260, padding: 16, backgroundColor: colors.surface },
  picture: { width: 180, height: 110 },
  form: { width: '100%', maxWidth: 560, padding: 20 },
  opener: { margin: 20, alignSelf: 'flex-start' },
  cover: { width: '100%' },
  caption: { padding: 8 },
  name: { color: colors.text, fontWeight: '800' },
  note: { marginTop: 2, color: colors.textMuted },
});
