/*
 * Supplies the French wording for provider backup and sync: account states, actions,
 * confirmations, results, device pairing, conflicts and the reasons why a sync is blocked. It is
 * one flat table of constants with no logic, looked up by the dotted key. The English table is
 * imported as a type alone, so it sets the permitted keys without being loaded at run time by this
 * import. The tests in texts.test.ts then compare what the type can't see: placeholders, line
 * counts and blank texts. Values in double braces, such as {{cloud}}, stay in the strings as
 * markers to be filled in later.
 */
import type { syncEn } from './sync.en';

/**
 * A key that is missing here or unknown in English fails type checking. Placeholders must match
 * English in name and number: accountUnavailable holds {{cloud}} twice, so replacing one with a
 * pronoun fails the shape test. French spacing before "?", "!", ":", ";" and inside « » must be
 * non-breaking, or the French test fails. Two texts quote other entries word for word,
 * action.migrate and advanced.title, so change them together. Every attentionShort name also
 * exists under blocked, as the short form of that message. The 60 seconds in tooManyAttempts are
 * fixed wording, while the Retry pair takes {{count}}.
 */
export const syncFr: Record<keyof typeof syncEn, string> = {
  'providerSync.accountStatus': 'Compte {{cloud}} : {{status}}',
  'providerSync.automaticStatus': 'Synchronisation automatique : {{status}}',
  'providerSync.lastSuccess': 'Dernière synchronisation : {{value}}',
  'providerSync.title': 'Synchronisation des fournisseurs',
  'providerSync.appleTitle': 'Synchronisation iCloud',
  'providerSync.cloudTitle': 'Synchronisation {{cloud}}',
  'providerSync.screenSubtitle':
    'Les données de vos fournisseurs sont chiffrées sur {{cloud}} et identiques sur tous vos appareils.',
  'providerSync.screenSubtitleTV':
    'Gérez les sauvegardes chiffrées et la synchronisation de vos fournisseurs via {{cloud}}.',
  'providerSync.restoreTitle': 'Restaurer depuis {{cloud}}',
  'providerSync.restoreDescription':
    'Vous utilisez déjà la synchronisation {{cloud}} sur un autre appareil ? Restaurez vos fournisseurs ici. Il faudra peut-être d’abord associer cet appareil.',
  'providerSync.restoreDescriptionShort':
    'Cherchez une sauvegarde chiffrée, associez cet appareil si besoin, puis restaurez vos fournisseurs.',
  'providerSync.openA11y': 'Ouvrir les réglages de synchronisation {{cloud}}',
  'providerSync.disclosure':
    'Les données de vos fournisseurs sont chiffrées sur cet appareil avant d’être enregistrées sur {{cloud}}. Seuls vos appareils associés peuvent les lire.',
  'providerSync.pendingCommit':
    'Une synchronisation confirmée doit encore se terminer en toute sécurité sur cet appareil.',
  'providerSync.connection.connected': 'Connecté',
  'providerSync.connection.disconnected': 'Déconnecté',
  'providerSync.connection.noAccount': 'Aucun compte',
  'providerSync.connection.restricted': 'Accès au compte restreint',
  'providerSync.connection.couldNotDetermine': 'Vérification du compte',
  'providerSync.connection.temporarilyUnavailable': 'Momentanément indisponible',
  'providerSync.connection.unavailable': 'Indisponible',
  'providerSync.connection.misconfigured': 'Configuration incomplète',
  'providerSync.action.cancel': 'Annuler',
  'providerSync.action.connect': 'Connecter {{cloud}}',
  'providerSync.action.checkBackup': 'Vérifier la sauvegarde',
  'providerSync.action.restoreBackup': 'Restaurer la sauvegarde',
  'providerSync.action.createNewBackup': 'Créer une sauvegarde',
  'providerSync.action.deleteBackup': 'Supprimer la sauvegarde {{cloud}}',
  'providerSync.action.rotateKey': 'Renouveler la clé',
  'providerSync.action.syncNow': 'Synchroniser',
  'providerSync.action.turnOffAutomatic': 'Désactiver la synchro auto',
  'providerSync.action.back': 'Retour',
  'providerSync.action.openSettings': 'Réglages de synchronisation',
  'providerSync.action.migrate': 'Convertir l’ancienne sauvegarde',
  'providerSync.action.turnOnAutomatic': 'Activer la synchro auto',
  'providerSync.action.useThisDevice': 'Utiliser cet appareil',
  'providerSync.action.useCloudVersion': 'Garder la version {{cloud}}',
  'providerSync.action.useThisDeviceData': 'Garder les données locales',
  'providerSync.action.resumeRecovery': 'Reprendre la synchronisation',
  'providerSync.action.shareRecovery': 'Partager la clé de secours',
  'providerSync.action.showRecovery': 'Afficher la clé de secours',
  'providerSync.action.verifyRecovery': 'Vérifier la clé de secours',
  'providerSync.action.rotateRecovery': 'Remplacer la clé de secours',
  'providerSync.authorization.cancelled':
    'Connexion annulée. Les données de vos fournisseurs n’ont pas été modifiées.',
  'providerSync.authorization.failed':
    'Connexion à {{cloud}} impossible. Vérifiez les services Google Play et l’accès au compte, puis réessayez.',
  'providerSync.create.title': 'Créer une sauvegarde sur {{cloud}} ?',
  'providerSync.create.message':
    'Les fournisseurs entièrement chargés de cet appareil formeront une nouvelle sauvegarde sur {{cloud}}, chiffrée avec une nouvelle clé aléatoire. La création ne réussit que s’il n’existe aucune sauvegarde ou si la marque de suppression n’a pas changé.',
  'providerSync.delete.title': 'Supprimer la sauvegarde {{cloud}} ?',
  'providerSync.delete.message':
    'La sauvegarde chiffrée sur {{cloud}} sera supprimée. Vos fournisseurs restent sur cet appareil.',
  'providerSync.result.uploaded':
    'Les données de vos fournisseurs ont été chiffrées et enregistrées sur {{cloud}}.',
  'providerSync.result.downloaded': 'Vos fournisseurs ont été restaurés depuis {{cloud}}.',
  'providerSync.result.upToDate': 'Vos fournisseurs sont à jour sur {{cloud}}.',
  'providerSync.result.deleted': 'La sauvegarde chiffrée sur {{cloud}} a été supprimée.',
  'providerSync.result.legacyRestored': 'Vos fournisseurs ont été restaurés depuis l’ancienne sauvegarde.',
  'providerSync.result.remoteEmpty': 'Aucune sauvegarde de fournisseurs sur {{cloud}}.',
  'providerSync.result.migrated':
    'L’ancienne sauvegarde est passée au nouveau format chiffré. Elle est vérifiée et protégée par de nouvelles clés.',
  'providerSync.result.rotated':
    'La sauvegarde sur {{cloud}} a été vérifiée et enregistrée avec une nouvelle clé aléatoire. Vos autres appareils doivent être associés de nouveau.',
  'providerSync.result.created':
    'Une sauvegarde chiffrée distincte a été créée sur {{cloud}} avec une nouvelle clé aléatoire.',
  'providerSync.result.recoveryVerified':
    'Les clés transférées sont bonnes : cet appareil a authentifié la sauvegarde chiffrée actuelle.',
  'providerSync.status.title': 'État de la synchronisation',
  'providerSync.status.enabled': 'Activée',
  'providerSync.status.off': 'Désactivée',
  'providerSync.status.attention': 'À vérifier',
  'providerSync.status.paused': 'En pause',
  'providerSync.status.attentionTitle': 'Synchronisation automatique en pause',
  'providerSync.advanced.title': 'Actions avancées',
  'providerSync.enable.message':
    'Les modifications de vos fournisseurs seront chiffrées et enregistrées automatiquement sur {{cloud}}.',
  'providerSync.disable.message':
    'Les modifications ne seront plus synchronisées. La sauvegarde sur {{cloud}} et les réglages de cet appareil sont conservés.',
  'providerSync.rotate.title': 'Renouveler la clé de chiffrement ?',
  'providerSync.rotate.message':
    'La sauvegarde sur {{cloud}} sera enregistrée avec une nouvelle clé aléatoire. Vos autres appareils devront être associés de nouveau.',
  'providerSync.recovery.title': 'Clé de secours',
  'providerSync.recovery.description':
    'Avec la clé de secours, vous pouvez lire votre sauvegarde chiffrée sur un nouvel appareil. Gardez-la en lieu sûr.',
  'providerSync.recovery.enableFirst': 'Activez d’abord la synchronisation.',
  'providerSync.recovery.shareTitle': 'Clé de secours de votre sauvegarde',
  'providerSync.recovery.placeholder': 'Saisir la clé de secours',
  'providerSync.recovery.accessibilityLabel': 'Clé de secours',
  'providerSync.pairing.title': 'Associer des appareils',
  'providerSync.pairing.description':
    'Affichez un code sur le nouvel appareil et saisissez-le sur un appareil déjà associé.',
  'providerSync.pairing.descriptionTV':
    'Pour associer cette télé, affichez son code et saisissez-le sur un appareil déjà associé. Vous pouvez aussi saisir ici le code d’un autre appareil.',
  'providerSync.pairing.pairThisDevice': 'Associer cet appareil',
  'providerSync.pairing.pairAnotherDevice': 'Associer un autre appareil',
  'providerSync.pairing.inputPlaceholder': '1234 5678',
  'providerSync.pairing.inputA11y': 'Saisir le code d’association à 8 chiffres',
  'providerSync.pairing.approve': 'Autoriser',
  'providerSync.pairing.cancel': 'Annuler l’association',
  'providerSync.pairing.expires': 'Le code expire dans {{time}}',
  'providerSync.pairing.backspace': 'Effacer',
  'providerSync.pairing.codeReady':
    'Le code d’association est prêt. Saisissez-le sur un appareil déjà associé.',
  'providerSync.pairing.approved':
    'Association autorisée. Gardez l’application ouverte sur les deux appareils jusqu’à la fin du transfert chiffré.',
  'providerSync.pairing.pending': 'En attente de l’appareil associé…',
  'providerSync.pairing.success': 'Association réussie. La sauvegarde a été authentifiée et restaurée.',
  'providerSync.pairing.cancelled': 'Association annulée.',
  'providerSync.check.deletedAuthenticated':
    'La sauvegarde chiffrée a été supprimée et la suppression est vérifiée.',
  'providerSync.check.deletedForcedDiscard':
    'La sauvegarde illisible a été volontairement abandonnée sur l’un de vos appareils.',
  'providerSync.check.encryptedUnpaired':
    'Il existe une sauvegarde chiffrée sur {{cloud}}, mais cet appareil n’y est pas associé.',
  'providerSync.check.authenticatedReadable':
    'La sauvegarde sur {{cloud}} est authentique, lisible et entièrement vérifiée.',
  'providerSync.resetUnreadable.title': 'Abandonner la sauvegarde illisible ?',
  'providerSync.resetUnreadable.message':
    'Cet appareil ne peut pas lire la sauvegarde sur {{cloud}}. Elle sera définitivement abandonnée et remplacée par les données des fournisseurs de cet appareil.',
  'providerSync.resetUnreadable.confirm': 'Abandonner et remplacer',
  'providerSync.reset.title': 'Réinitialiser la synchronisation et repartir de cet appareil ?',
  'providerSync.reset.message':
    'Les données des fournisseurs restent sur cet appareil. La sauvegarde actuelle sur {{cloud}} sera abandonnée et remplacée, et vos autres appareils devront être associés de nouveau.',
  'providerSync.reset.confirm': 'Réinitialiser et recréer',
  'providerSync.reset.action': 'Réinitialiser à partir de cet appareil',
  'providerSync.reset.resume': 'Reprendre la réinitialisation',
  'providerSync.reset.pending':
    'L’ancienne sauvegarde a été abandonnée. Vous pouvez reprendre la création de la nouvelle sans risque.',
  'providerSync.conflict.useRemoteTitle': 'Garder la version {{cloud}} ?',
  'providerSync.conflict.useRemoteMessage':
    'Vous décidez seulement de ce qui a changé des deux côtés : les identifiants d’un fournisseur, ou un ordre. Ils viendront de {{cloud}}. Tout le reste, sur cet appareil et sur {{cloud}}, est gardé.',
  'providerSync.conflict.useRemoteLogin':
    'Les identifiants de « {{provider}} » viendront de {{cloud}}. Tout le reste, sur cet appareil et sur {{cloud}}, est gardé.',
  'providerSync.conflict.useRemoteConfirm': 'Garder la version {{cloud}}',
  'providerSync.conflict.restoreMessage':
    'Ce qui est nouveau sur {{cloud}} est repris. Ce qui est nouveau sur cet appareil est gardé.',
  'providerSync.conflict.joinMessage':
    'Cet appareil reprend les fournisseurs de {{cloud}}. Ce que vous y avez réglé ici reste : favoris, titres regardés, verrouillages et chaînes masquées. Les autres fournisseurs de cet appareil sont supprimés.',
  'providerSync.conflict.useLocalTitle': 'Garder les données de cet appareil ?',
  'providerSync.conflict.useLocalMessage':
    'Vous décidez seulement de ce qui a changé des deux côtés : les identifiants d’un fournisseur, ou un ordre. Ils viendront de cet appareil. Tout le reste, sur cet appareil et sur {{cloud}}, est gardé.',
  'providerSync.conflict.useLocalLogin':
    'Les identifiants de « {{provider}} » viendront de cet appareil. Tout le reste, sur cet appareil et sur {{cloud}}, est gardé.',
  'providerSync.conflict.useLocalConfirm': 'Garder les données locales',
  'providerSync.replaceUnverifiedDeletion.title': 'Remplacer la suppression non vérifiée ?',
  'providerSync.replaceUnverifiedDeletion.message':
    'Cet appareil ne peut pas vérifier que la sauvegarde sur {{cloud}} a été supprimée par l’un de vos appareils. Une nouvelle sauvegarde sera créée à partir des données des fournisseurs de cet appareil.',
  'providerSync.replaceUnverifiedDeletion.confirm': 'Créer une sauvegarde',
  'providerSync.blocked.icloudSettling':
    '{{cloud}} n’est pas encore prêt. Rien n’a été décidé ni écrit pour la sauvegarde. Réessayez dans un instant.',
  'providerSync.blocked.migrationAvailable':
    'Une ancienne sauvegarde chiffrée peut être convertie. Lancez la conversion sur un appareil qui l’a déjà utilisée.',
  'providerSync.blocked.migrationFailed':
    'L’ancienne sauvegarde n’a pas pu être convertie. Elle reste intacte. Associez un appareil qui fonctionnait, ou réinitialisez la synchronisation seulement si vous acceptez de perdre des données.',
  'providerSync.blocked.missingPairing':
    'Il existe une sauvegarde chiffrée, mais cet appareil n’y est pas associé.',
  'providerSync.blocked.wrongVaultKey':
    'La clé de cet appareil ne correspond pas à la sauvegarde actuelle. Celle-ci reste intacte. Associez cet appareil depuis un appareil vérifié.',
  'providerSync.blocked.differentBackup':
    'Le code d’association correspond à une autre sauvegarde. Les clés de cet appareil sont conservées.',
  'providerSync.blocked.unsupportedFormat':
    'Le format de cette sauvegarde n’est pas pris en charge. Elle reste intacte. Mettez l’application à jour ou réinitialisez la synchronisation si vous acceptez de perdre des données.',
  'providerSync.blocked.authenticationFailed':
    'La sauvegarde n’a pas pu être authentifiée. Rien n’a été modifié et la synchronisation automatique est en pause.',
  'providerSync.blocked.corruptPayload':
    'La sauvegarde chiffrée est endommagée ou incomplète. Rien n’a été écrasé.',
  'providerSync.blocked.conflict':
    'Les identifiants d’un fournisseur, ou un ordre, ont été modifiés ici et sur un autre appareil. Choisissez ce qui compte. Tout le reste est gardé des deux côtés.',
  'providerSync.conflict.login':
    'Les identifiants de « {{provider}} » ont été modifiés ici et sur un autre appareil. Choisissez ceux qui comptent. Tout le reste est gardé des deux côtés.',
  'providerSync.blocked.payloadTooLarge':
    'La sauvegarde chiffrée est trop volumineuse pour {{cloud}}. Aucun fournisseur ni identifiant n’a été écarté.',
  'providerSync.blocked.accountUnavailable':
    'Le compte {{cloud}} est indisponible. La synchronisation reste en pause jusqu’au retour de {{cloud}}.',
  'providerSync.blocked.quotaBlocked':
    'Votre espace {{cloud}} est plein. Les sauvegardes existantes peuvent être vérifiées, mais aucune modification ne sera enregistrée.',
  'providerSync.blocked.network':
    'La synchronisation {{cloud}} n’a pas abouti à cause d’un problème temporaire de réseau ou de service.',
  'providerSync.blocked.authentication': 'Connectez-vous à {{cloud}} et réessayez.',
  'providerSync.blocked.corruptRemote':
    'La sauvegarde n’a pas pu être authentifiée ou entièrement vérifiée. Rien n’a été modifié.',
  'providerSync.blocked.missingRecoveryKey':
    'Associez d’abord cet appareil de façon sécurisée pour restaurer la sauvegarde chiffrée.',
  'providerSync.blocked.legacyKeyUnavailable':
    'Cette ancienne sauvegarde chiffrée demande un appareil déjà associé. Convertissez-la là-bas, puis associez cet appareil.',
  'providerSync.blocked.unsupportedLegacy':
    'Une ancienne sauvegarde a été trouvée. Choisissez « Convertir l’ancienne sauvegarde ».',
  'providerSync.blocked.unavailable': 'La synchronisation {{cloud}} est indisponible pour le moment.',
  'providerSync.blocked.serviceNotEnabled':
    'L’API « {{cloud}} API » n’est pas activée dans le projet Google auquel appartient cette application, ou ne l’est que depuis quelques minutes. Votre compte n’y est pour rien.',
  'providerSync.blocked.localCommit':
    'Les données vérifiées n’ont pas pu être enregistrées sur cet appareil. Vos données existantes sont conservées.',
  'providerSync.blocked.localStateNotReady':
    'Vos fournisseurs sont encore en cours de chargement. Réessayez ensuite.',
  'providerSync.blocked.staleOperation':
    'L’opération a été annulée, car l’état de synchronisation de cet appareil a changé.',
  'providerSync.blocked.cloudDeleted':
    'La sauvegarde sur {{cloud}} a été supprimée. Créez-en une nouvelle pour recommencer.',
  'providerSync.blocked.forcedDiscard':
    'La sauvegarde illisible a été volontairement abandonnée sur l’un de vos appareils. Créez-en une nouvelle pour recommencer.',
  'providerSync.blocked.unverifiedDeletion':
    'Une sauvegarde a été supprimée, mais cet appareil ne peut pas le vérifier. Associez un appareil de confiance ou remplacez cet état dans « Actions avancées » si vous en acceptez les conséquences.',
  'providerSync.blocked.keyRotationRequired':
    'La modification chiffrée est peut-être déjà enregistrée, mais le renouvellement de la clé n’est pas terminé sur cet appareil. Gardez-le en ligne et réessayez. Ne le réinitialisez pas.',
  'providerSync.blocked.pairingExpired': 'Le code d’association a expiré. Recommencez l’association.',
  'providerSync.blocked.pairingFailed':
    'Échec de l’association. Aucune clé ni donnée de fournisseur n’a été remplacée.',
  'providerSync.blocked.tooManyAttempts':
    'Trop de codes incorrects. L’association est bloquée pendant 60 secondes.',
  'providerSync.blocked.tooManyAttemptsRetry_one':
    'Trop de codes incorrects. Réessayez dans {{count}} seconde.',
  'providerSync.blocked.tooManyAttemptsRetry_other':
    'Trop de codes incorrects. Réessayez dans {{count}} secondes.',
  'providerSync.blocked.recoveryVerificationFailed':
    'Une clé est en attente sur cet appareil, mais la sauvegarde actuelle n’a pas pu être vérifiée. La clé est conservée. Actualisez {{cloud}} ou réessayez une fois la sauvegarde réparée.',
  'providerSync.attentionShort.icloudSettling': '{{cloud}} n’est pas encore prêt',
  'providerSync.attentionShort.migrationAvailable': 'Ancienne sauvegarde à convertir',
  'providerSync.attentionShort.migrationFailed': 'Conversion à vérifier',
  'providerSync.attentionShort.missingPairing': 'Associez cet appareil',
  'providerSync.attentionShort.wrongVaultKey': 'Associez depuis un appareil vérifié',
  'providerSync.attentionShort.differentBackup': 'Autre sauvegarde',
  'providerSync.attentionShort.unsupportedFormat': 'Sauvegarde non prise en charge',
  'providerSync.attentionShort.authenticationFailed': 'Échec de l’authentification',
  'providerSync.attentionShort.corruptPayload': 'Sauvegarde illisible',
  'providerSync.attentionShort.conflict': 'Choisissez la modification à garder',
  'providerSync.attentionShort.payloadTooLarge': 'Sauvegarde trop volumineuse',
  'providerSync.attentionShort.accountUnavailable': 'Compte {{cloud}} indisponible',
  'providerSync.attentionShort.quotaBlocked': 'Espace {{cloud}} plein',
  'providerSync.attentionShort.unverifiedDeletion': 'Suppression à vérifier',
  'providerSync.attentionShort.recoveryVerificationFailed': 'Clé en attente à vérifier',
};
