import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { installNativeModules } from '../../../src/native/nativeModules';
import type { FixedListElement } from '../../../src/ui/ui';
import { androidTv } from '../../androidTv';
import { watchFrames } from '../watchFrames';
import { preparePaintWatch } from '../watchPaints';

preparePaintWatch();
installNativeModules({ deviceFacts: androidTv() });
const { Pressable, StyleSheet, Text, View } = await import('../../../src/ui/ui');
const { TvCatalogGrid } = await import('../../../src/tv/lists/TvCatalogGrid');
const { useTvPosterGridFocus } = await import('../../../src/tv/lists/useTvPosterGridFocus');
const { useTvPlatformMetrics } = await import('../../../src/tv/tokens/useTvPlatformMetrics');

const COLUMNS = 8;
const titles = Array.from({ length: 60_000 }, (_, index) => `item ${index}`);

/** A movies screen: poster grid, the way back to a tile, and a preview that follows the focus. */
function Movies() {
  const { tile, layout } = useTvPlatformMetrics();
  const listRef = useRef<FixedListElement>(null);
  const { previewKey, getTileProps } = useTvPosterGridFocus({
    enabled: true,
    itemKeys: titles,
    listRef,
    numColumns: COLUMNS,
    diagnosticSurface: 'movies-grid',
    screenId: 'movies',
    isReady: true,
    hasPreview: true,
  });
  const itemSize = tile.posterHeight + tile.gridRowGap;
  return (
    <View style={styles.screen}>
      <TvCatalogGrid
        categoryKey={null}
        data={titles}
        keyExtractor={(title) => title}
        renderItem={({ item: title }) => (
          <Pressable
            {...getTileProps(title)}
            testID={title}
            style={({ focused }) => [styles.tile, { height: tile.posterHeight }, focused && styles.focused]}
          >
            <View style={[styles.picture, { height: tile.posterImageHeight }]} />
            <Text numberOfLines={2} style={styles.title}>
              {title}
            </Text>
          </Pressable>
        )}
        numColumns={COLUMNS}
        columnGap={tile.gridGap}
        itemSize={itemSize}
        drawDistance={Math.max(2400, 3 * window.innerHeight)}
        estimatedListSize={{ width: window.innerWidth, height: window.innerHeight }}
        contentPadding={layout.contentGutter}
        contentPaddingBottom={layout.sectionGap}
        hasMore={false}
        loadMore={() => {}}
        listRef={listRef}
        isMiniPlayerShown={false}
      />
      <Text style={[styles.title, { width: layout.previewWidth }]}>{previewKey}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row' },
  tile: {
    padding: 6,
    borderRadius: 8,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: '#1c1c26',
  },
  focused: { borderColor: '#e85d1c', backgroundColor: '#3c2219' },
  picture: { borderRadius: 6, backgroundColor: '#22416b' },
  title: { color: '#f5f5f7', fontSize: 15 },
});

flushSync(() => createRoot(document.getElementById('root') as HTMLElement).render(<Movies />));

Object.assign(window, { measurements: { watchFrames } });
