/*
 * Supplies the Greek wording for the same weather texts, from the consent notice through the place
 * search to the conditions and data credits. The import serves type checking alone: it ties the
 * keys to the English table and leaves nothing to load at run time. Placeholders aren't covered by
 * that type, so a renamed or dropped one shows up in texts.test.ts instead. Users are addressed in
 * the polite plural, which new entries should keep.
 */
import type { weatherEn } from './weather.en';

/**
 * The button name «Αναζήτηση» inside weather.locationHelp repeats weather.search exactly, while
 * weather.searching adds an ellipsis for the running search. The names inside double braces stay
 * in English because they are matched literally: a translated {{location}} would fail the shape
 * test. In weather.summary the values Αθήνα, 21 and Συννεφιά give "Αθήνα: 21°C, Συννεφιά. MET
 * Norway." weather.attribution carries the source and licence credits for both the forecast and
 * the place data, so shortening it must not drop either.
 */
export const weatherEl: Record<keyof typeof weatherEn, string> = {
  'weather.title': 'Ο καιρός στην τηλεόρασή σας',
  'weather.disclosure':
    'Προαιρετικά: αφού συμφωνήσετε, η αναζήτηση στέλνει την πόλη ή τον ταχυδρομικό κώδικα και τη διεύθυνση IP σας απευθείας στο Photon (komoot/OpenStreetMap). Όταν ο καιρός είναι ενεργός, οι συντεταγμένες της τοποθεσίας που επιλέξατε και η διεύθυνση IP σας στέλνονται απευθείας στο MET Norway. Το Velmora δεν λαμβάνει αυτά τα αιτήματα. Στις Ρυθμίσεις μπορείτε να απενεργοποιήσετε τον καιρό ή να αλλάξετε τοποθεσία.',
  'weather.agree': 'Συμφωνώ, επιλογή τοποθεσίας',
  'weather.skip': 'Παράλειψη / Άκυρο',
  'weather.locationHelp':
    'Δώστε πόλη ή ταχυδρομικό κώδικα (τουλάχιστον 3 χαρακτήρες). Η αναζήτηση γίνεται μόνο όταν επιλέξετε «Αναζήτηση». Επιλέξτε τη σωστή τοποθεσία για να ενεργοποιηθεί ο καιρός. Αν ο κώδικας δεν αρκεί, προσθέστε πόλη και χώρα (για παράδειγμα, 10115 Βερολίνο Γερμανία).',
  'weather.locationPlaceholder': 'Πόλη ή ταχυδρομικός κώδικας',
  'weather.search': 'Αναζήτηση',
  'weather.searching': 'Αναζήτηση…',
  'weather.noResults': 'Δεν βρέθηκε τοποθεσία. Δοκιμάστε πόλη με χώρα ή πιο συγκεκριμένο ταχυδρομικό κώδικα.',
  'weather.searchFailed': 'Η αναζήτηση τοποθεσίας δεν είναι διαθέσιμη. Δοκιμάστε ξανά αργότερα.',
  'weather.currentLocation': 'Τρέχουσα τοποθεσία: {{location}}',
  'weather.settingsSubtitle': 'Δείχνει τον καιρό στη γραμμή του player πλήρους οθόνης σε αυτή την τηλεόραση.',
  'weather.location': 'Τοποθεσία για τον καιρό',
  'weather.notSet': 'Δεν έχει επιλεγεί τοποθεσία',
  'weather.attribution':
    'Καιρός: MET Norway · CC BY 4.0. Αναζήτηση τοποθεσίας: Photon της komoot · © Συνεισφέροντες του OpenStreetMap · ODbL.',
  'weather.cached': 'παλιότερη ενημέρωση',
  'weather.summary': '{{location}}: {{temperature}}°C, {{condition}}. MET Norway.',
  'weather.useCurrent': 'Χρήση αυτής της τοποθεσίας',
  'weather.weatherCredit': 'Πηγή και άδεια για τον καιρό',
  'weather.locationCredit': 'Πηγή και άδεια για τις τοποθεσίες',
  'weather.condition.clear': 'Αίθριος καιρός',
  'weather.condition.cloudy': 'Συννεφιά',
  'weather.condition.fog': 'Ομίχλη',
  'weather.condition.rain': 'Βροχή',
  'weather.condition.snow': 'Χιόνι ή χιονόνερο',
  'weather.condition.thunder': 'Καταιγίδα',
  'weather.condition.unknown': 'Ο καιρός τώρα',
};
