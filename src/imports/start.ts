import { installNativeModules } from '../native/nativeModules';
import type { StartScript } from '../native/scriptThreads';
import type { TellNews } from './importsScript';
import { takeTurns } from './takeTurns';

export const start: StartScript = async (modules) => {
  let tell: TellNews = () => {};
  const turns = takeTurns(modules.sqlEngine, (database, id) => tell('turn', database, id));
  installNativeModules({ ...modules, sqlEngine: turns.engine });
  // Only now: each of its modules reads what is installed when it is loaded.
  const { createImports } = await import('./createImports');
  return createImports({
    runTurn: turns.runTurn,
    onAttach(page) {
      tell = page;
    },
  });
};
