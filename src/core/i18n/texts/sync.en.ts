/**
 * Holds the English texts for provider synchronization and, through its keys, defines the set that
 * the Greek table must match. Adding, renaming or removing a key here breaks compilation there
 * until it follows. Keys are flat strings whose dots are part of the name, not nested objects, and
 * entry order carries no meaning. Values contain {{name}} placeholders to be filled at display
 * time: accountStatus with cloud "iCloud" and status "Connected" gives "iCloud account:
 * Connected". The _one and _other endings follow the i18next plural convention, driven by count,
 * whereas blocked.tooManyAttempts spells out its 60 seconds and must be edited if that duration
 * changes.
 */
export const syncEn = {
  'providerSync.accountStatus': '{{cloud}} account: {{status}}',
  'providerSync.automaticStatus': 'Automatic synchronization: {{status}}',
  'providerSync.lastSuccess': 'Last synchronized: {{value}}',
  'providerSync.title': 'Provider synchronization',
  'providerSync.appleTitle': 'iCloud synchronization',
  'providerSync.cloudTitle': '{{cloud}} synchronization',
  'providerSync.screenSubtitle':
    'Keep your provider settings encrypted in {{cloud}} and in step on all your devices.',
  'providerSync.screenSubtitleTV': 'Manage encrypted provider backups and synchronization through {{cloud}}.',
  'providerSync.restoreTitle': 'Restore from {{cloud}}',
  'providerSync.restoreDescription':
    'If you already use {{cloud}} synchronization on another device, you can restore your provider settings here. This device may have to be paired first.',
  'providerSync.restoreDescriptionShort':
    'Check for an encrypted backup, pair this device if needed, then restore your provider settings.',
  'providerSync.openA11y': 'Open {{cloud}} synchronization settings',
  'providerSync.disclosure':
    'Your provider settings are encrypted on this device before they are saved in {{cloud}}. Only your paired devices can read them.',
  'providerSync.pendingCommit':
    'A confirmed synchronization operation still needs to finish safely on this device.',
  'providerSync.connection.connected': 'Connected',
  'providerSync.connection.disconnected': 'Disconnected',
  'providerSync.connection.noAccount': 'Not signed in',
  'providerSync.connection.restricted': 'Account access restricted',
  'providerSync.connection.couldNotDetermine': 'Checking account',
  'providerSync.connection.temporarilyUnavailable': 'Temporarily unavailable',
  'providerSync.connection.unavailable': 'Unavailable',
  'providerSync.connection.misconfigured': 'Account setup incomplete',
  'providerSync.action.cancel': 'Cancel',
  'providerSync.action.connect': 'Connect {{cloud}}',
  'providerSync.action.checkBackup': 'Check backup',
  'providerSync.action.restoreBackup': 'Restore backup',
  'providerSync.action.createNewBackup': 'Create new backup',
  'providerSync.action.deleteBackup': 'Delete {{cloud}} backup',
  'providerSync.action.rotateKey': 'Rotate encryption key',
  'providerSync.action.syncNow': 'Synchronize now',
  'providerSync.action.turnOffAutomatic': 'Turn off automatic sync',
  'providerSync.action.back': 'Back',
  'providerSync.action.openSettings': 'Open sync settings',
  'providerSync.action.migrate': 'Migrate older backup',
  'providerSync.action.turnOnAutomatic': 'Turn on automatic sync',
  'providerSync.action.useThisDevice': 'Use this device',
  'providerSync.action.useCloudVersion': 'Use {{cloud}} version',
  'providerSync.action.useThisDeviceData': 'Use this device’s data',
  'providerSync.action.resumeRecovery': 'Resume synchronization recovery',
  'providerSync.action.shareRecovery': 'Share recovery key',
  'providerSync.action.showRecovery': 'Show recovery key',
  'providerSync.action.verifyRecovery': 'Verify recovery key',
  'providerSync.action.rotateRecovery': 'Replace recovery key',
  'providerSync.authorization.cancelled': 'Connection cancelled. No provider data was changed.',
  'providerSync.authorization.failed':
    'Could not connect to {{cloud}}. Check Google Play Services and account access, then try again.',
  'providerSync.create.title': 'Create a new {{cloud}} backup?',
  'providerSync.create.message':
    'Fully loaded local providers will become a new encrypted {{cloud}} backup with one new random key. Creation succeeds only if no backup exists or the deletion marker has not changed.',
  'providerSync.delete.title': 'Delete the {{cloud}} backup?',
  'providerSync.delete.message':
    'The encrypted backup in {{cloud}} will be deleted. Local provider settings remain on this device.',
  'providerSync.result.uploaded': 'Provider settings were encrypted and saved in {{cloud}}.',
  'providerSync.result.downloaded': 'Provider settings were restored from {{cloud}}.',
  'providerSync.result.upToDate': 'Provider settings are up to date in {{cloud}}.',
  'providerSync.result.deleted': 'The encrypted backup in {{cloud}} was deleted.',
  'providerSync.result.legacyRestored': 'Provider settings were restored from the older backup.',
  'providerSync.result.remoteEmpty': 'No provider backup was found in {{cloud}}.',
  'providerSync.result.migrated':
    'The older backup was migrated to the final encrypted format, verified, and protected with newly rotated key material.',
  'providerSync.result.rotated':
    'The backup in {{cloud}} was verified and saved with a new random encryption key. Other devices must pair again.',
  'providerSync.result.created':
    'A separate encrypted backup was created in {{cloud}} with a new random encryption key.',
  'providerSync.result.recoveryVerified':
    'The transferred pairing material authenticated the current encrypted backup on this device.',
  'providerSync.status.title': 'Synchronization status',
  'providerSync.status.enabled': 'Enabled',
  'providerSync.status.off': 'Off',
  'providerSync.status.attention': 'Needs attention',
  'providerSync.status.paused': 'Paused',
  'providerSync.status.attentionTitle': 'Automatic synchronization paused',
  'providerSync.advanced.title': 'Advanced actions',
  'providerSync.enable.message':
    'Changes to your provider settings will be encrypted and saved in {{cloud}} automatically.',
  'providerSync.disable.message':
    'Changes will no longer be synchronized. The backup in {{cloud}} and the settings on this device remain.',
  'providerSync.rotate.title': 'Rotate the encryption key?',
  'providerSync.rotate.message':
    'The backup in {{cloud}} will be saved with a new random encryption key. Other devices must pair again.',
  'providerSync.recovery.title': 'Recovery key',
  'providerSync.recovery.description':
    'With the recovery key you can read your encrypted backup on a new device. Keep it in a safe place.',
  'providerSync.recovery.enableFirst': 'Turn on synchronization first.',
  'providerSync.recovery.shareTitle': 'Recovery key for your backup',
  'providerSync.recovery.placeholder': 'Enter recovery key',
  'providerSync.recovery.accessibilityLabel': 'Recovery key',
  'providerSync.pairing.title': 'Device pairing',
  'providerSync.pairing.description':
    'Display a code on the new device and enter it on a device that is already paired.',
  'providerSync.pairing.descriptionTV':
    'To pair this TV, display its code and enter it on an already paired device. You can also enter a code shown by another device.',
  'providerSync.pairing.pairThisDevice': 'Pair this device',
  'providerSync.pairing.pairAnotherDevice': 'Pair another device',
  'providerSync.pairing.inputPlaceholder': '1234 5678',
  'providerSync.pairing.inputA11y': 'Enter 8-digit pairing code',
  'providerSync.pairing.approve': 'Approve pairing',
  'providerSync.pairing.cancel': 'Cancel pairing',
  'providerSync.pairing.expires': 'Code expires in {{time}}',
  'providerSync.pairing.backspace': 'Delete',
  'providerSync.pairing.codeReady': 'The pairing code is ready. Enter it on an already paired device.',
  'providerSync.pairing.approved':
    'Pairing approved. Keep both devices open while the encrypted transfer completes.',
  'providerSync.pairing.pending': 'Waiting for the paired device…',
  'providerSync.pairing.success': 'Pairing successful. The backup was authenticated and restored.',
  'providerSync.pairing.cancelled': 'Pairing cancelled.',
  'providerSync.check.deletedAuthenticated':
    'The encrypted backup was deleted and the deletion was verified.',
  'providerSync.check.deletedForcedDiscard':
    'The unreadable backup was explicitly discarded on one of your devices.',
  'providerSync.check.encryptedUnpaired':
    'An encrypted {{cloud}} backup exists, but this device is not paired with it.',
  'providerSync.check.authenticatedReadable':
    'The {{cloud}} backup is authenticated, readable, and passed complete validation.',
  'providerSync.resetUnreadable.title': 'Discard the unreadable backup?',
  'providerSync.resetUnreadable.message':
    'The backup in {{cloud}} cannot be read on this device. It will be discarded for good and replaced with the provider data on this device.',
  'providerSync.resetUnreadable.confirm': 'Discard and replace',
  'providerSync.reset.title': 'Reset synchronization and start again with this device?',
  'providerSync.reset.message':
    'Local provider data remains on this device. The current {{cloud}} backup will be discarded and replaced, and other devices must pair again.',
  'providerSync.reset.confirm': 'Reset and recreate',
  'providerSync.reset.action': 'Reset sync and recreate from this device',
  'providerSync.reset.resume': 'Resume reset',
  'providerSync.reset.pending':
    'The old backup was discarded. Creating the new backup can be resumed safely.',
  'providerSync.conflict.useRemoteTitle': 'Use the {{cloud}} version?',
  'providerSync.conflict.useRemoteMessage':
    'You only decide what was changed on both sides: the login of a provider, or an order. It is taken from {{cloud}}. Everything else on this device and in {{cloud}} is kept.',
  'providerSync.conflict.useRemoteLogin':
    'The login of "{{provider}}" is taken from {{cloud}}. Everything else on this device and in {{cloud}} is kept.',
  'providerSync.conflict.useRemoteConfirm': 'Use {{cloud}} version',
  'providerSync.conflict.restoreMessage':
    'What is new in {{cloud}} is taken over. What is new on this device is kept.',
  'providerSync.conflict.joinMessage':
    'This device takes over the providers from {{cloud}}. What you have made of them here stays: favorites, titles watched, locks and hidden channels. Other providers on this device are removed.',
  'providerSync.conflict.useLocalTitle': 'Use this device’s data?',
  'providerSync.conflict.useLocalMessage':
    'You only decide what was changed on both sides: the login of a provider, or an order. It is taken from this device. Everything else on this device and in {{cloud}} is kept.',
  'providerSync.conflict.useLocalLogin':
    'The login of "{{provider}}" is taken from this device. Everything else on this device and in {{cloud}} is kept.',
  'providerSync.conflict.useLocalConfirm': 'Use this device’s data',
  'providerSync.replaceUnverifiedDeletion.title': 'Replace the unverified deletion?',
  'providerSync.replaceUnverifiedDeletion.message':
    'This device cannot verify that the backup in {{cloud}} was deleted by one of your devices. A new backup will be created from the provider data on this device.',
  'providerSync.replaceUnverifiedDeletion.confirm': 'Create new backup',
  'providerSync.blocked.icloudSettling':
    '{{cloud}} is still settling. No backup decision or write was made; try again shortly.',
  'providerSync.blocked.migrationAvailable':
    'An older encrypted backup can be migrated. Start migration explicitly on a device that previously used it.',
  'providerSync.blocked.migrationFailed':
    'The older backup could not be migrated. It was preserved unchanged; pair a previously working device or use the advanced reset only if you accept data loss.',
  'providerSync.blocked.missingPairing': 'An encrypted backup exists, but this device is not paired with it.',
  'providerSync.blocked.wrongVaultKey':
    'This device’s local key cannot authenticate the current backup. It was preserved; pair from a verified device.',
  'providerSync.blocked.differentBackup':
    'The pairing code belongs to a different backup. Existing local key material was preserved.',
  'providerSync.blocked.unsupportedFormat':
    'This backup uses an unsupported format. It was preserved unchanged; update the app or use the advanced reset after confirming data loss.',
  'providerSync.blocked.authenticationFailed':
    'The backup could not be authenticated. Nothing was changed and automatic synchronization is paused.',
  'providerSync.blocked.corruptPayload':
    'The encrypted backup is damaged or its validated contents are incomplete. Nothing was overwritten.',
  'providerSync.blocked.conflict':
    'The login of a provider, or an order, was changed both here and on another device. Choose which one counts. Everything else from both is kept.',
  'providerSync.conflict.login':
    'The login of "{{provider}}" was changed both here and on another device. Choose which one counts. Everything else from both is kept.',
  'providerSync.blocked.payloadTooLarge':
    'The encrypted provider backup is too large for {{cloud}}. Providers and credentials were not dropped.',
  'providerSync.blocked.accountUnavailable':
    'The {{cloud}} account is unavailable. Synchronization remains paused until {{cloud}} is available.',
  'providerSync.blocked.quotaBlocked':
    'The {{cloud}} quota blocks writes. Existing backups can still be checked, but no update will be saved.',
  'providerSync.blocked.network':
    '{{cloud}} synchronization could not complete because of a temporary network or service error.',
  'providerSync.blocked.authentication': 'Sign in to {{cloud}} and try again.',
  'providerSync.blocked.corruptRemote':
    'The backup could not be authenticated or completely validated. Nothing was changed.',
  'providerSync.blocked.missingRecoveryKey':
    'This device must be securely paired before the encrypted backup can be restored.',
  'providerSync.blocked.legacyKeyUnavailable':
    'This older encrypted backup needs a previously paired device. Migrate it there, then pair this device.',
  'providerSync.blocked.unsupportedLegacy': 'An older backup was found. Start the explicit migration action.',
  'providerSync.blocked.unavailable': '{{cloud}} synchronization is unavailable right now.',
  'providerSync.blocked.serviceNotEnabled':
    'The "{{cloud}} API" is not switched on in the Google project that this app belongs to, or has been for a few minutes only. Your account is fine.',
  'providerSync.blocked.localCommit':
    'The verified data could not be committed locally. Existing local data was preserved.',
  'providerSync.blocked.localStateNotReady':
    'Local provider data is still loading. Try again after initialization finishes.',
  'providerSync.blocked.staleOperation':
    'The operation was cancelled because local synchronization state changed.',
  'providerSync.blocked.cloudDeleted':
    'The {{cloud}} backup was deleted. Create a new backup explicitly to start again.',
  'providerSync.blocked.forcedDiscard':
    'The unreadable backup was explicitly discarded on one of your devices. Create a new backup explicitly to start again.',
  'providerSync.blocked.unverifiedDeletion':
    'A deleted backup record was found, but this device cannot verify it. Pair a trusted device, or explicitly replace this status from Advanced actions after accepting the consequences.',
  'providerSync.blocked.keyRotationRequired':
    'The encrypted update may already be saved, but local key rotation did not finish. Keep this device online and retry; do not reset it.',
  'providerSync.blocked.pairingExpired': 'The pairing code expired. Start a new pairing session.',
  'providerSync.blocked.pairingFailed': 'Pairing failed. No local key or provider data was replaced.',
  'providerSync.blocked.tooManyAttempts':
    'Too many incorrect codes. Pairing is temporarily locked for 60 seconds.',
  'providerSync.blocked.tooManyAttemptsRetry_one': 'Too many incorrect codes. Try again in {{count}} second.',
  'providerSync.blocked.tooManyAttemptsRetry_other':
    'Too many incorrect codes. Try again in {{count}} seconds.',
  'providerSync.blocked.recoveryVerificationFailed':
    'A pending device key exists, but the current backup could not be verified. The key was preserved; refresh {{cloud}} or try again after the backup is repaired.',
  'providerSync.attentionShort.icloudSettling': '{{cloud}} is still settling',
  'providerSync.attentionShort.migrationAvailable': 'Older backup can be migrated',
  'providerSync.attentionShort.migrationFailed': 'Migration needs attention',
  'providerSync.attentionShort.missingPairing': 'Pair this device',
  'providerSync.attentionShort.wrongVaultKey': 'Pair from a verified device',
  'providerSync.attentionShort.differentBackup': 'Different backup',
  'providerSync.attentionShort.unsupportedFormat': 'Unsupported backup',
  'providerSync.attentionShort.authenticationFailed': 'Authentication failed',
  'providerSync.attentionShort.corruptPayload': 'Unreadable backup',
  'providerSync.attentionShort.conflict': 'Choose which change counts',
  'providerSync.attentionShort.payloadTooLarge': 'Backup is too large',
  'providerSync.attentionShort.accountUnavailable': '{{cloud}} account unavailable',
  'providerSync.attentionShort.quotaBlocked': '{{cloud}} storage is full',
  'providerSync.attentionShort.unverifiedDeletion': 'Deleted backup needs verification',
  'providerSync.attentionShort.recoveryVerificationFailed': 'Pending key needs verification',
};
