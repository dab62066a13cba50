import { editorEl } from './editor.el';
import type { Texts } from './en';
import { generalEl } from './general.el';
import { libraryEl } from './library.el';
import { playerEl } from './player.el';
import { settingsEl } from './settings.el';
import { syncEl } from './sync.el';
import { weatherEl } from './weather.el';

export const texts: Texts = {
  ...generalEl,
  ...settingsEl,
  ...libraryEl,
  ...playerEl,
  ...syncEl,
  ...weatherEl,
  ...editorEl,
};
