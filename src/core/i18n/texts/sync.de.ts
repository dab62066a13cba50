import type { syncEn } from './sync.en';

export const syncDe: Record<keyof typeof syncEn, string> = {
  'providerSync.accountStatus': 'Konto bei {{cloud}}: {{status}}',
  'providerSync.automaticStatus': 'Automatische Synchronisierung: {{status}}',
  'providerSync.lastSuccess': 'Zuletzt synchronisiert: {{value}}',
  'providerSync.title': 'Anbieter synchronisieren',
  'providerSync.appleTitle': 'Synchronisierung mit iCloud',
  'providerSync.cloudTitle': 'Synchronisierung mit {{cloud}}',
  'providerSync.screenSubtitle':
    'Deine Anbieterdaten liegen verschlüsselt in {{cloud}} und sind auf allen deinen Geräten gleich.',
  'providerSync.screenSubtitleTV':
    'Verschlüsselte Backups deiner Anbieter und Synchronisierung über {{cloud}}.',
  'providerSync.restoreTitle': 'Aus {{cloud}} wiederherstellen',
  'providerSync.restoreDescription':
    'Synchronisierst du schon auf einem anderen Gerät mit {{cloud}}? Dann kannst du deine Anbieter hier wiederherstellen. Vielleicht musst du dieses Gerät vorher koppeln.',
  'providerSync.restoreDescriptionShort':
    'Suche nach einem verschlüsselten Backup, kopple bei Bedarf dieses Gerät und stell deine Anbieter wieder her.',
  'providerSync.openA11y': 'Einstellungen für die Synchronisierung mit {{cloud}} öffnen',
  'providerSync.disclosure':
    'Deine Anbieterdaten werden auf diesem Gerät verschlüsselt, bevor sie in {{cloud}} gespeichert werden. Nur deine gekoppelten Geräte können sie lesen.',
  'providerSync.pendingCommit':
    'Eine bestätigte Synchronisierung muss auf diesem Gerät noch sicher abgeschlossen werden.',
  'providerSync.connection.connected': 'Verbunden',
  'providerSync.connection.disconnected': 'Nicht verbunden',
  'providerSync.connection.noAccount': 'Nicht angemeldet',
  'providerSync.connection.restricted': 'Zugriff eingeschränkt',
  'providerSync.connection.couldNotDetermine': 'Konto wird geprüft',
  'providerSync.connection.temporarilyUnavailable': 'Vorübergehend nicht verfügbar',
  'providerSync.connection.unavailable': 'Nicht verfügbar',
  'providerSync.connection.misconfigured': 'Noch nicht fertig eingerichtet',
  'providerSync.action.cancel': 'Abbrechen',
  'providerSync.action.connect': '{{cloud}} verbinden',
  'providerSync.action.checkBackup': 'Backup prüfen',
  'providerSync.action.restoreBackup': 'Backup wiederherstellen',
  'providerSync.action.createNewBackup': 'Neues Backup erstellen',
  'providerSync.action.deleteBackup': 'Backup in {{cloud}} löschen',
  'providerSync.action.rotateKey': 'Schlüssel erneuern',
  'providerSync.action.syncNow': 'Jetzt synchronisieren',
  'providerSync.action.turnOffAutomatic': 'Automatik ausschalten',
  'providerSync.action.back': 'Zurück',
  'providerSync.action.openSettings': 'Sync-Einstellungen öffnen',
  'providerSync.action.migrate': 'Älteres Backup übernehmen',
  'providerSync.action.turnOnAutomatic': 'Automatik einschalten',
  'providerSync.action.useThisDevice': 'Dieses Gerät verwenden',
  'providerSync.action.useCloudVersion': 'Version aus {{cloud}} verwenden',
  'providerSync.action.useThisDeviceData': 'Daten dieses Geräts verwenden',
  'providerSync.action.resumeRecovery': 'Synchronisierung abschließen',
  'providerSync.action.shareRecovery': 'Notfallschlüssel teilen',
  'providerSync.action.showRecovery': 'Notfallschlüssel anzeigen',
  'providerSync.action.verifyRecovery': 'Notfallschlüssel prüfen',
  'providerSync.action.rotateRecovery': 'Notfallschlüssel ersetzen',
  'providerSync.authorization.cancelled':
    'Verbindung abgebrochen. An deinen Anbieterdaten hat sich nichts geändert.',
  'providerSync.authorization.failed':
    'Keine Verbindung zu {{cloud}}. Prüfe die Google Play-Dienste und den Zugriff auf dein Konto und versuch es noch einmal.',
  'providerSync.create.title': 'Neues Backup in {{cloud}} erstellen?',
  'providerSync.create.message':
    'Die vollständig geladenen Anbieter dieses Geräts werden als neues Backup in {{cloud}} gespeichert, verschlüsselt mit einem neuen Zufallsschlüssel. Das geht nur, wenn dort noch kein Backup liegt oder sich der Löschvermerk nicht geändert hat.',
  'providerSync.delete.title': 'Backup in {{cloud}} löschen?',
  'providerSync.delete.message':
    'Das verschlüsselte Backup in {{cloud}} wird gelöscht. Deine Anbieter auf diesem Gerät bleiben erhalten.',
  'providerSync.result.uploaded': 'Deine Anbieterdaten sind verschlüsselt in {{cloud}} gespeichert.',
  'providerSync.result.downloaded': 'Deine Anbieter sind aus {{cloud}} wiederhergestellt.',
  'providerSync.result.upToDate': 'Deine Anbieterdaten in {{cloud}} sind aktuell.',
  'providerSync.result.deleted': 'Das verschlüsselte Backup in {{cloud}} ist gelöscht.',
  'providerSync.result.legacyRestored': 'Deine Anbieter sind aus dem älteren Backup wiederhergestellt.',
  'providerSync.result.remoteEmpty': 'In {{cloud}} liegt noch kein Backup deiner Anbieter.',
  'providerSync.result.migrated':
    'Das ältere Backup ist jetzt im neuen verschlüsselten Format, geprüft und mit neuen Schlüsseln geschützt.',
  'providerSync.result.rotated':
    'Das Backup in {{cloud}} ist geprüft und mit einem neuen Zufallsschlüssel gespeichert. Andere Geräte musst du neu koppeln.',
  'providerSync.result.created':
    'In {{cloud}} liegt jetzt ein eigenes verschlüsseltes Backup mit einem neuen Zufallsschlüssel.',
  'providerSync.result.recoveryVerified':
    'Die übertragenen Schlüssel passen: Dieses Gerät kann das aktuelle verschlüsselte Backup bestätigen.',
  'providerSync.status.title': 'Stand der Synchronisierung',
  'providerSync.status.enabled': 'Ein',
  'providerSync.status.off': 'Aus',
  'providerSync.status.attention': 'Bitte ansehen',
  'providerSync.status.paused': 'Pausiert',
  'providerSync.status.attentionTitle': 'Automatische Synchronisierung pausiert',
  'providerSync.advanced.title': 'Weitere Aktionen',
  'providerSync.enable.message':
    'Änderungen an deinen Anbietern werden ab jetzt automatisch verschlüsselt in {{cloud}} gespeichert.',
  'providerSync.disable.message':
    'Änderungen werden nicht mehr synchronisiert. Das Backup in {{cloud}} und die Daten auf diesem Gerät bleiben erhalten.',
  'providerSync.rotate.title': 'Schlüssel erneuern?',
  'providerSync.rotate.message':
    'Das Backup in {{cloud}} wird mit einem neuen Zufallsschlüssel gespeichert. Andere Geräte musst du danach neu koppeln.',
  'providerSync.recovery.title': 'Notfallschlüssel',
  'providerSync.recovery.description':
    'Mit dem Notfallschlüssel liest du dein verschlüsseltes Backup auch auf einem neuen Gerät. Bewahre ihn sicher auf.',
  'providerSync.recovery.enableFirst': 'Schalte zuerst die Synchronisierung ein.',
  'providerSync.recovery.shareTitle': 'Notfallschlüssel für dein Backup',
  'providerSync.recovery.placeholder': 'Notfallschlüssel eingeben',
  'providerSync.recovery.accessibilityLabel': 'Notfallschlüssel',
  'providerSync.pairing.title': 'Geräte koppeln',
  'providerSync.pairing.description':
    'Lass dir auf dem neuen Gerät einen Code anzeigen und gib ihn auf einem schon gekoppelten Gerät ein.',
  'providerSync.pairing.descriptionTV':
    'Um diesen Fernseher zu koppeln, lass dir seinen Code anzeigen und gib ihn auf einem schon gekoppelten Gerät ein. Du kannst hier auch den Code eines anderen Geräts eingeben.',
  'providerSync.pairing.pairThisDevice': 'Dieses Gerät koppeln',
  'providerSync.pairing.pairAnotherDevice': 'Anderes Gerät koppeln',
  'providerSync.pairing.inputPlaceholder': '1234 5678',
  'providerSync.pairing.inputA11y': 'Achtstelligen Kopplungscode eingeben',
  'providerSync.pairing.approve': 'Bestätigen',
  'providerSync.pairing.cancel': 'Kopplung abbrechen',
  'providerSync.pairing.expires': 'Der Code gilt noch {{time}}',
  'providerSync.pairing.backspace': 'Löschen',
  'providerSync.pairing.codeReady':
    'Der Kopplungscode ist da. Gib ihn auf einem schon gekoppelten Gerät ein.',
  'providerSync.pairing.approved':
    'Kopplung bestätigt. Lass die App auf beiden Geräten offen, bis die verschlüsselte Übertragung fertig ist.',
  'providerSync.pairing.pending': 'Warten auf das gekoppelte Gerät…',
  'providerSync.pairing.success': 'Gekoppelt. Das Backup ist geprüft und wiederhergestellt.',
  'providerSync.pairing.cancelled': 'Kopplung abgebrochen.',
  'providerSync.check.deletedAuthenticated':
    'Das verschlüsselte Backup wurde gelöscht, und die Löschung ist bestätigt.',
  'providerSync.check.deletedForcedDiscard':
    'Das unlesbare Backup wurde auf einem deiner Geräte bewusst verworfen.',
  'providerSync.check.encryptedUnpaired':
    'In {{cloud}} liegt ein verschlüsseltes Backup, aber dieses Gerät ist nicht damit gekoppelt.',
  'providerSync.check.authenticatedReadable':
    'Das Backup in {{cloud}} ist echt, lesbar und vollständig geprüft.',
  'providerSync.resetUnreadable.title': 'Unlesbares Backup verwerfen?',
  'providerSync.resetUnreadable.message':
    'Dieses Gerät kann das Backup in {{cloud}} nicht lesen. Es wird endgültig verworfen und durch die Anbieterdaten dieses Geräts ersetzt.',
  'providerSync.resetUnreadable.confirm': 'Verwerfen und ersetzen',
  'providerSync.reset.title': 'Synchronisierung zurücksetzen und mit diesem Gerät neu beginnen?',
  'providerSync.reset.message':
    'Die Anbieterdaten auf diesem Gerät bleiben erhalten. Das jetzige Backup in {{cloud}} wird verworfen und ersetzt, und andere Geräte musst du neu koppeln.',
  'providerSync.reset.confirm': 'Zurücksetzen und neu erstellen',
  'providerSync.reset.action': 'Zurücksetzen und hier neu beginnen',
  'providerSync.reset.resume': 'Zurücksetzen fortsetzen',
  'providerSync.reset.pending':
    'Das alte Backup ist verworfen. Das neue kannst du jetzt in Ruhe fertig erstellen.',
  'providerSync.conflict.useRemoteTitle': 'Version aus {{cloud}} verwenden?',
  'providerSync.conflict.useRemoteMessage':
    'Du entscheidest nur, was auf beiden Seiten geändert wurde: die Zugangsdaten eines Anbieters oder eine Reihenfolge. Sie kommen aus {{cloud}}. Alles andere auf diesem Gerät und in {{cloud}} bleibt erhalten.',
  'providerSync.conflict.useRemoteLogin':
    'Die Zugangsdaten von „{{provider}}“ kommen aus {{cloud}}. Alles andere auf diesem Gerät und in {{cloud}} bleibt erhalten.',
  'providerSync.conflict.useRemoteConfirm': 'Version aus {{cloud}} verwenden',
  'providerSync.conflict.restoreMessage':
    'Was in {{cloud}} neu ist, wird übernommen. Was auf diesem Gerät neu ist, bleibt.',
  'providerSync.conflict.joinMessage':
    'Dieses Gerät übernimmt die Anbieter aus {{cloud}}. Was du hier aus ihnen gemacht hast, bleibt: Favoriten, Gesehenes, Sperren und Ausgeblendetes. Andere Anbieter auf diesem Gerät werden entfernt.',
  'providerSync.conflict.useLocalTitle': 'Daten dieses Geräts verwenden?',
  'providerSync.conflict.useLocalMessage':
    'Du entscheidest nur, was auf beiden Seiten geändert wurde: die Zugangsdaten eines Anbieters oder eine Reihenfolge. Sie kommen von diesem Gerät. Alles andere auf diesem Gerät und in {{cloud}} bleibt erhalten.',
  'providerSync.conflict.useLocalLogin':
    'Die Zugangsdaten von „{{provider}}“ kommen von diesem Gerät. Alles andere auf diesem Gerät und in {{cloud}} bleibt erhalten.',
  'providerSync.conflict.useLocalConfirm': 'Daten dieses Geräts verwenden',
  'providerSync.replaceUnverifiedDeletion.title': 'Unbestätigte Löschung ersetzen?',
  'providerSync.replaceUnverifiedDeletion.message':
    'Dieses Gerät kann nicht bestätigen, dass eines deiner Geräte das Backup in {{cloud}} gelöscht hat. Aus den Anbieterdaten dieses Geräts wird ein neues Backup erstellt.',
  'providerSync.replaceUnverifiedDeletion.confirm': 'Neues Backup erstellen',
  'providerSync.blocked.icloudSettling':
    '{{cloud}} ist noch nicht bereit. Am Backup wurde nichts entschieden und nichts geändert. Versuch es gleich noch einmal.',
  'providerSync.blocked.migrationAvailable':
    'Ein älteres verschlüsseltes Backup kann übernommen werden. Starte das auf einem Gerät, das dieses Backup schon genutzt hat.',
  'providerSync.blocked.migrationFailed':
    'Das ältere Backup konnte nicht übernommen werden und ist unverändert. Kopple dieses Gerät mit einem, auf dem es funktioniert hat. Setz die Synchronisierung nur zurück, wenn du Datenverlust in Kauf nimmst.',
  'providerSync.blocked.missingPairing':
    'Es gibt ein verschlüsseltes Backup, aber dieses Gerät ist nicht damit gekoppelt.',
  'providerSync.blocked.wrongVaultKey':
    'Der Schlüssel auf diesem Gerät passt nicht zum aktuellen Backup. Das Backup ist unverändert. Kopple dieses Gerät mit einem bestätigten Gerät.',
  'providerSync.blocked.differentBackup':
    'Der Kopplungscode gehört zu einem anderen Backup. Die Schlüssel auf diesem Gerät sind unverändert.',
  'providerSync.blocked.unsupportedFormat':
    'Das Format dieses Backups wird nicht unterstützt. Das Backup ist unverändert. Aktualisiere die App oder setz die Synchronisierung zurück, wenn du Datenverlust in Kauf nimmst.',
  'providerSync.blocked.authenticationFailed':
    'Die Echtheit des Backups ließ sich nicht bestätigen. Es wurde nichts geändert, und die automatische Synchronisierung pausiert.',
  'providerSync.blocked.corruptPayload':
    'Das verschlüsselte Backup ist beschädigt oder unvollständig. Es wurde nichts überschrieben.',
  'providerSync.blocked.conflict':
    'Die Zugangsdaten eines Anbieters oder eine Reihenfolge wurden hier und auf einem anderen Gerät geändert. Wähle, was davon gelten soll. Alles andere bleibt von beiden erhalten.',
  'providerSync.conflict.login':
    'Die Zugangsdaten von „{{provider}}“ wurden hier und auf einem anderen Gerät geändert. Wähle, welche gelten sollen. Alles andere bleibt von beiden erhalten.',
  'providerSync.blocked.payloadTooLarge':
    'Das verschlüsselte Backup deiner Anbieter ist zu groß für {{cloud}}. Es wurden keine Anbieter oder Zugangsdaten weggelassen.',
  'providerSync.blocked.accountUnavailable':
    'Das Konto bei {{cloud}} ist nicht verfügbar. Die Synchronisierung pausiert, bis {{cloud}} wieder erreichbar ist.',
  'providerSync.blocked.quotaBlocked':
    'Dein Speicher bei {{cloud}} ist voll. Vorhandene Backups kannst du noch prüfen, neue Änderungen werden aber nicht gespeichert.',
  'providerSync.blocked.network':
    'Die Synchronisierung mit {{cloud}} wurde nicht fertig: Netzwerk oder Dienst sind vorübergehend gestört.',
  'providerSync.blocked.authentication': 'Melde dich bei {{cloud}} an und versuch es noch einmal.',
  'providerSync.blocked.corruptRemote':
    'Das Backup ließ sich nicht bestätigen oder nicht vollständig prüfen. Es wurde nichts geändert.',
  'providerSync.blocked.missingRecoveryKey':
    'Kopple zuerst dieses Gerät, dann kannst du das verschlüsselte Backup wiederherstellen.',
  'providerSync.blocked.legacyKeyUnavailable':
    'Für dieses ältere verschlüsselte Backup brauchst du ein schon gekoppeltes Gerät. Übernimm es dort und kopple dann dieses Gerät.',
  'providerSync.blocked.unsupportedLegacy': 'Es gibt ein älteres Backup. Wähle „Älteres Backup übernehmen“.',
  'providerSync.blocked.unavailable': 'Die Synchronisierung mit {{cloud}} ist gerade nicht verfügbar.',
  'providerSync.blocked.serviceNotEnabled':
    'Die „{{cloud}} API“ ist in dem Google-Projekt, zu dem diese App gehört, nicht eingeschaltet oder erst seit ein paar Minuten. Mit deinem Konto ist alles in Ordnung.',
  'providerSync.blocked.localCommit':
    'Die geprüften Daten konnten auf diesem Gerät nicht gespeichert werden. Deine bisherigen Daten sind unverändert.',
  'providerSync.blocked.localStateNotReady':
    'Deine Anbieter werden noch geladen. Versuch es danach noch einmal.',
  'providerSync.blocked.staleOperation':
    'Der Vorgang wurde abgebrochen, weil sich die Synchronisierung auf diesem Gerät geändert hat.',
  'providerSync.blocked.cloudDeleted':
    'Das Backup in {{cloud}} wurde gelöscht. Erstelle ein neues Backup, um wieder zu beginnen.',
  'providerSync.blocked.forcedDiscard':
    'Das unlesbare Backup wurde auf einem deiner Geräte bewusst verworfen. Erstelle ein neues Backup, um wieder zu beginnen.',
  'providerSync.blocked.unverifiedDeletion':
    'Ein Backup wurde gelöscht, aber dieses Gerät kann das nicht bestätigen. Kopple ein vertrautes Gerät oder ersetze diesen Stand unter „Weitere Aktionen“, wenn du mit den Folgen einverstanden bist.',
  'providerSync.blocked.keyRotationRequired':
    'Die verschlüsselte Änderung ist vielleicht schon gespeichert, aber der neue Schlüssel ist auf diesem Gerät noch nicht fertig. Lass das Gerät online und versuch es noch einmal. Setz es nicht zurück.',
  'providerSync.blocked.pairingExpired': 'Der Kopplungscode ist abgelaufen. Starte die Kopplung neu.',
  'providerSync.blocked.pairingFailed':
    'Kopplung fehlgeschlagen. Schlüssel und Anbieterdaten auf diesem Gerät sind unverändert.',
  'providerSync.blocked.tooManyAttempts':
    'Zu viele falsche Codes. Die Kopplung ist für 60 Sekunden gesperrt.',
  'providerSync.blocked.tooManyAttemptsRetry_one':
    'Zu viele falsche Codes. Nächster Versuch in {{count}} Sekunde.',
  'providerSync.blocked.tooManyAttemptsRetry_other':
    'Zu viele falsche Codes. Nächster Versuch in {{count}} Sekunden.',
  'providerSync.blocked.recoveryVerificationFailed':
    'Auf diesem Gerät wartet ein neuer Schlüssel, aber das aktuelle Backup ließ sich nicht bestätigen. Der Schlüssel bleibt erhalten. Aktualisiere {{cloud}} oder versuch es noch einmal, wenn das Backup repariert ist.',
  'providerSync.attentionShort.icloudSettling': '{{cloud}} ist noch nicht bereit',
  'providerSync.attentionShort.migrationAvailable': 'Älteres Backup kann übernommen werden',
  'providerSync.attentionShort.migrationFailed': 'Übernahme nicht abgeschlossen',
  'providerSync.attentionShort.missingPairing': 'Dieses Gerät koppeln',
  'providerSync.attentionShort.wrongVaultKey': 'Mit bestätigtem Gerät koppeln',
  'providerSync.attentionShort.differentBackup': 'Anderes Backup',
  'providerSync.attentionShort.unsupportedFormat': 'Backup nicht unterstützt',
  'providerSync.attentionShort.authenticationFailed': 'Backup nicht bestätigt',
  'providerSync.attentionShort.corruptPayload': 'Backup nicht lesbar',
  'providerSync.attentionShort.conflict': 'Wähle, welche Änderung gelten soll',
  'providerSync.attentionShort.payloadTooLarge': 'Backup ist zu groß',
  'providerSync.attentionShort.accountUnavailable': 'Konto bei {{cloud}} nicht verfügbar',
  'providerSync.attentionShort.quotaBlocked': 'Speicher bei {{cloud}} ist voll',
  'providerSync.attentionShort.unverifiedDeletion': 'Löschung noch nicht bestätigt',
  'providerSync.attentionShort.recoveryVerificationFailed': 'Schlüssel noch nicht bestätigt',
};
