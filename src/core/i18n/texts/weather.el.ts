import type { weatherEn } from './weather.en';

export const weatherEl: Record<keyof typeof weatherEn, string> = {
  'weather.title': 'Ο καιρός στην τηλεόρασή σας',
  'weather.disclosure':
    'Προαιρετικά: αφού συμφωνήσετε, η αναζήτηση στέλνει την πόλη ή τον ταχυδρομικό κώδικα και τη διεύθυνση IP σας απευθείας στο Photon (komoot/OpenStreetMap). Όταν ο καιρός είναι ενεργός, οι συντεταγμένες του τόπου που επιλέξατε και η διεύθυνση IP σας στέλνονται απευθείας στο MET Norway. Το Velmora Suite δεν λαμβάνει αυτά τα αιτήματα. Στις Ρυθμίσεις μπορείτε να απενεργοποιήσετε τον καιρό ή να αλλάξετε τόπο.',
  'weather.agree': 'Συμφωνώ, επιλογή τόπου',
  'weather.skip': 'Παράλειψη / Άκυρο',
  'weather.locationHelp':
    'Δώστε πόλη ή ταχυδρομικό κώδικα (τουλάχιστον 3 χαρακτήρες). Η αναζήτηση γίνεται μόνο όταν επιλέξετε «Αναζήτηση». Επιλέξτε τον σωστό τόπο για να ενεργοποιηθεί ο καιρός. Αν ο κώδικας δεν αρκεί, προσθέστε πόλη και χώρα (για παράδειγμα, 10115 Βερολίνο Γερμανία).',
  'weather.locationPlaceholder': 'Πόλη ή ταχυδρομικός κώδικας',
  'weather.search': 'Αναζήτηση',
  'weather.searching': 'Αναζήτηση…',
  'weather.noResults': 'Δεν βρέθηκε τόπος. Δοκιμάστε πόλη με χώρα ή πιο συγκεκριμένο ταχυδρομικό κώδικα.',
  'weather.searchFailed': 'Η αναζήτηση τόπου δεν είναι διαθέσιμη. Δοκιμάστε ξανά αργότερα.',
  'weather.currentLocation': 'Τρέχων τόπος: {{location}}',
  'weather.settingsSubtitle': 'Δείχνει τον καιρό στη γραμμή του player πλήρους οθόνης σε αυτή την τηλεόραση.',
  'weather.location': 'Τόπος για τον καιρό',
  'weather.notSet': 'Δεν έχει επιλεγεί τόπος',
  'weather.attribution':
    'Καιρός: MET Norway · CC BY 4.0. Αναζήτηση τόπου: Photon της komoot · © Συνεισφέροντες του OpenStreetMap · ODbL.',
  'weather.cached': 'αποθηκευμένος',
  'weather.summary': '{{location}}: {{temperature}}°C, {{condition}}. MET Norway.',
  'weather.useCurrent': 'Χρήση αυτού του τόπου',
  'weather.weatherCredit': 'Πηγή και άδεια για τον καιρό',
  'weather.locationCredit': 'Πηγή και άδεια για τους τόπους',
  'weather.condition.clear': 'Αίθριος',
  'weather.condition.cloudy': 'Συννεφιά',
  'weather.condition.fog': 'Ομίχλη',
  'weather.condition.rain': 'Βροχή',
  'weather.condition.snow': 'Χιόνι ή χιονόνερο',
  'weather.condition.thunder': 'Καταιγίδα',
  'weather.condition.unknown': 'Ο καιρός τώρα',
};
