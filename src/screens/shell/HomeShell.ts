import type { ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import type { HomeTabId } from '../../core/routeParams';
import { getPlayerReturnFocusRestoreDelays } from '../../core/timing/getPlayerReturnFocusRestoreDelays';
import type { LibraryScope } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';
import { createHomeProviderFocusHandover } from './focus/createHomeProviderFocusHandover';
import { createHomeTabFocusScheduler } from './focus/createHomeTabFocusScheduler';
import {
  focusHomeContent,
  type HomeContentFocusTarget,
  isHomeContentBlocked,
} from './focus/focusHomeContent';
import {
  HOME_PLAYER_RETURN_BACK_SUPPRESS_MS,
  resolveHomeBackDecision,
  resolveHomePlayerReturnFocusDecision,
  shouldSuppressHomeBackAfterPlayerReturn,
} from './homeDecisions';
import { getHomeMobileMountKey, type HomeMountKey, rememberHomeMobileMount } from './mobile/homeMobileMounts';

export interface HomeShellState {
  activeTab: HomeTabId;
  isSidebarExpanded: boolean;
  /** While it is set, no entry of the sidebar can take focus: it would snatch it from content that is on its way. */
  suspendSidebarFocus: boolean;
  /** Each new value brings focus to the active tab's entry of the sidebar. */
  sidebarFocusRequestKey: number;
  /** Each new value makes the live tab ignore the key press that led to it. */
  tvSelectSuppressionKey: number;
  /** On phones. */
  mobileMountedTabs: readonly HomeMountKey[];
}

export interface HomeShellServices {
  isTV: boolean;
  /** Nothing covers the home screen. */
  isFocused(): boolean;
  setLibraryScope(scope: LibraryScope): void;
  loadProfile(profile: ProviderProfile): Promise<unknown>;
  /** Without a profile: all providers. */
  isProviderShown(profile?: ProviderProfile): boolean;
  /** What the player has left for the tab that it was opened from. */
  forgetReturn(): void;
}

export type HomeContentRef = { current: TvContentSurfaceHandle | null };

const TAB_FOCUS_DELAY_MS = { tv: 360, mobile: 100 };
/** The tab that the player returns to mounts first. */
const FIRST_RETURN_ATTEMPT_MS = 180;
/** The new load has reached the screen by then. */
const FIRST_CONTENT_CHECK_MS = 250;
/** They show the library and nothing else: while its first load has given nothing, there is nothing to focus. */
const LIBRARY_TABS: readonly HomeTabId[] = ['channels', 'epg', 'movies', 'series'];
/** One press of some remotes arrives twice, with no choice in between. */
const BACK_REPEAT_GUARD_MS = 300;

function createContentRef(onMount: () => void): HomeContentRef {
  let handle: TvContentSurfaceHandle | null = null;
  return {
    get current() {
      return handle;
    },
    set current(mounted) {
      handle = mounted;
      if (mounted) onMount();
    },
  };
}

const createContentRefs = (onMount: () => void): Record<HomeMountKey, HomeContentRef> => ({
  home: createContentRef(onMount),
  channels: createContentRef(onMount),
  movies: createContentRef(onMount),
  series: createContentRef(onMount),
  favorites: createContentRef(onMount),
  recent: createContentRef(onMount),
  search: createContentRef(onMount),
  settings: createContentRef(onMount),
});

/**
 * Which tab the home screen shows, and who may have the focus: the sidebar or the content. Every delayed focus move
 * gives way to what has happened since.
 */
export class HomeShell {
  readonly published = createPublishedValue<HomeShellState>({
    activeTab: 'home',
    isSidebarExpanded: true,
    suspendSidebarFocus: false,
    sidebarFocusRequestKey: 0,
    tvSelectSuppressionKey: 0,
    mobileMountedTabs: ['home'],
  });
  /** Each tab puts its handle here while it is mounted. */
  readonly contentRefs = createContentRefs(() => this.#tabFocus.retryPending());
  /** A provider's first content is on its way. */
  isLoading = false;

  #backSuppressionUntil = 0;
  #lastBackAt = Number.NEGATIVE_INFINITY;
  #sidebarHasFocus = false;
  #awaitsProvider = false;
  /** The home screen has sent the focus to the sidebar, and what is on its way to the content still counts. */
  #isParkingFocus = false;
  readonly #tabFocus = createHomeTabFocusScheduler();
  readonly #providerFocus = createHomeProviderFocusHandover();
  #stopReturnAttempts = () => {};

  constructor(public services: HomeShellServices) {}

  contentRefOf(tab: HomeTabId): HomeContentRef {
    return this.contentRefs[getHomeMobileMountKey(tab)];
  }

  switchTab = (tab: HomeTabId): void => {
    this.#dropFocusMoves();
    const { mobileMountedTabs } = this.published.get();
    this.#change({
      activeTab: tab,
      ...(!this.services.isTV && { mobileMountedTabs: rememberHomeMobileMount(mobileMountedTabs, tab) }),
    });
  };

  pressTab = (tab: HomeTabId): void => {
    const { isTV } = this.services;
    this.services.forgetReturn();
    this.switchTab(tab);
    this.#lastBackAt = Number.NEGATIVE_INFINITY;
    if (isTV && this.isLoading && LIBRARY_TABS.includes(tab)) {
      this.#enterWithLibrary(tab);
      return;
    }
    this.#sidebarHasFocus = false;
    if (isTV) {
      this.#suppressSelect();
      this.#giveFocusToContent();
    }
    const contentRef = this.contentRefOf(tab);
    this.#tabFocus.schedule({
      delayMs: isTV ? TAB_FOCUS_DELAY_MS.tv : TAB_FOCUS_DELAY_MS.mobile,
      canRun: () =>
        this.#isShowing(tab) && !(isTV && this.#sidebarHasFocus) && !isHomeContentBlocked(contentRef.current),
      run: () => {
        const hasTaken = focusHomeContent(contentRef.current, 'primaryContent');
        // Some tabs are fetched first. Only the dashboard says when its first tile is there.
        return !isTV || (tab === 'home' ? hasTaken : contentRef.current !== null);
      },
    });
  };

  /** The sidebar keeps the focus until the tab has something to focus, or people have moved on. */
  #enterWithLibrary(tab: HomeTabId): void {
    this.#sidebarHasFocus = true;
    this.#tabFocus.schedule({
      delayMs: FIRST_CONTENT_CHECK_MS,
      canRun: () => this.#isShowing(tab),
      run: () => void (this.isLoading ? this.#enterWithLibrary(tab) : this.pressTab(tab)),
    });
  }

  homeContentIsReady = (): void => {
    if (this.#activeTab === 'home') this.#tabFocus.retryPending();
  };

  contentGainedFocus = (): void => {
    if (this.#activeTab === 'home') this.#tabFocus.invalidate();
    // By the time that the provider is loaded, people are somewhere else in the tab.
    if (!this.#awaitsProvider) return;
    this.#providerFocus.invalidate();
    this.#releaseSidebar();
  };

  /** Or about to be, as after Back. */
  get isSidebarFocused(): boolean {
    return this.#sidebarHasFocus;
  }

  /** A tab takes the focus by itself. */
  claimContentFocus = (): void => {
    this.#sidebarHasFocus = false;
    if (!this.published.get().suspendSidebarFocus) this.#tabFocus.invalidate();
    this.#giveFocusToContent();
  };

  returnToSidebar = (): void => {
    this.#backSuppressionUntil = 0;
    this.#sidebarHasFocus = true;
    this.#dropFocusMoves();
    this.#showSidebar();
  };

  sidebarGainedFocus = (): void => {
    if (this.published.get().suspendSidebarFocus) return;
    this.#sidebarHasFocus = true;
    if (!this.#isParkingFocus) this.#dropFocusMoves();
    this.#isParkingFocus = false;
    this.#change({ isSidebarExpanded: true });
  };

  sidebarLostFocus = (): void => {
    this.#sidebarHasFocus = false;
  };

  /** False: the press leaves the home screen. */
  handleBack = (): boolean => {
    const now = clock.monotonicNow();
    if (shouldSuppressHomeBackAfterPlayerReturn({ now, suppressUntil: this.#backSuppressionUntil }))
      return true;
    if (now - this.#lastBackAt < BACK_REPEAT_GUARD_MS) return true;
    this.#lastBackAt = now;
    const { isTV } = this.services;
    const { activeTab, isSidebarExpanded } = this.published.get();
    const contentClosedTransientUi = this.contentRefOf(activeTab).current?.closeTransientUi?.() === true;
    const decision = resolveHomeBackDecision({
      isTV,
      // From the dashboard beside the open sidebar, the way out leads through the sidebar too.
      isSidebarExpanded: isSidebarExpanded && this.#sidebarHasFocus,
      activeTab,
      contentClosedTransientUi,
    });
    if (decision === 'goHome') this.switchTab('home');
    if (decision === 'expandSidebar' || (decision === 'goHome' && isTV)) this.returnToSidebar();
    return decision !== 'exit';
  };

  /** Another screen covers home. */
  loseRouteFocus(): void {
    if (this.services.isTV) this.#tabFocus.invalidate();
  }

  /** Without a profile all providers are shown. */
  switchProvider = (profile?: ProviderProfile): void => {
    const { isTV, setLibraryScope, loadProfile } = this.services;
    this.#lastBackAt = Number.NEGATIVE_INFINITY;
    const scope: LibraryScope = profile ? { type: 'profile', profileId: profile.id } : { type: 'all' };
    const load = async () => profile && loadProfile(profile);
    if (!isTV) {
      setLibraryScope(scope);
      void load();
      return;
    }
    const tab = this.#activeTab;
    const contentRef = this.contentRefOf(tab);
    const isShown = this.services.isProviderShown(profile);
    this.#providerFocus.start({
      prepare: () => {
        this.#tabFocus.invalidate();
        this.#sidebarHasFocus = false;
        this.#suppressSelect();
        this.#giveFocusToContent();
        this.#awaitsProvider = true;
        setLibraryScope(scope);
      },
      // The guide of a provider can take minutes.
      load: () => Promise.race([load(), isShown || this.#firstContentIsThere()]),
      isDataReady: () =>
        this.#isShowing(tab) &&
        (isShown || !this.isLoading) &&
        contentRef.current !== null &&
        contentRef.current.isDataReady?.() !== false,
      restore: () => this.#enterContent(contentRef, 'restoreReturnTarget'),
      fallback: () => void this.#enterContent(contentRef, 'primaryContent'),
      release: () => this.#releaseSidebar(),
    });
  };

  /** The tabs are there again. */
  comeBackTo(tab: HomeTabId): void {
    this.switchTab(tab);
    if (this.services.isTV) this.returnToSidebar();
  }

  /** The player has closed and names the tab, and maybe the tile, that it was opened from. */
  returnFromPlayer(returnTab: HomeTabId, returnContentKey?: string): void {
    const { isTV } = this.services;
    const tab = isTV && returnTab === 'epg' ? 'channels' : returnTab;
    this.switchTab(tab);
    const decision = resolveHomePlayerReturnFocusDecision({
      isTV,
      normalizedReturnTab: tab,
      hasContentReturnTarget: Boolean(returnContentKey),
    });
    const contentRef = this.contentRefOf(tab);
    if (decision === 'none' || isHomeContentBlocked(contentRef.current)) return;
    this.#backSuppressionUntil = clock.monotonicNow() + HOME_PLAYER_RETURN_BACK_SUPPRESS_MS;
    this.#giveFocusToContent();
    const attempt = () => {
      if (!this.#isShowing(tab)) return;
      const isOver =
        isHomeContentBlocked(contentRef.current) ||
        focusHomeContent(contentRef.current, 'restoreReturnTarget');
      if (isOver) this.#stopReturnAttempts();
    };
    const timers = getPlayerReturnFocusRestoreDelays(isTV).map((delay) =>
      clock.setTimer(attempt, Math.max(FIRST_RETURN_ATTEMPT_MS, delay)),
    );
    this.#stopReturnAttempts = () => {
      for (const stop of timers) stop();
    };
  }

  dispose(): void {
    // Nobody says any more when it ends, and a chosen provider would be waited for as long as the app runs.
    this.isLoading = false;
    this.#stopReturnAttempts();
    this.#tabFocus.dispose();
    this.#providerFocus.dispose();
  }

  get #activeTab(): HomeTabId {
    return this.published.get().activeTab;
  }

  #isShowing(tab: HomeTabId): boolean {
    return this.services.isFocused() && this.#activeTab === tab;
  }

  #giveFocusToContent(): void {
    this.#change({ suspendSidebarFocus: true, isSidebarExpanded: false });
  }

  #enterContent(contentRef: HomeContentRef, target: HomeContentFocusTarget): boolean {
    this.#sidebarHasFocus = false;
    this.#giveFocusToContent();
    return focusHomeContent(contentRef.current, target);
  }

  async #firstContentIsThere(): Promise<void> {
    const wait = () => new Promise<void>((resolve) => clock.setTimer(resolve, FIRST_CONTENT_CHECK_MS));
    await wait();
    if (this.isLoading && this.#awaitsProvider) this.#parkFocus();
    while (this.isLoading) await wait();
  }

  /** A first load can take minutes, and the remote must not be dead for that long. */
  #parkFocus(): void {
    this.#isParkingFocus = true;
    this.#showSidebar();
  }

  #showSidebar(): void {
    this.#change({
      suspendSidebarFocus: false,
      isSidebarExpanded: true,
      sidebarFocusRequestKey: this.published.get().sidebarFocusRequestKey + 1,
    });
  }

  #releaseSidebar(): void {
    this.#awaitsProvider = false;
    this.#change({ suspendSidebarFocus: false });
  }

  #suppressSelect(): void {
    this.#change({ tvSelectSuppressionKey: this.published.get().tvSelectSuppressionKey + 1 });
  }

  #dropFocusMoves(): void {
    this.#tabFocus.invalidate();
    this.#providerFocus.invalidate();
    this.#awaitsProvider = false;
    this.#isParkingFocus = false;
    this.#stopReturnAttempts();
  }

  #change(part: Partial<HomeShellState>): void {
    const state = this.published.get();
    const isSame = Object.entries(part).every(
      ([name, value]) => state[name as keyof HomeShellState] === value,
    );
    if (!isSame) this.published.set({ ...state, ...part });
  }
}
