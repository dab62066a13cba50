/** The invented words that the stand-in catalogue is made of. */
interface Country {
  code: string;
  channelWords: readonly string[];
  channelKinds: readonly string[];
  titles: readonly string[];
  things: readonly string[];
}

export const COUNTRIES: readonly Country[] = [
  {
    code: 'UK',
    channelWords: ['Harbour', 'Northgate', 'Larkhill', 'Silver Oak', 'Meridian Row', 'Foxglove'],
    channelKinds: ['News', 'One', 'Sports', 'Cinema', 'Kids', 'Nature', 'Music', 'History'],
    titles: ['The Last Ferry', 'Cold Harbour', 'A Winter in Wales', 'Paper Lanterns', 'The Quiet Orchard'],
    things: ['Lighthouse', 'Journey', 'Secret', 'Garden', 'Storm', 'Neighbours'],
  },
  {
    code: 'DE',
    channelWords: ['Kanal Linde', 'Nordlicht', 'Hafenblick', 'Grünwald', 'Elbe', 'Süden'],
    channelKinds: ['Nachrichten', 'Eins', 'Sport', 'Film', 'Kinder', 'Natur', 'Musik', 'Doku'],
    titles: ['Der lange Sommer', 'Übermorgen', 'Schöne Grüße aus Kiel', 'Das Haus am Deich', 'Zwölf Äpfel'],
    things: ['Brücke', 'Reise', 'Geheimnis', 'Mühle', 'Sturm', 'Straße'],
  },
  {
    code: 'FR',
    channelWords: ['Rivage', 'Belle Étoile', 'Montclair', 'Azur', 'Le Phare', 'Provence'],
    channelKinds: ['Infos', 'Première', 'Sport', 'Ciné', 'Jeunesse', 'Nature', 'Musique', 'Histoire'],
    titles: ["L'été d'après", 'Les Marées', 'Un café à Brest', 'La Fenêtre bleue', 'Trois hivers'],
    things: ['Forêt', 'Promesse', 'Île', 'Maison', 'Tempête', 'Clé'],
  },
  {
    code: 'GR',
    channelWords: ['Αιγαίο', 'Ορίζοντας', 'Γαλάζιο', 'Πλατεία', 'Ήλιος', 'Βορράς'],
    channelKinds: ['Νέα', 'Ένα', 'Σπορ', 'Σινεμά', 'Παιδικό', 'Φύση', 'Μουσική', 'Ιστορία'],
    titles: ['Το τελευταίο πλοίο', 'Καλοκαίρι στη Νάξο', 'Η γέφυρα', 'Δώδεκα νύχτες', 'Ο φάρος'],
    things: ['Ταξίδι', 'Μυστικό', 'Σπίτι', 'Θάλασσα', 'Κήπος', 'Υπόσχεση'],
  },
  {
    code: 'TR',
    channelWords: ['Boğaz', 'Işık', 'Çınar', 'Yıldız', 'Güneş', 'Kordon'],
    channelKinds: ['Haber', 'Bir', 'Spor', 'Sinema', 'Çocuk', 'Doğa', 'Müzik', 'Tarih'],
    titles: ['Uzun Bir Gece', 'Deniz Feneri', 'Şehrin Işıkları', 'İki Kardeş', 'Son Vapur'],
    things: ['Yolculuk', 'Sır', 'Bahçe', 'Fırtına', 'Köprü', 'Ada'],
  },
  {
    code: 'AR',
    channelWords: ['النور', 'الأفق', 'الواحة', 'الميناء', 'الندى', 'السلام'],
    channelKinds: ['الأخبار', 'الأولى', 'الرياضة', 'السينما', 'الأطفال', 'الطبيعة', 'الموسيقى', 'التاريخ'],
    titles: ['الليلة الطويلة', 'بيت على البحر', 'رحلة الشتاء', 'المدينة القديمة', 'آخر قارب'],
    things: ['الجسر', 'الحديقة', 'السر', 'العاصفة', 'الوعد', 'الجزيرة'],
  },
];

export const GENRES = ['Drama', 'Comedy', 'Crime', 'Family', 'Documentary', 'Adventure', 'Classics', '4K'];

export const PROGRAMMES = [
  'Morning Magazine',
  'The News at Noon',
  'Kitchen Stories',
  'Along the Coast',
  'Quiz Hour',
  'Wild Valleys',
  'Regional Report',
  'Evening Film: The Last Ferry',
  'Night Concert',
  'Football: Highlights',
  'Nachrichten für Kinder',
  'Το δελτίο των οκτώ',
];

export const PLOTS = [
  'A lighthouse keeper finds a letter that was never meant to arrive.',
  'Two sisters return to the village they left and find that it has waited for them.',
  'An old ship, a new crew and one week to reach the north.',
  'A quiet street learns what its friendliest neighbour has been hiding.',
];

export const PEOPLE = [
  'Mara Ellingham',
  'Jonas Wehrmeyer',
  'Céline Aubertin',
  'Νίκος Θαλασσινός',
  'Deniz Karaoğuz',
  'Tobias Grünfelder',
  'Ada Northcliffe',
  'Élodie Marchefeuille',
  'Ελένη Πευκάκη',
];
