/*
 * Describes the buttons of the sync screen as data, in three groups: backup, decisions and
 * advanced. Each entry ties a focus key and a label to an operation of the controller, and asks
 * the screen model whether it is shown. Visibility is worked out afresh from the model, so the
 * tables hold no state.
 */
import type { TranslationKey } from '../../core/i18n/resources';
import type { MaterialIconName } from '../../ui/ui';
import type { ProviderSyncQuestion } from './confirmProviderSync';
import type { ProviderSyncFocusKey } from './focus/buildProviderSyncFocusOrder';
import type { PlainOperation } from './ProviderSyncScreenController';
import type { ProviderSyncScreenModel } from './useProviderSyncScreenModel';

/** A button that asks for an operation. */
export interface SyncAction {
  /**
   * Not unique within a list: automatic-sync and resume each have two entries. Their isShown
   * conditions exclude each other, so one control at most has the key at a time.
   */
  id: ProviderSyncFocusKey;
  label: TranslationKey;
  icon?: MaterialIconName;
  variant?: 'primary' | 'destructive';
  /**
   * Tells whether the button is there, not whether it can be pressed. The latter follows from the
   * focus order.
   */
  isShown(model: ProviderSyncScreenModel): boolean;
  /** To be answered first. */
  question?: ProviderSyncQuestion;
  /**
   * Two buttons may share an operation and differ in label or question, as restore and use-remote
   * do.
   */
  operation: PlainOperation;
  /** Gets the focus afterwards. */
  next?: ProviderSyncFocusKey;
}

/**
 * The kind is checked first because pending is read only for a pendingCommit status.
 */
const continuesReset = ({ status }: ProviderSyncScreenModel) =>
  status.kind === 'pendingCommit' && status.pending.operation === 'reset';

export const BACKUP_ACTIONS: readonly SyncAction[] = [
  {
    id: 'sync',
    label: 'providerSync.action.syncNow',
    icon: 'refresh',
    variant: 'primary',
    // Being busy is not asked about here, so the button stays in place during work while its key
    // leaves the focus order.
    isShown: ({ shown }) => shown.syncVisible,
    operation: 'syncProviderClouds',
  },
  {
    id: 'check',
    label: 'providerSync.action.checkBackup',
    icon: 'shield',
    isShown: ({ shown }) => shown.checkVisible,
    operation: 'checkProviderSyncCloud',
  },
  {
    id: 'create',
    label: 'providerSync.action.createNewBackup',
    variant: 'primary',
    isShown: ({ shown }) => shown.createBackupVisible,
    question: 'create',
    operation: 'createNewProviderSyncBackup',
    next: 'check',
  },
  {
    id: 'restore',
    label: 'providerSync.action.restoreBackup',
    isShown: ({ shown }) => shown.restoreVisible,
    question: 'restore',
    operation: 'useProviderSyncCloud',
    next: 'check',
  },
  {
    id: 'migrate',
    label: 'providerSync.action.migrate',
    variant: 'primary',
    // Unlike the other buttons, this one goes away while something runs.
    isShown: ({ shown }) => shown.migrationAvailable && !shown.busy,
    operation: 'migrateProviderSyncBackup',
  },
];

/** Who decides what is kept: the devices by themselves, or the person. */
export const DECISIONS: readonly SyncAction[] = [
  {
    id: 'automatic-sync',
    label: 'providerSync.action.turnOffAutomatic',
    // This entry and the next are the two faces of one switch. They share a key, so the focus
    // stays on it when the setting changes.
    isShown: ({ shown, automaticSyncEnabled }) => shown.automaticSyncVisible && automaticSyncEnabled,
    operation: 'disableProviderSync',
  },
  {
    id: 'automatic-sync',
    label: 'providerSync.action.turnOnAutomatic',
    isShown: ({ shown, automaticSyncEnabled }) => shown.automaticSyncVisible && !automaticSyncEnabled,
    operation: 'enableProviderSync',
  },
  {
    id: 'use-remote',
    label: 'providerSync.action.useCloudVersion',
    // Shown together with replace-remote: the two are opposite answers to one conflict, and each
    // has its own question.
    isShown: ({ shown }) => shown.conflictVisible,
    question: 'useCloud',
    operation: 'useProviderSyncCloud',
    next: 'check',
  },
  {
    id: 'replace-remote',
    label: 'providerSync.action.useThisDeviceData',
    isShown: ({ shown }) => shown.conflictVisible,
    question: 'useThisDevice',
    operation: 'replaceProviderSyncCloud',
    next: 'check',
  },
];

/** Rarely needed, or not to be taken back. */
export const ADVANCED_ACTIONS: readonly SyncAction[] = [
  {
    id: 'rotate',
    label: 'providerSync.action.rotateKey',
    // Whether the advanced section is open is not checked here; the focus order does that for its
    // keys.
    isShown: ({ shown }) => shown.rotateVisible,
    operation: 'rotateProviderSyncKey',
  },
  {
    id: 'reset',
    label: 'providerSync.reset.action',
    variant: 'destructive',
    isShown: ({ shown }) => shown.resetEligible,
    question: 'reset',
    operation: 'resetAndRecreateProviderSync',
    next: 'check',
  },
  {
    id: 'resume',
    label: 'providerSync.reset.resume',
    variant: 'primary',
    // Same operation as the entry below, but named as the continuation of a reset when that is
    // what is pending. Any other resumable state gets the general label.
    isShown: (model) => model.shown.resumeVisible && continuesReset(model),
    operation: 'resumeProviderSyncRecovery',
    next: 'check',
  },
  {
    id: 'resume',
    label: 'providerSync.action.resumeRecovery',
    variant: 'primary',
    isShown: (model) => model.shown.resumeVisible && !continuesReset(model),
    operation: 'resumeProviderSyncRecovery',
    next: 'check',
  },
  {
    id: 'delete',
    label: 'providerSync.action.deleteBackup',
    variant: 'destructive',
    // Afterwards the focus is meant for advanced, which is also the substitute for delete in the
    // focus fallback.
    isShown: ({ shown }) => shown.deleteVisible,
    question: 'delete',
    operation: 'deleteProviderSyncCloudBackup',
    next: 'advanced',
  },
];
