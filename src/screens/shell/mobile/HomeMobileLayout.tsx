import { type ReactNode, useSyncExternalStore } from 'react';
import { platformOS } from '../../../core/device/runtimePlatform';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { keyboard, onScreenSizeChange, StyleSheet, screenSize, useWindowFacts, View } from '../../../ui/ui';
import { MobileTopTabBar, type MobileTopTabBarProps } from './MobileTopTabBar';

export interface HomeMobileLayoutProps extends MobileTopTabBarProps {
  /** Over the content. */
  refreshBanner: ReactNode;
  children: ReactNode;
}

const isWideScreen = () => {
  const size = screenSize();
  return size !== null && size.width > size.height;
};
const followNothing = () => () => {};
const isAndroid = platformOS === 'android';

/** The home screen on a phone: the top bar, and the active tab below. */
export function HomeMobileLayout({ refreshBanner, children, ...bar }: HomeMobileLayoutProps) {
  const { insets } = useWindowFacts();
  const isTyping = useSyncExternalStore(isAndroid ? keyboard.subscribe : followNothing, keyboard.isVisible);
  const isWide = useSyncExternalStore(isAndroid ? onScreenSizeChange : followNothing, isWideScreen);
  // Keyboard and top bar would leave no room for the results.
  const isBarHidden = isAndroid && bar.activeTab === 'search' && isTyping && isWide;
  return (
    <View style={styles.screen}>
      <View style={[styles.top, { paddingTop: insets.top }, isBarHidden && styles.hidden]}>
        <MobileTopTabBar {...bar} />
      </View>
      <View style={styles.content}>
        {children}
        {refreshBanner}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: settingsPalette.background },
  // Over the content: the list of providers hangs out of it.
  top: { zIndex: 10, backgroundColor: settingsPalette.surface },
  hidden: { display: 'none' },
  content: { flex: 1, minHeight: 0 },
});
