/*
 * Holds the sizes of the television screens as tables with one row for each name and one column
 * for each density. `pickDensity` cuts a single column out of a table and gives back a plain
 * object with the same names.
 */
import { focus, radii, spacing, targets } from '../../core/theme/designTokens';

export type TvDensityProfile = 'appleTv' | 'androidTvStandard' | 'androidTvCompact';

/** One value for each density, in this order: appleTv, androidTvStandard, androidTvCompact. */
type Row<T> = readonly [T, T, T];

/**
 * These numbers are the positions in a `Row`; changing the order in one place means changing it in
 * the other and in every table.
 */
const COLUMNS: Record<TvDensityProfile, 0 | 1 | 2> = {
  appleTv: 0,
  androidTvStandard: 1,
  androidTvCompact: 2,
};

/**
 * For "androidTvStandard" the row `[280, 184, 156]` becomes 184. The cast restores the names,
 * which `Object.fromEntries` loses.
 */
export function pickDensity<T extends Record<string, Row<number | boolean>>>(
  table: T,
  profile: TvDensityProfile,
): { [K in keyof T]: T[K][number] } {
  const column = COLUMNS[profile];
  return Object.fromEntries(Object.entries(table).map(([name, row]) => [name, row[column]])) as {
    [K in keyof T]: T[K][number];
  };
}

type Lengths<K extends string> = Record<K, Row<number>>;
/**
 * Returns its argument untouched. It is there for the type check: a row must have exactly three
 * numbers, and the names stay known to the compiler.
 */
const lengths = <K extends string>(table: Lengths<K>): Lengths<K> => table;

/**
 * The columns are no falling scale: the rail is 152 wide on standard but 192 on compact. A compact
 * `previewWidth` of 0 goes with the panel being switched off below.
 */
export const LAYOUT = {
  ...lengths({
    safeAreaPadding: [spacing.xxxl, spacing.lg, spacing.md],
    contentGutter: [spacing.xl, spacing.md, spacing.sm],
    sectionGap: [spacing.xxl, spacing.md, spacing.md],
    railWidth: [292, 152, 192],
    collapsedRailWidth: [86, 64, 72],
    heroHeight: [336, 196, 112],
    compactHeroHeight: [236, 132, 92],
    previewWidth: [376, 232, 0],
    headerHeight: [72, 54, 54],
    panelRadius: [radii.lg, radii.lg, radii.md],
    controlMinHeight: [targets.tv.minHeight, 54, 54],
    controlMinWidth: [targets.tv.minWidth, targets.tv.minWidth, targets.tv.minWidth],
    inputSlotHeight: [targets.tv.minHeight, 54, 54],
  }),
  showPreviewPanel: [true, true, false] as Row<boolean>,
  showCinematicHero: [true, true, false] as Row<boolean>,
};

/**
 * Where a tile has an image height, the rest of its height is left for captions: 316 less 228
 * gives a poster 88 on "appleTv".
 */
export const TILE = lengths({
  channelWidth: [280, 184, 156],
  channelHeight: [158, 82, 72],
  categoryWidth: [340, 168, 192],
  categoryHeight: [86, 58, 54],
  posterWidth: [166, 104, 92],
  posterHeight: [316, 198, 176],
  posterImageHeight: [228, 138, 116],
  squareWidth: [226, 132, 112],
  squareHeight: [226, 136, 116],
  squareImageHeight: [128, 76, 64],
  recentWidth: [210, 124, 104],
  recentHeight: [286, 180, 154],
  recentImageHeight: [178, 104, 88],
  listResultHeight: [92, 82, 60],
  listResultGap: [spacing.md, spacing.sm, spacing.xs],
  gridGap: [spacing.lg, spacing.xs + 2, spacing.xs],
  gridRowGap: [spacing.xl, spacing.sm, spacing.sm],
  radius: [radii.sm, radii.sm, radii.sm],
  focusedScale: [focus.scale, 1.01, 1],
});

export const TYPE_SIZES = lengths({
  display: [48, 29, 24],
  headline: [34, 19, 16],
  title: [42, 24, 18],
  section: [28, 17, 14],
  tileTitle: [22, 15, 12],
  meta: [16, 12, 10],
  caption: [16, 13, 11],
  body: [20, 15, 12],
  bodyLarge: [22, 17, 14],
  description: [21, 16, 13],
  metadata: [18, 14, 11],
  input: [23, 16, 14],
  inputLineHeight: [30, 21, 19],
  actionLabel: [18, 15, 12],
});
