import type { weatherEn } from './weather.en';

export const weatherFr: Record<keyof typeof weatherEn, string> = {
  'weather.title': 'La météo sur votre télé',
  'weather.disclosure':
    'Facultatif : après votre accord, la recherche envoie votre ville ou code postal et votre adresse IP directement à Photon (komoot/OpenStreetMap). Une fois la météo activée, les coordonnées du lieu choisi et votre adresse IP sont envoyées directement à MET Norway. Velmora ne reçoit pas ces demandes. Vous pouvez désactiver la météo ou changer de lieu dans les réglages.',
  'weather.agree': 'Accepter et choisir un lieu',
  'weather.skip': 'Ignorer / Annuler',
  'weather.locationHelp':
    'Saisissez une ville ou un code postal (au moins 3 caractères). La recherche ne démarre que lorsque vous choisissez « Rechercher ». Choisissez ensuite le bon lieu pour activer la météo. Si le code postal est ambigu, ajoutez la ville et le pays (par exemple, 10115 Berlin Allemagne).',
  'weather.locationPlaceholder': 'Ville ou code postal',
  'weather.search': 'Rechercher',
  'weather.searching': 'Recherche…',
  'weather.noResults': 'Aucun lieu trouvé. Essayez une ville avec son pays ou un code postal plus précis.',
  'weather.searchFailed': 'La recherche de lieu est indisponible. Réessayez plus tard.',
  'weather.currentLocation': 'Lieu actuel : {{location}}',
  'weather.settingsSubtitle':
    'Affiche la météo du moment dans la barre du lecteur plein écran de cette télé.',
  'weather.location': 'Lieu pour la météo',
  'weather.notSet': 'Aucun lieu choisi',
  'weather.attribution':
    'Météo : MET Norway · CC BY 4.0. Recherche de lieu : Photon par komoot · © les contributeurs d’OpenStreetMap · ODbL.',
  'weather.cached': 'relevé précédent',
  'weather.summary': '{{location}} : {{temperature}}°C, {{condition}}. MET Norway.',
  'weather.useCurrent': 'Choisir ce lieu',
  'weather.weatherCredit': 'Source et licence de la météo',
  'weather.locationCredit': 'Source et licence des lieux',
  'weather.condition.clear': 'Ciel dégagé',
  'weather.condition.cloudy': 'Nuageux',
  'weather.condition.fog': 'Brouillard',
  'weather.condition.rain': 'Pluie',
  'weather.condition.snow': 'Neige ou neige fondue',
  'weather.condition.thunder': 'Orage',
  'weather.condition.unknown': 'Météo actuelle',
};
