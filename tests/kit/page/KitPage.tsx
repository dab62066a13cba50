import { useEffect, useState } from 'react';
import { isTV } from '../../../src/core/device/runtimePlatform';
import { ThemeProvider } from '../../../src/core/theme/ThemeProvider';
import { MediaCategoryList, MediaCategoryRow, MediaScreenShell } from '../../../src/tv/kit';
import { ScrollView, StyleSheet, TVFocusGuideView, useWindowFacts } from '../../../src/ui/ui';
import { stages } from './stages';

const names = Object.keys(stages);
const nameInAddress = () => decodeURIComponent(location.hash.slice(1));

/** The parts by subject; the one in the address is shown, so a reload stays where it was. */
export function KitPage() {
  const [name, setName] = useState(() => (stages[nameInAddress()] ? nameInAddress() : (names[0] as string)));
  const { width } = useWindowFacts();
  useEffect(() => {
    history.replaceState(null, '', `#${encodeURIComponent(name)}`);
  }, [name]);
  const Stage = stages[name] ?? (() => null);
  const isWide = width >= 600;
  const row = (title: string) => (
    <MediaCategoryRow
      key={title}
      title={title}
      hasTVPreferredFocus={title === names[0] ? isTV : undefined}
      isSelected={title === name}
      onPress={() => setName(title)}
    />
  );
  return (
    <ThemeProvider>
      <MediaScreenShell direction={isWide ? 'row' : 'column'}>
        {isWide ? (
          <TVFocusGuideView autoFocus style={styles.menu}>
            <MediaCategoryList
              compact
              title="Kit"
              data={names}
              extraData={name}
              keyExtractor={(title) => title}
              renderItem={({ item }) => row(item)}
            />
          </TVFocusGuideView>
        ) : (
          <ScrollView horizontal contentContainerStyle={styles.tabs} style={styles.tabBar}>
            {names.map(row)}
          </ScrollView>
        )}
        <TVFocusGuideView key={name} autoFocus style={styles.stage}>
          <Stage />
        </TVFocusGuideView>
      </MediaScreenShell>
    </ThemeProvider>
  );
}

const styles = StyleSheet.create({
  menu: { width: 200 },
  tabBar: { flexGrow: 0, flexShrink: 0 },
  tabs: { paddingVertical: 8 },
  stage: { flex: 1, minWidth: 0, minHeight: 0 },
});
