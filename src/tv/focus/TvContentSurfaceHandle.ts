/**
 * What a tab lets the home screen do with it. Only an exact true counts as done, and only an exact false of
 * `isDataReady` as not ready.
 */
export interface TvContentSurfaceHandle {
  focusPrimaryContent?(): boolean;
  /** Focuses what had focus before another screen took over. */
  restoreReturnTarget?(): boolean;
  isDataReady?(): boolean;
  openCategoryPicker?(): boolean;
  isModalOpen?(): boolean;
  isCategoryDrawerOpen?(): boolean;
  /** Closes a menu, drawer or dialog of the tab. */
  closeTransientUi?(): boolean;
  handleBack?(): boolean;
}
