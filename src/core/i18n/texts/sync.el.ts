/*
 * Supplies the Greek wording for provider synchronization: account states, actions, confirmations,
 * results, pairing, and the reasons a sync is blocked. It holds data only; the one link to the
 * English table is a type import, which is erased at compile time, so loading the Greek texts does
 * not pull in the English ones. The English table decides which keys exist and this one follows
 * it. Placeholders such as {{cloud}}, {{provider}} and {{count}} stay untranslated inside the
 * Greek sentences, because they must be matched by name when values are filled in.
 */
import type { syncEn } from './sync.en';

/**
 * The Record type forces a string for each English key and rejects extra keys, but it does not
 * compare placeholders, so a misspelled {{cloud}} would still compile. Some texts depend on each
 * other: blocked.unsupportedLegacy quotes the label of action.migrate, and
 * blocked.unverifiedDeletion quotes advanced.title, so reword each pair together. The connection
 * states are masculine to agree with «Λογαριασμός» in accountStatus. The _one and _other variants
 * differ in the noun: a count of 1 reads «σε 1 δευτερόλεπτο», a count of 5 «σε 5 δευτερόλεπτα».
 */
export const syncEl: Record<keyof typeof syncEn, string> = {
  'providerSync.accountStatus': 'Λογαριασμός {{cloud}}: {{status}}',
  'providerSync.automaticStatus': 'Αυτόματος συγχρονισμός: {{status}}',
  'providerSync.lastSuccess': 'Τελευταίος συγχρονισμός: {{value}}',
  'providerSync.title': 'Συγχρονισμός παρόχων',
  'providerSync.appleTitle': 'Συγχρονισμός με iCloud',
  'providerSync.cloudTitle': 'Συγχρονισμός με {{cloud}}',
  'providerSync.screenSubtitle':
    'Οι πάροχοί σας μένουν κρυπτογραφημένοι στο {{cloud}} και ίδιοι σε όλες τις συσκευές σας.',
  'providerSync.screenSubtitleTV':
    'Κρυπτογραφημένα αντίγραφα και συγχρονισμός των παρόχων σας μέσω {{cloud}}.',
  'providerSync.restoreTitle': 'Επαναφορά από {{cloud}}',
  'providerSync.restoreDescription':
    'Αν συγχρονίζετε ήδη με {{cloud}} σε άλλη συσκευή, μπορείτε να επαναφέρετε εδώ τους παρόχους σας. Ίσως χρειαστεί πρώτα σύζευξη αυτής της συσκευής.',
  'providerSync.restoreDescriptionShort':
    'Βρείτε ένα κρυπτογραφημένο αντίγραφο, κάντε σύζευξη της συσκευής αν χρειάζεται και επαναφέρετε τους παρόχους σας.',
  'providerSync.openA11y': 'Άνοιγμα ρυθμίσεων συγχρονισμού με {{cloud}}',
  'providerSync.disclosure':
    'Τα δεδομένα των παρόχων σας κρυπτογραφούνται σε αυτή τη συσκευή πριν αποθηκευτούν στο {{cloud}}. Μόνο οι συζευγμένες συσκευές σας μπορούν να τα διαβάσουν.',
  'providerSync.pendingCommit':
    'Ένας επιβεβαιωμένος συγχρονισμός πρέπει ακόμη να ολοκληρωθεί με ασφάλεια σε αυτή τη συσκευή.',
  'providerSync.connection.connected': 'Συνδεδεμένος',
  'providerSync.connection.disconnected': 'Αποσυνδεδεμένος',
  'providerSync.connection.noAccount': 'Δεν έχετε συνδεθεί',
  'providerSync.connection.restricted': 'Περιορισμένη πρόσβαση',
  'providerSync.connection.couldNotDetermine': 'Έλεγχος λογαριασμού',
  'providerSync.connection.temporarilyUnavailable': 'Προσωρινά μη διαθέσιμος',
  'providerSync.connection.unavailable': 'Μη διαθέσιμος',
  'providerSync.connection.misconfigured': 'Ελλιπής ρύθμιση λογαριασμού',
  'providerSync.action.cancel': 'Άκυρο',
  'providerSync.action.connect': 'Σύνδεση με {{cloud}}',
  'providerSync.action.checkBackup': 'Έλεγχος αντιγράφου',
  'providerSync.action.restoreBackup': 'Επαναφορά αντιγράφου',
  'providerSync.action.createNewBackup': 'Δημιουργία νέου αντιγράφου',
  'providerSync.action.deleteBackup': 'Διαγραφή αντιγράφου από {{cloud}}',
  'providerSync.action.rotateKey': 'Ανανέωση κλειδιού',
  'providerSync.action.syncNow': 'Συγχρονισμός τώρα',
  'providerSync.action.turnOffAutomatic': 'Απενεργοποίηση αυτόματου συγχρονισμού',
  'providerSync.action.back': 'Πίσω',
  'providerSync.action.openSettings': 'Ρυθμίσεις συγχρονισμού',
  'providerSync.action.migrate': 'Μεταφορά παλιού αντιγράφου',
  'providerSync.action.turnOnAutomatic': 'Ενεργοποίηση αυτόματου συγχρονισμού',
  'providerSync.action.useThisDevice': 'Χρήση αυτής της συσκευής',
  'providerSync.action.useCloudVersion': 'Χρήση έκδοσης από {{cloud}}',
  'providerSync.action.useThisDeviceData': 'Χρήση δεδομένων συσκευής',
  'providerSync.action.resumeRecovery': 'Συνέχιση συγχρονισμού',
  'providerSync.action.shareRecovery': 'Κοινοποίηση κλειδιού ανάκτησης',
  'providerSync.action.showRecovery': 'Εμφάνιση κλειδιού ανάκτησης',
  'providerSync.action.verifyRecovery': 'Έλεγχος κλειδιού ανάκτησης',
  'providerSync.action.rotateRecovery': 'Αντικατάσταση κλειδιού ανάκτησης',
  'providerSync.authorization.cancelled': 'Η σύνδεση ακυρώθηκε. Τα δεδομένα των παρόχων δεν άλλαξαν.',
  'providerSync.authorization.failed':
    'Δεν έγινε σύνδεση με {{cloud}}. Ελέγξτε τις υπηρεσίες Google Play και την πρόσβαση στον λογαριασμό και δοκιμάστε ξανά.',
  'providerSync.create.title': 'Δημιουργία νέου αντιγράφου στο {{cloud}};',
  'providerSync.create.message':
    'Οι πάροχοι που έχουν φορτωθεί πλήρως σε αυτή τη συσκευή θα γίνουν νέο αντίγραφο στο {{cloud}}, κρυπτογραφημένο με νέο τυχαίο κλειδί. Αυτό γίνεται μόνο αν δεν υπάρχει ήδη αντίγραφο ή αν η ένδειξη διαγραφής δεν έχει αλλάξει.',
  'providerSync.delete.title': 'Διαγραφή του αντιγράφου στο {{cloud}};',
  'providerSync.delete.message':
    'Το κρυπτογραφημένο αντίγραφο στο {{cloud}} θα διαγραφεί. Οι ρυθμίσεις των παρόχων μένουν σε αυτή τη συσκευή.',
  'providerSync.result.uploaded':
    'Οι ρυθμίσεις των παρόχων κρυπτογραφήθηκαν και αποθηκεύτηκαν στο {{cloud}}.',
  'providerSync.result.downloaded': 'Οι ρυθμίσεις των παρόχων επανήλθαν από το {{cloud}}.',
  'providerSync.result.upToDate': 'Οι ρυθμίσεις των παρόχων στο {{cloud}} είναι ενημερωμένες.',
  'providerSync.result.deleted': 'Το κρυπτογραφημένο αντίγραφο στο {{cloud}} διαγράφηκε.',
  'providerSync.result.legacyRestored': 'Οι ρυθμίσεις των παρόχων επανήλθαν από το παλιό αντίγραφο.',
  'providerSync.result.remoteEmpty': 'Δεν βρέθηκε αντίγραφο παρόχων στο {{cloud}}.',
  'providerSync.result.migrated':
    'Το παλιό αντίγραφο πέρασε στη νέα κρυπτογραφημένη μορφή, ελέγχθηκε και προστατεύεται με νέα κλειδιά.',
  'providerSync.result.rotated':
    'Το αντίγραφο στο {{cloud}} ελέγχθηκε και αποθηκεύτηκε με νέο τυχαίο κλειδί. Οι άλλες συσκευές χρειάζονται νέα σύζευξη.',
  'providerSync.result.created':
    'Δημιουργήθηκε ξεχωριστό κρυπτογραφημένο αντίγραφο στο {{cloud}} με νέο τυχαίο κλειδί.',
  'providerSync.result.recoveryVerified':
    'Τα κλειδιά που μεταφέρθηκαν ταιριάζουν: η συσκευή επιβεβαίωσε το τρέχον κρυπτογραφημένο αντίγραφο.',
  'providerSync.status.title': 'Κατάσταση συγχρονισμού',
  'providerSync.status.enabled': 'Ενεργός',
  'providerSync.status.off': 'Ανενεργός',
  'providerSync.status.attention': 'Χρειάζεται προσοχή',
  'providerSync.status.paused': 'Σε παύση',
  'providerSync.status.attentionTitle': 'Ο αυτόματος συγχρονισμός είναι σε παύση',
  'providerSync.advanced.title': 'Ενέργειες για προχωρημένους',
  'providerSync.enable.message':
    'Οι αλλαγές στους παρόχους σας θα κρυπτογραφούνται και θα αποθηκεύονται αυτόματα στο {{cloud}}.',
  'providerSync.disable.message':
    'Οι αλλαγές δεν θα συγχρονίζονται πια. Το αντίγραφο στο {{cloud}} και οι ρυθμίσεις σε αυτή τη συσκευή διατηρούνται.',
  'providerSync.rotate.title': 'Ανανέωση του κλειδιού κρυπτογράφησης;',
  'providerSync.rotate.message':
    'Το αντίγραφο στο {{cloud}} θα αποθηκευτεί με νέο τυχαίο κλειδί. Οι άλλες συσκευές θα χρειαστούν νέα σύζευξη.',
  'providerSync.recovery.title': 'Κλειδί ανάκτησης',
  'providerSync.recovery.description':
    'Με το κλειδί ανάκτησης διαβάζετε το κρυπτογραφημένο αντίγραφό σας σε νέα συσκευή. Φυλάξτε το σε ασφαλές μέρος.',
  'providerSync.recovery.enableFirst': 'Ενεργοποιήστε πρώτα τον συγχρονισμό.',
  'providerSync.recovery.shareTitle': 'Κλειδί ανάκτησης για το αντίγραφό σας',
  'providerSync.recovery.placeholder': 'Δώστε το κλειδί ανάκτησης',
  'providerSync.recovery.accessibilityLabel': 'Κλειδί ανάκτησης',
  'providerSync.pairing.title': 'Σύζευξη συσκευών',
  'providerSync.pairing.description':
    'Εμφανίστε έναν κωδικό στη νέα συσκευή και δώστε τον σε μια ήδη συζευγμένη.',
  'providerSync.pairing.descriptionTV':
    'Για σύζευξη αυτής της τηλεόρασης, εμφανίστε τον κωδικό της και δώστε τον σε μια ήδη συζευγμένη συσκευή. Μπορείτε επίσης να δώσετε εδώ τον κωδικό άλλης συσκευής.',
  'providerSync.pairing.pairThisDevice': 'Σύζευξη αυτής της συσκευής',
  'providerSync.pairing.pairAnotherDevice': 'Σύζευξη άλλης συσκευής',
  'providerSync.pairing.inputPlaceholder': '1234 5678',
  'providerSync.pairing.inputA11y': 'Δώστε τον οκταψήφιο κωδικό σύζευξης',
  'providerSync.pairing.approve': 'Έγκριση',
  'providerSync.pairing.cancel': 'Ακύρωση σύζευξης',
  'providerSync.pairing.expires': 'Ο κωδικός λήγει σε {{time}}',
  'providerSync.pairing.backspace': 'Διαγραφή',
  'providerSync.pairing.codeReady':
    'Ο κωδικός σύζευξης είναι έτοιμος. Δώστε τον σε μια ήδη συζευγμένη συσκευή.',
  'providerSync.pairing.approved':
    'Η σύζευξη εγκρίθηκε. Κρατήστε ανοιχτές και τις δύο συσκευές μέχρι να ολοκληρωθεί η κρυπτογραφημένη μεταφορά.',
  'providerSync.pairing.pending': 'Αναμονή για τη συζευγμένη συσκευή…',
  'providerSync.pairing.success': 'Η σύζευξη ολοκληρώθηκε. Το αντίγραφο επιβεβαιώθηκε και επανήλθε.',
  'providerSync.pairing.cancelled': 'Η σύζευξη ακυρώθηκε.',
  'providerSync.check.deletedAuthenticated':
    'Το κρυπτογραφημένο αντίγραφο διαγράφηκε και η διαγραφή επιβεβαιώθηκε.',
  'providerSync.check.deletedForcedDiscard':
    'Το μη αναγνώσιμο αντίγραφο απορρίφθηκε σκόπιμα σε μία από τις συσκευές σας.',
  'providerSync.check.encryptedUnpaired':
    'Υπάρχει κρυπτογραφημένο αντίγραφο στο {{cloud}}, αλλά αυτή η συσκευή δεν έχει σύζευξη με αυτό.',
  'providerSync.check.authenticatedReadable':
    'Το αντίγραφο στο {{cloud}} είναι γνήσιο, αναγνώσιμο και πλήρως ελεγμένο.',
  'providerSync.resetUnreadable.title': 'Απόρριψη του μη αναγνώσιμου αντιγράφου;',
  'providerSync.resetUnreadable.message':
    'Αυτή η συσκευή δεν μπορεί να διαβάσει το αντίγραφο στο {{cloud}}. Θα απορριφθεί οριστικά και θα αντικατασταθεί από τα δεδομένα παρόχων αυτής της συσκευής.',
  'providerSync.resetUnreadable.confirm': 'Απόρριψη και αντικατάσταση',
  'providerSync.reset.title': 'Μηδενισμός συγχρονισμού και νέα αρχή από αυτή τη συσκευή;',
  'providerSync.reset.message':
    'Τα δεδομένα παρόχων μένουν σε αυτή τη συσκευή. Το τρέχον αντίγραφο στο {{cloud}} θα απορριφθεί και θα αντικατασταθεί, και οι άλλες συσκευές θα χρειαστούν νέα σύζευξη.',
  'providerSync.reset.confirm': 'Μηδενισμός και νέα αρχή',
  'providerSync.reset.action': 'Μηδενισμός και νέα αρχή από εδώ',
  'providerSync.reset.resume': 'Συνέχιση μηδενισμού',
  'providerSync.reset.pending':
    'Το παλιό αντίγραφο απορρίφθηκε. Η δημιουργία του νέου μπορεί να συνεχιστεί με ασφάλεια.',
  'providerSync.conflict.useRemoteTitle': 'Χρήση της έκδοσης από {{cloud}};',
  'providerSync.conflict.useRemoteMessage':
    'Αποφασίζετε μόνο για ό,τι άλλαξε και στις δύο πλευρές: τα στοιχεία σύνδεσης ενός παρόχου ή μια ταξινόμηση. Θα ισχύει ό,τι υπάρχει στο {{cloud}}. Όλα τα άλλα, σε αυτή τη συσκευή και στο {{cloud}}, μένουν.',
  'providerSync.conflict.useRemoteLogin':
    'Τα στοιχεία σύνδεσης του «{{provider}}» θα έρθουν από το {{cloud}}. Όλα τα άλλα, σε αυτή τη συσκευή και στο {{cloud}}, μένουν.',
  'providerSync.conflict.useRemoteConfirm': 'Χρήση έκδοσης από {{cloud}}',
  'providerSync.conflict.restoreMessage':
    'Ό,τι νέο υπάρχει στο {{cloud}} έρχεται εδώ. Ό,τι νέο υπάρχει σε αυτή τη συσκευή μένει.',
  'providerSync.conflict.joinMessage':
    'Αυτή η συσκευή παίρνει τους παρόχους από το {{cloud}}. Ό,τι έχετε ορίσει εδώ για αυτούς μένει: αγαπημένα, όσα είδατε, κλειδώματα και κρυφά κανάλια. Οι άλλοι πάροχοι αυτής της συσκευής αφαιρούνται.',
  'providerSync.conflict.useLocalTitle': 'Χρήση των δεδομένων αυτής της συσκευής;',
  'providerSync.conflict.useLocalMessage':
    'Αποφασίζετε μόνο για ό,τι άλλαξε και στις δύο πλευρές: τα στοιχεία σύνδεσης ενός παρόχου ή μια ταξινόμηση. Θα ισχύει ό,τι υπάρχει σε αυτή τη συσκευή. Όλα τα άλλα, σε αυτή τη συσκευή και στο {{cloud}}, μένουν.',
  'providerSync.conflict.useLocalLogin':
    'Τα στοιχεία σύνδεσης του «{{provider}}» θα μείνουν όπως σε αυτή τη συσκευή. Όλα τα άλλα, σε αυτή τη συσκευή και στο {{cloud}}, μένουν.',
  'providerSync.conflict.useLocalConfirm': 'Χρήση δεδομένων συσκευής',
  'providerSync.replaceUnverifiedDeletion.title': 'Αντικατάσταση της μη επιβεβαιωμένης διαγραφής;',
  'providerSync.replaceUnverifiedDeletion.message':
    'Αυτή η συσκευή δεν μπορεί να επιβεβαιώσει ότι το αντίγραφο στο {{cloud}} διαγράφηκε από δική σας συσκευή. Θα δημιουργηθεί νέο αντίγραφο από τα δεδομένα παρόχων αυτής της συσκευής.',
  'providerSync.replaceUnverifiedDeletion.confirm': 'Δημιουργία νέου αντιγράφου',
  'providerSync.blocked.icloudSettling':
    'Το {{cloud}} δεν είναι ακόμη έτοιμο. Δεν αποφασίστηκε ούτε γράφτηκε κάτι στο αντίγραφο. Δοκιμάστε ξανά σε λίγο.',
  'providerSync.blocked.migrationAvailable':
    'Ένα παλιό κρυπτογραφημένο αντίγραφο μπορεί να μεταφερθεί. Ξεκινήστε τη μεταφορά σε συσκευή που το έχει χρησιμοποιήσει.',
  'providerSync.blocked.migrationFailed':
    'Το παλιό αντίγραφο δεν μεταφέρθηκε και έμεινε όπως ήταν. Κάντε σύζευξη με συσκευή που λειτουργούσε ή μηδενίστε τον συγχρονισμό μόνο αν δέχεστε απώλεια δεδομένων.',
  'providerSync.blocked.missingPairing':
    'Υπάρχει κρυπτογραφημένο αντίγραφο, αλλά αυτή η συσκευή δεν έχει σύζευξη με αυτό.',
  'providerSync.blocked.wrongVaultKey':
    'Το κλειδί αυτής της συσκευής δεν ταιριάζει με το τρέχον αντίγραφο. Το αντίγραφο έμεινε όπως ήταν. Κάντε σύζευξη από μια επιβεβαιωμένη συσκευή.',
  'providerSync.blocked.differentBackup':
    'Ο κωδικός σύζευξης ανήκει σε άλλο αντίγραφο. Τα κλειδιά αυτής της συσκευής διατηρήθηκαν.',
  'providerSync.blocked.unsupportedFormat':
    'Η μορφή αυτού του αντιγράφου δεν υποστηρίζεται. Το αντίγραφο έμεινε όπως ήταν. Ενημερώστε την εφαρμογή ή μηδενίστε τον συγχρονισμό αν δέχεστε απώλεια δεδομένων.',
  'providerSync.blocked.authenticationFailed':
    'Η γνησιότητα του αντιγράφου δεν επιβεβαιώθηκε. Δεν άλλαξε τίποτα και ο αυτόματος συγχρονισμός είναι σε παύση.',
  'providerSync.blocked.corruptPayload':
    'Το κρυπτογραφημένο αντίγραφο είναι κατεστραμμένο ή ελλιπές. Δεν αντικαταστάθηκε τίποτα.',
  'providerSync.blocked.conflict':
    'Τα στοιχεία σύνδεσης ενός παρόχου ή μια ταξινόμηση άλλαξαν και εδώ και σε άλλη συσκευή. Επιλέξτε τι θα ισχύει. Όλα τα άλλα μένουν και από τις δύο.',
  'providerSync.conflict.login':
    'Τα στοιχεία σύνδεσης του «{{provider}}» άλλαξαν και εδώ και σε άλλη συσκευή. Επιλέξτε ποια θα ισχύουν. Όλα τα άλλα μένουν και από τις δύο.',
  'providerSync.blocked.payloadTooLarge':
    'Το κρυπτογραφημένο αντίγραφο είναι πολύ μεγάλο για το {{cloud}}. Δεν παραλείφθηκαν πάροχοι ή στοιχεία σύνδεσης.',
  'providerSync.blocked.accountUnavailable':
    'Ο λογαριασμός {{cloud}} δεν είναι διαθέσιμος. Ο συγχρονισμός μένει σε παύση μέχρι να είναι ξανά διαθέσιμο το {{cloud}}.',
  'providerSync.blocked.quotaBlocked':
    'Ο χώρος σας στο {{cloud}} έχει γεμίσει. Τα υπάρχοντα αντίγραφα μπορούν να ελεγχθούν, αλλά δεν θα αποθηκευτεί καμία αλλαγή.',
  'providerSync.blocked.network':
    'Ο συγχρονισμός με {{cloud}} δεν ολοκληρώθηκε λόγω προσωρινού προβλήματος δικτύου ή υπηρεσίας.',
  'providerSync.blocked.authentication': 'Συνδεθείτε στο {{cloud}} και δοκιμάστε ξανά.',
  'providerSync.blocked.corruptRemote':
    'Το αντίγραφο δεν επιβεβαιώθηκε ή δεν ελέγχθηκε πλήρως. Δεν άλλαξε τίποτα.',
  'providerSync.blocked.missingRecoveryKey':
    'Κάντε πρώτα ασφαλή σύζευξη αυτής της συσκευής για να επαναφέρετε το κρυπτογραφημένο αντίγραφο.',
  'providerSync.blocked.legacyKeyUnavailable':
    'Αυτό το παλιό κρυπτογραφημένο αντίγραφο χρειάζεται μια ήδη συζευγμένη συσκευή. Μεταφέρετέ το εκεί και μετά κάντε σύζευξη αυτής της συσκευής.',
  'providerSync.blocked.unsupportedLegacy': 'Βρέθηκε παλιό αντίγραφο. Επιλέξτε «Μεταφορά παλιού αντιγράφου».',
  'providerSync.blocked.unavailable': 'Ο συγχρονισμός με {{cloud}} δεν είναι διαθέσιμος αυτή τη στιγμή.',
  'providerSync.blocked.serviceNotEnabled':
    'Το «{{cloud}} API» δεν είναι ενεργοποιημένο στο έργο Google στο οποίο ανήκει αυτή η εφαρμογή ή ενεργοποιήθηκε μόλις πριν από λίγα λεπτά. Ο λογαριασμός σας δεν έχει πρόβλημα.',
  'providerSync.blocked.localCommit':
    'Τα ελεγμένα δεδομένα δεν αποθηκεύτηκαν σε αυτή τη συσκευή. Τα υπάρχοντα δεδομένα διατηρήθηκαν.',
  'providerSync.blocked.localStateNotReady':
    'Οι πάροχοί σας φορτώνονται ακόμη. Δοκιμάστε ξανά μόλις τελειώσει η φόρτωση.',
  'providerSync.blocked.staleOperation':
    'Η ενέργεια ακυρώθηκε, γιατί άλλαξε η κατάσταση συγχρονισμού αυτής της συσκευής.',
  'providerSync.blocked.cloudDeleted':
    'Το αντίγραφο στο {{cloud}} διαγράφηκε. Δημιουργήστε νέο για να ξεκινήσετε πάλι.',
  'providerSync.blocked.forcedDiscard':
    'Το μη αναγνώσιμο αντίγραφο απορρίφθηκε σκόπιμα σε μία από τις συσκευές σας. Δημιουργήστε νέο για να ξεκινήσετε πάλι.',
  'providerSync.blocked.unverifiedDeletion':
    'Βρέθηκε διαγραμμένο αντίγραφο, αλλά αυτή η συσκευή δεν μπορεί να το επιβεβαιώσει. Κάντε σύζευξη με έμπιστη συσκευή ή, αν δέχεστε τις συνέπειες, αντικαταστήστε αυτή την κατάσταση από τις «Ενέργειες για προχωρημένους».',
  'providerSync.blocked.keyRotationRequired':
    'Η κρυπτογραφημένη αλλαγή ίσως έχει ήδη αποθηκευτεί, αλλά η ανανέωση του κλειδιού δεν ολοκληρώθηκε σε αυτή τη συσκευή. Κρατήστε τη συνδεδεμένη και δοκιμάστε ξανά. Μην κάνετε μηδενισμό.',
  'providerSync.blocked.pairingExpired': 'Ο κωδικός σύζευξης έληξε. Ξεκινήστε νέα σύζευξη.',
  'providerSync.blocked.pairingFailed': 'Η σύζευξη απέτυχε. Δεν αντικαταστάθηκαν κλειδιά ή δεδομένα παρόχων.',
  'providerSync.blocked.tooManyAttempts':
    'Πάρα πολλοί λάθος κωδικοί. Η σύζευξη κλειδώθηκε για 60 δευτερόλεπτα.',
  'providerSync.blocked.tooManyAttemptsRetry_one':
    'Πάρα πολλοί λάθος κωδικοί. Δοκιμάστε ξανά σε {{count}} δευτερόλεπτο.',
  'providerSync.blocked.tooManyAttemptsRetry_other':
    'Πάρα πολλοί λάθος κωδικοί. Δοκιμάστε ξανά σε {{count}} δευτερόλεπτα.',
  'providerSync.blocked.recoveryVerificationFailed':
    'Υπάρχει κλειδί σε αναμονή, αλλά το τρέχον αντίγραφο δεν επιβεβαιώθηκε. Το κλειδί διατηρήθηκε. Ανανεώστε το {{cloud}} ή δοκιμάστε ξανά αφού διορθωθεί το αντίγραφο.',
  'providerSync.attentionShort.icloudSettling': 'Το {{cloud}} δεν είναι ακόμη έτοιμο',
  'providerSync.attentionShort.migrationAvailable': 'Παλιό αντίγραφο για μεταφορά',
  'providerSync.attentionShort.migrationFailed': 'Η μεταφορά χρειάζεται προσοχή',
  'providerSync.attentionShort.missingPairing': 'Κάντε σύζευξη της συσκευής',
  'providerSync.attentionShort.wrongVaultKey': 'Σύζευξη από επιβεβαιωμένη συσκευή',
  'providerSync.attentionShort.differentBackup': 'Διαφορετικό αντίγραφο',
  'providerSync.attentionShort.unsupportedFormat': 'Μη υποστηριζόμενο αντίγραφο',
  'providerSync.attentionShort.authenticationFailed': 'Το αντίγραφο δεν επιβεβαιώθηκε',
  'providerSync.attentionShort.corruptPayload': 'Μη αναγνώσιμο αντίγραφο',
  'providerSync.attentionShort.conflict': 'Επιλέξτε ποια αλλαγή θα ισχύει',
  'providerSync.attentionShort.payloadTooLarge': 'Πολύ μεγάλο αντίγραφο',
  'providerSync.attentionShort.accountUnavailable': 'Μη διαθέσιμος λογαριασμός {{cloud}}',
  'providerSync.attentionShort.quotaBlocked': 'Ο χώρος στο {{cloud}} γέμισε',
  'providerSync.attentionShort.unverifiedDeletion': 'Διαγραφή προς επιβεβαίωση',
  'providerSync.attentionShort.recoveryVerificationFailed': 'Κλειδί προς επιβεβαίωση',
};
