import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { installNativeModules } from '../../../src/native/nativeModules';
import { androidTv } from '../../androidTv';
import { watchFrames } from '../watchFrames';

installNativeModules({ deviceFacts: androidTv() });
const { FixedList, Pressable, pressRemoteKey, StyleSheet, Text, TVFocusGuideView, View } = await import(
  '../../../src/ui/ui'
);

const root = createRoot(document.getElementById('root') as HTMLElement);

const styles = StyleSheet.create({
  tile: {
    flex: 1,
    padding: 6,
    borderRadius: 8,
    borderWidth: 2,
    borderColor: 'transparent',
    backgroundColor: '#13131a',
  },
  focused: { borderColor: '#e85d1c', backgroundColor: '#3c2219' },
  title: { color: '#f5f5f7', fontSize: 13, fontWeight: '700' },
  note: { color: '#a0a0ad', fontSize: 11 },
  screen: { flex: 1 },
  row: { flex: 1, flexDirection: 'row', gap: 4, padding: 2 },
});

const tile = (name: string) => (
  <Pressable key={name} testID={name} style={({ focused }) => [styles.tile, focused && styles.focused]}>
    <Text numberOfLines={1} style={styles.title}>
      {name}
    </Text>
    <Text numberOfLines={1} style={styles.note}>
      What is on now
    </Text>
  </Pressable>
);
const renderTile = ({ index }: { index: number }) => tile(`item ${index}`);

const range = (count: number) => Array.from({ length: count }, (_, index) => index);
const show = (content: React.ReactNode) => flushSync(() => root.render(content));
const focusFirst = () => document.querySelector<HTMLElement>('[data-testid]')?.focus();

/** The page's side of the measurements, called from the bench. */
const measurements = {
  /** Milliseconds for each key on a screen full of tiles, until its layout is done. */
  keysAmong(rows: number, columns: number): number[] {
    show(
      <View style={styles.screen}>
        {range(rows).map((row) => (
          <TVFocusGuideView key={row} autoFocus style={styles.row}>
            {range(columns).map((column) => tile(`${row} ${column}`))}
          </TVFocusGuideView>
        ))}
      </View>,
    );
    focusFirst();
    const turns = ['ArrowRight', 'ArrowDown', 'ArrowRight', 'ArrowUp'];
    return range(400).map((index) => {
      const start = performance.now();
      pressRemoteKey(turns[index % turns.length] as string);
      document.body.getBoundingClientRect();
      return performance.now() - start;
    });
  },

  showList(numColumns: number): void {
    const itemLength = numColumns > 1 ? 220 : 64;
    const list = { itemCount: 60_000, getItem: (index: number) => index, itemLength, numColumns };
    show(<FixedList key={numColumns} {...list} columnGap={8} renderItem={renderTile} />);
    focusFirst();
  },

  watchFrames,
};

Object.assign(window, { measurements });
