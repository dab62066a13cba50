/** What the layers that the platform draws itself (alerts, the on-screen keyboard) are coloured with. */
export const layerColors = {
  scrim: 'rgba(0,0,0,0.62)',
  surface: '#13131A',
  key: '#1C1C26',
  border: '#262632',
  text: '#F5F5F7',
  textDim: '#A0A0AD',
  accent: '#E85D1C',
  accentSoft: 'rgba(232,93,28,0.20)',
  danger: '#FF453A',
};
