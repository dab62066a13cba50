import { editorDe } from './editor.de';
import type { Texts } from './en';
import { generalDe } from './general.de';
import { libraryDe } from './library.de';
import { playerDe } from './player.de';
import { settingsDe } from './settings.de';
import { syncDe } from './sync.de';
import { weatherDe } from './weather.de';

export const texts: Texts = {
  ...generalDe,
  ...settingsDe,
  ...libraryDe,
  ...playerDe,
  ...syncDe,
  ...weatherDe,
  ...editorDe,
};
