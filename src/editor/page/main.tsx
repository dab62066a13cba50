/*
 * Gives the document its language, title, icon and colours, then renders EditorPage into the root
 * element.
 */
import { createRoot } from 'react-dom/client';
import { icon } from '../../core/brand/pictures';
import { getReadableTextColor } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { EditorPage } from './EditorPage';
import './editor.css';
import { language, t } from './translate';

document.documentElement.lang = language;
document.title = t('pageTitle');
document.querySelector<HTMLLinkElement>('[rel=icon]')!.href = icon;
// The television's colours, so that both screens look like one thing.
const palette = { ...colors, accentText: getReadableTextColor(colors.accent) };
// Each key becomes a custom property, such as `--accentText`, set before the first render so that
// nothing is drawn without it.
for (const [name, colour] of Object.entries(palette)) {
  document.documentElement.style.setProperty(`--${name}`, colour);
}
createRoot(document.getElementById('root')!).render(<EditorPage />);
