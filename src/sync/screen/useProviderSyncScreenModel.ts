/*
 * Joins the stored sync state with the state of the screen's controller into one model for
 * rendering. Both are first adjusted so that the screen does not show a step that is already over;
 * facts, focus flags and texts are then worked out from the adjusted values. The controller lives
 * as long as the screen, started and ended by an effect.
 */
import { useEffect, useState } from 'react';
import { usePublished } from '../../core/usePublished';
import { useIPTVProfiles } from '../../state';
import type { ProviderSyncState } from '../../state/providerSync/ProviderSyncState';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { initialAppleProviderSyncState } from '../status/providerSyncStatus';
import { buildProviderSyncFacts } from './buildProviderSyncFacts';
import type { ProviderSyncFocusFlags } from './focus/buildProviderSyncFocusOrder';
import { ProviderSyncScreenController, type ProviderSyncScreenState } from './ProviderSyncScreenController';
import { PAIRING_CODE_LENGTH } from './pairingCode';
import type { ProviderSyncTranslator } from './texts/createProviderSyncTranslator';
import { providerSyncIssueText } from './texts/providerSyncIssueText';
import { providerSyncResultMessage } from './texts/providerSyncResultMessage';
import { useProviderSyncTranslator } from './texts/useProviderSyncTranslator';

export type ProviderSyncScreenModel = ReturnType<typeof useProviderSyncScreenModel>;

/** All that the sync screen shows and does, for as long as it is open. */
export function useProviderSyncScreenModel(runtime: ProviderSyncRuntime) {
  const sync = useIPTVProfiles();
  const translate = useProviderSyncTranslator(runtime.displayName);
  // Created once, with the runtime and the sync object of the first render.
  const [controller] = useState(() => new ProviderSyncScreenController(runtime, sync));
  // The controller never changes, so this starts it on mounting and ends it on leaving.
  useEffect(() => {
    controller.start();
    return () => controller.end();
  }, [controller]);
  const published = usePublished(controller.published);

  const latest = sync.providerSyncState ?? initialAppleProviderSyncState();
  // Must come before stateToShow, which reads the isActing that withoutCode sets.
  const screen =
    latest.lastAction?.result.status === 'pairingSuccessful' ? withoutCode(published) : published;
  const state = stateToShow(latest, screen);
  // Built from the adjusted state, so that offers and busy agree about what is running.
  const { offers, ...facts } = buildProviderSyncFacts(state, runtime);
  // Waiting for the person's consent does not count as busy, though authorizing otherwise does.
  const shown: ProviderSyncFocusFlags = {
    ...offers,
    busy:
      sync.isProviderSyncing ||
      (screen.isAuthorizing && !screen.awaitsConsent) ||
      state.operationInProgress !== null,
    pairingSessionActive: screen.pairingSession !== null,
    pairingInputVisible: screen.showPairingInput,
    pairingInputComplete: screen.pairingInput.length === PAIRING_CODE_LENGTH,
    advancedOpen: screen.advancedOpen,
  };
  // A result of the pairing on this screen goes before that of the last stored action.
  const result = screen.pairingResult ?? state.lastAction?.result;
  // A refusal because of a conflict is told with the text of the status, which can name the
  // providers concerned.
  const isAsked = result?.status === 'blocked' && result.reason === 'conflict';
  const hasJustActed = screen.isActing && state.lastAction !== null;
  // The order of the spreads counts: a field of the screen replaces a fact of the same name, and
  // the fields below replace both.
  return {
    ...facts,
    ...screen,
    /** What keeps sync from going on; not told beside the result of what may have ended it. */
    issue: hasJustActed ? null : providerSyncIssueText(translate, state.status),
    controller,
    translate,
    /** A pairing replaces the providers of this device. */
    hasProviders: sync.profiles.length > 0,
    message:
      noticeOf(translate, screen) ??
      (isAsked ? providerSyncIssueText(translate, state.status) : null) ??
      (result ? providerSyncResultMessage(translate, result) : null),
    shown,
  };
}

/** The code has done its work; only the look at the cloud that follows is under way. */
function withoutCode(screen: ProviderSyncScreenState): ProviderSyncScreenState {
  // With a session still open, isActing turns on and the last action counts as running, so the
  // screen stays busy without the code. Clearing pairingResult lets the stored success be told.
  // Without a session nothing changes.
  return screen.pairingSession
    ? { ...screen, isActing: true, pairingSession: null, pairingResult: null }
    : screen;
}

function stateToShow(
  state: ProviderSyncState,
  { isActing, isOpening }: ProviderSyncScreenState,
): ProviderSyncState {
  // While acting, the running operation is kept, or else the last action stands in for it: nothing
  // running after a check still shows as check.
  const { lastAction, operationInProgress, status } = state;
  // The status is still the one from before the action.
  if (isActing) return { ...state, operationInProgress: operationInProgress ?? lastAction?.kind ?? null };
  // The check made on opening is hidden once a status is known, so it does not by itself make the
  // screen busy. While the status is loading it stays visible.
  const isFirstLook = isOpening && operationInProgress === 'check' && status.kind !== 'loading';
  return isFirstLook ? { ...state, operationInProgress: null } : state;
}

function noticeOf(translate: ProviderSyncTranslator, screen: ProviderSyncScreenState): string | null {
  const { authorizationNotice, isPairingCancelled } = screen;
  // A notice about authorization goes before the word that pairing was cancelled.
  if (authorizationNotice) return translate(`providerSync.authorization.${authorizationNotice}`);
  return isPairingCancelled ? translate('providerSync.pairing.cancelled') : null;
}
