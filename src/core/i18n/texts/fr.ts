import { editorFr } from './editor.fr';
import type { Texts } from './en';
import { generalFr } from './general.fr';
import { libraryFr } from './library.fr';
import { playerFr } from './player.fr';
import { settingsFr } from './settings.fr';
import { syncFr } from './sync.fr';
import { weatherFr } from './weather.fr';

export const texts: Texts = {
  ...generalFr,
  ...settingsFr,
  ...libraryFr,
  ...playerFr,
  ...syncFr,
  ...weatherFr,
  ...editorFr,
};
