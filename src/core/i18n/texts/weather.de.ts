/*
 * Supplies the German wording for the weather display on the TV: consent, place search, settings,
 * data credits and the names of the conditions. It is a flat table of constants whose keys are set
 * by the type of the English table, so a missing or extra key fails type checking. The tests in
 * texts.test.ts also hold its placeholders and line counts to the English ones. The user is
 * addressed informally with "du" throughout, unlike in the Greek table.
 */
import type { weatherEn } from './weather.en';

/**
 * weather.locationHelp quotes the label of weather.search, „Suchen“, so both must change together.
 * weather.summary writes "°C" itself, so {{temperature}} takes the bare number: Berlin, 7 and
 * Regen give "Berlin: 7°C, Regen. MET Norway." The text for the unknown condition is neutral so
 * that it still reads well in that place. weather.disclosure tells users which data goes to which
 * service before they agree, so it has to change whenever those requests do. The minimum of 3
 * characters is wording here; the table enforces nothing.
 */
export const weatherDe: Record<keyof typeof weatherEn, string> = {
  'weather.title': 'Wetter auf deinem Fernseher',
  'weather.disclosure':
    'Freiwillig: Wenn du zustimmst, gehen bei der Suche dein Ort oder deine Postleitzahl und deine IP-Adresse direkt an Photon (komoot/OpenStreetMap). Ist das Wetter eingeschaltet, gehen die Koordinaten des gewählten Orts und deine IP-Adresse direkt an MET Norway. Velmora erhält diese Anfragen nicht. In den Einstellungen kannst du das Wetter ausschalten oder den Ort ändern.',
  'weather.agree': 'Zustimmen und Ort wählen',
  'weather.skip': 'Überspringen / Abbrechen',
  'weather.locationHelp':
    'Gib einen Ort oder eine Postleitzahl ein (mindestens 3 Zeichen). Gesucht wird erst, wenn du „Suchen“ wählst. Wähle dann den passenden Ort, um das Wetter einzuschalten. Ist die Postleitzahl nicht eindeutig, ergänze Stadt und Land (zum Beispiel 10115 Berlin Deutschland).',
  'weather.locationPlaceholder': 'Ort oder Postleitzahl',
  'weather.search': 'Suchen',
  'weather.searching': 'Suche läuft…',
  'weather.noResults':
    'Kein passender Ort gefunden. Versuch es mit Stadt und Land oder einer genaueren Postleitzahl.',
  'weather.searchFailed': 'Die Ortssuche ist gerade nicht verfügbar. Versuch es später noch einmal.',
  'weather.currentLocation': 'Aktueller Ort: {{location}}',
  'weather.settingsSubtitle':
    'Zeigt das aktuelle Wetter auf diesem Fernseher in der Leiste des Vollbild-Players.',
  'weather.location': 'Ort für das Wetter',
  'weather.notSet': 'Kein Ort gewählt',
  'weather.attribution':
    'Wetter: MET Norway · CC BY 4.0. Ortssuche: Photon von komoot · © OpenStreetMap-Mitwirkende · ODbL.',
  'weather.cached': 'älterer Stand',
  'weather.summary': '{{location}}: {{temperature}}°C, {{condition}}. MET Norway.',
  'weather.useCurrent': 'Diesen Ort verwenden',
  'weather.weatherCredit': 'Quelle und Lizenz der Wetterdaten',
  'weather.locationCredit': 'Quelle und Lizenz der Ortsdaten',
  'weather.condition.clear': 'Klar',
  'weather.condition.cloudy': 'Bewölkt',
  'weather.condition.fog': 'Nebel',
  'weather.condition.rain': 'Regen',
  'weather.condition.snow': 'Schnee oder Schneeregen',
  'weather.condition.thunder': 'Gewitter',
  'weather.condition.unknown': 'Aktuelles Wetter',
};
