/*
 * Draws the list of one scope in its own order and lets people move its rows by remote or touch.
 * The controller owns rows, hold and saving; the screen turns its state into a list, hints and a
 * rail, and sends presses and focus changes back to it. Focus runs both ways: a wish from the
 * controller moves it to a row, and a row that gets it tells the controller where a held row would
 * land. The screen can give way to the browser session, and all of it is taken down when the route
 * loses the focus.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { breakpoints, spacing, targets, typography } from '../../core/theme/designTokens';
import { tvTitledScreen } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import type { LibraryEditorScope } from '../../library/editor/libraryEditorTypes';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { TvScreenShell } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNewest } from '../../tv/useNewest';
import {
  ActivityIndicator,
  announce,
  type FixedListElement,
  StyleSheet,
  Text,
  TVFocusGuideView,
  useIsFocused,
  useRoute,
  useWindowFacts,
  View,
} from '../../ui/ui';
import { LibraryEditorSessionTV } from '../lan/LibraryEditorSessionTV';
import type { LibrarySortState } from './LibrarySortController';
import { SortList } from './SortList';
import { SortRail } from './SortRail';
import { useLibrarySortController } from './useLibrarySortController';
import { useSortFocus } from './useSortFocus';
import { useWaysOut } from './useWaysOut';

/**
 * The scope has to be given, as the screen reads it without a fallback; a missing first row
 * becomes null, and the list then starts at its top.
 */
export interface LibrarySortRouteParams {
  scope: LibraryEditorScope;
  /** The row that takes the first focus. */
  initialKey?: string;
}

/**
 * Both tables have the same two keys, so the hint can be chosen by state without asking for the
 * device again.
 */
const REMOTE_HINTS = { idle: 'librarySort.tvHint', moving: 'librarySort.tvMoving' } as const;
const TOUCH_HINTS = { idle: 'librarySort.touchHint', moving: 'librarySort.touchMoving' } as const;

/** Where people put the rows of a list into their own order. It starts afresh whenever it comes to the top. */
export function LibrarySortScreen() {
  const { scope, initialKey = null } = useRoute().params as unknown as LibrarySortRouteParams;
  const isFocused = useIsFocused();
  // Without the focus nothing is rendered, so the sorting state is dropped and built anew on
  // return. The key compares the scope by its content: an equal scope in a new object keeps the
  // state, a different one starts over.
  return isFocused && <SortOrBrowser key={JSON.stringify(scope)} initialKey={initialKey} scope={scope} />;
}

interface SortProps {
  scope: LibraryEditorScope;
  initialKey: string | null;
}

/** Whoever comes back from the browser finds the list as it is by then, at the row that they left. */
function SortOrBrowser({ scope, initialKey }: SortProps) {
  // Starts as the row from the route and is replaced by the row that was current when the browser
  // was opened.
  const [firstKey, setFirstKey] = useState(initialKey);
  const [isInBrowser, setInBrowser] = useState(false);
  const openBrowser = (key: string | null) => {
    setFirstKey(key);
    setInBrowser(true);
  };
  // Only one of the two is mounted. Opening the browser therefore takes the sort screen down with
  // its controller, and closing it mounts a new one that begins at the remembered key.
  return isInBrowser ? (
    <LibraryEditorSessionTV onClose={() => setInBrowser(false)} />
  ) : (
    <SortScreen initialKey={firstKey} onBrowser={openBrowser} scope={scope} />
  );
}

/**
 * Everything here belongs to one visit; a hold does not outlive it.
 */
function SortScreen({ scope, initialKey, onBrowser }: SortProps & { onBrowser(key: string | null): void }) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { layout, typography: sizes } = useTvPlatformMetrics();
  const { width } = useWindowFacts();
  const { controller, state } = useLibrarySortController(scope, initialKey);
  const { rows, heldKey, focusWish, loading, saving, jumping, error } = state;
  const listRef = useRef<FixedListElement>(null);
  const fieldRef = useRef<ThemedTextInputElement>(null);
  // The way back needs to know whether a row is held, because handleBack then puts that row back
  // and the screen stays open.
  const { goBack, openActions } = useWaysOut(scope, heldKey !== null, controller.handleBack);
  useAnnouncements(state);

  /** The row that was picked or focused last. */
  const [actionKey, setActionKey] = useState(initialKey);
  // A key that is null or not read has index -1, which yields no row, so the first row steps in.
  // In an empty list there is none either, and the rail gets no title.
  const actionRow = rows.at(rows.indexOf(actionKey)) ?? rows.at(0);
  // The row handlers below are created once and would otherwise keep the values of the first
  // render.
  const newest = useNewest({ isHolding: heldKey !== null, openActions });
  const getRowRef = useSortFocus({
    focusWish,
    rows,
    listRef,
    fieldRef,
    onRowFocus(key) {
      setActionKey(key);
      // Without a held row, or while one is being saved, the controller ignores this, so each
      // focus change can be passed on.
      controller.previewAt(key);
    },
  });
  // The same functions serve every render; whatever changes is read through the ref at the moment
  // of the press.
  const [rowHandlers] = useState(() => ({
    onPress(key: string) {
      // One press does both jobs: it drops when a row is held and picks up when none is. The row
      // pressed for a drop does not matter, since the place was set by the focus.
      if (newest.current.isHolding) return void controller.drop();
      setActionKey(key);
      void controller.pick(key);
    },
    onLongPress: (key: string) => newest.current.openActions(key),
  }));

  // The list is drawn with the row that is to have the first focus, or another one would catch it.
  const isOpening = focusWish === null && (loading || rows.length > 0);
  const isNarrow = width < breakpoints.tablet;
  // Undefined when nothing is held, as a null key has index -1.
  const heldRow = rows.at(rows.indexOf(heldKey));
  const hints = isTV ? REMOTE_HINTS : TOUCH_HINTS;
  // The spinner stays while the first page loads and also for the moment when rows are there but
  // no wish for the focus has come. A list that turns out empty never gets a wish; there the
  // spinner ends with the loading, and the list is drawn without rows.
  return (
    <TvScreenShell contentStyle={isTV ? tvTitledScreen : styles.phone} title={t('librarySort.title')}>
      <View style={styles.hints}>
        <Text numberOfLines={2} style={[styles.hint, isTV ? textSize(sizes.body) : styles.twoLines]}>
          {t(saving ? 'librarySort.saving' : heldKey === null ? hints.idle : hints.moving)}
        </Text>
        {isTV && heldRow && (
          // The row itself is soon out of sight.
          <Text numberOfLines={1} style={[styles.held, textSize(sizes.body), { color: accent }]}>
            {heldRow.title}
          </Text>
        )}
      </View>
      <View style={[styles.columns, isNarrow && styles.stacked]}>
        <TVFocusGuideView autoFocus style={styles.list}>
          {error && (
            <Text accessibilityRole="alert" style={[styles.error, isTV && textSize(sizes.body)]}>
              {t('librarySort.failed')}
            </Text>
          )}
          {isOpening ? (
            <ActivityIndicator color={colors.textDim} style={styles.spinner} />
          ) : (
            <SortList
              ref={listRef}
              getRowRef={getRowRef}
              onEndReached={controller.loadMore}
              state={state}
              {...rowHandlers}
            />
          )}
        </TVFocusGuideView>
        <SortRail
          actionTitle={actionRow?.title}
          fieldRef={fieldRef}
          hasFailed={error !== null}
          isBelow={isNarrow}
          isHolding={heldKey !== null}
          isJumping={jumping}
          isOpening={isOpening}
          isSaving={saving}
          onActions={() => actionRow && openActions(actionRow.key)}
          onBack={goBack}
          onBrowser={() => onBrowser(actionRow?.key ?? null)}
          onJump={controller.jump}
          onRetry={controller.retry}
          style={!isNarrow && { width: Math.max(layout.railWidth, 2 * targets.tv.minWidth) }}
          total={rows.total}
        />
      </View>
    </TvScreenShell>
  );
}

/** For those who cannot see the list. */
function useAnnouncements({ error, lastMove }: Pick<LibrarySortState, 'error' | 'lastMove'>): void {
  const { t } = useTranslation();
  // As an effect event it uses the current translation without making the effect depend on it, so
  // a change of language repeats nothing.
  const tell = useEffectEvent(() => {
    if (error) announce(t('librarySort.failed'));
    // Each saved move publishes a new object, so a second move to the same position is announced
    // too.
    if (lastMove) announce(t('librarySort.position', lastMove));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has changed is told, whatever language it was in
  useEffect(() => tell(), [error, lastMove]);
}

/**
 * The columns fill the height that the hints leave. In a window narrower than the tablet
 * breakpoint they are stacked, and the rail loses its fixed width.
 */
const styles = StyleSheet.create({
  phone: { paddingLeft: spacing.lg, paddingRight: spacing.lg, paddingBottom: spacing.lg },
  hints: { flexDirection: 'row', gap: spacing.xl, paddingVertical: spacing.sm },
  hint: { ...typography.body, flex: 1, color: colors.textDim },
  // Otherwise the list would move under the finger.
  twoLines: { minHeight: 2 * typography.body.lineHeight },
  held: { flexShrink: 1, fontWeight: '700' },
  columns: { flex: 1, flexDirection: 'row', gap: spacing.xl },
  stacked: { flexDirection: 'column', gap: spacing.md },
  list: { flex: 1, minWidth: 0, minHeight: 0 },
  spinner: { padding: spacing.xl },
  error: { ...typography.body, paddingBottom: spacing.sm, color: colors.danger },
});
